#pragma once

/// Registers the character classes, so that scenes can hold them, and {reset_hair character}.
/// Follows the renderer's start.
void CharInit();
