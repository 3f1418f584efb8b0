#pragma once

#include <list>
#include <memory>
#include <vector>

#include "engine/obj/ObjPtr.h"

class Fader;

/// The faders whose levels add up to the volume of one sound, which has the group as a member.
/// A fader may be in many groups, and leaves them when it dies.
///
/// Scene files and scripts see only the faders that live in a directory. Those that code adds stay
/// in the group whatever is loaded or edited.
class FaderGroup {
 public:
  /// Names are looked up in the owner's directory. A group that is never loaded needs no owner.
  explicit FaderGroup(Vtn::Object* owner = nullptr);
  FaderGroup(const FaderGroup&) = delete;
  FaderGroup& operator=(const FaderGroup&) = delete;
  ~FaderGroup();

  /// The sum, in dB.
  float GetVal() const;

  /// Does nothing for null, or for a fader that is in the group already.
  void Add(Fader* fader);
  /// Does not make the group dirty.
  void Remove(Fader* fader);

  /// The fader that the group owns under this name, made on first use.
  Fader* AddLocal(Symbol name);
  /// Null when there is none.
  Fader* FindLocal(Symbol name) const;

  /// Set when a fader joins or changes its level; for the group's owner to clear.
  bool Dirty() const { return mDirty; }
  void SetDirty() { mDirty = true; }
  void ClearDirty() { mDirty = false; }

  void Load(BinStream& in);
  /// Makes the group a list property.
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);

  ObjPtrList<Fader> SceneFaders() const;
  void SetSceneFaders(const ObjPtrList<Fader>& faders);

 private:
  class Member;

  Vtn::Object* mOwner;
  std::list<Member> mMembers;
  std::vector<std::unique_ptr<Fader>> mLocals;
  bool mDirty = true;
};
