#pragma once

/// Gives every message of the game its code. For MetaPanel::Init, once Net has registered its own.
void RegisterGameMessages();
