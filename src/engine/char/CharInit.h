#pragma once

/// Registers the character classes, so that scenes can hold them. Follows the renderer's start.
void CharInit();
