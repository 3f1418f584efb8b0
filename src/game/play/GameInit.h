#pragma once

/// Registers the game's classes and network messages, and starts the song catalogue.
void GameInit();
void GameTerminate();
