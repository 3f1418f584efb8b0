#pragma once

/// How the vocal lane shows the lyrics. Scripts and saves use these numbers.
enum VocalStyle : int { kVocalStyleStatic = 0, kVocalStyleScrolling = 1 };
