#pragma once

/// What storage knows of a profile, or of the global options.
enum ProfileSaveState : int {
  kSaveStateNoChange = -1,  ///< Setting this leaves the state as it is.
  kSaveStateNone = 0,       ///< Still to be loaded.
  kSaveStateValid = 1,
  kSaveStateValidNoSave = 2,  ///< Loaded, but not to be saved.
  kSaveStatePurge = 3,        ///< To be emptied.
};
