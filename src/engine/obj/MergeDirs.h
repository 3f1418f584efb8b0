#pragma once

// Moving one scene's objects into another, as when a character puts on an outfit.

class ObjectDir;
namespace Vtn {
class Object;
}

/// Decides, object by object, what a merge does.
class MergeFilter {
 public:
  enum Action : int {
    kMerge = 0,    ///< The namesake is updated from the object; without one, the object moves.
    kReplace = 1,  ///< The namesake becomes a full copy; without one, the object moves.
    kKeep = 2,     ///< The destination stays as it is.
  };

  explicit MergeFilter(Action defaultAction = kMerge) : mDefaultAction(defaultAction) {}
  virtual ~MergeFilter() = default;

  /// `to` is the destination's object of the same name, or null.
  virtual Action Filter(Vtn::Object* /*from*/, Vtn::Object* /*to*/) { return mDefaultAction; }

 private:
  Action mDefaultAction = kMerge;
};

/// Merges the directory `from` and its objects, with `subdirs` those of its subdirectories too,
/// into `to`. Whatever referred to an object with a namesake refers to the namesake afterwards. The
/// objects that did not move stay in `from`, for the caller to delete with it.
void MergeDirs(ObjectDir* from, ObjectDir* to, MergeFilter& filter, bool subdirs);

/// Makes room in `to` for the objects of `from` and `extra` more.
void ReserveToFit(ObjectDir* from, ObjectDir* to, int extra);
