#pragma once

#include "middleware/base/threads/CriticalSection.h"
#include "middleware/objects/store/DOFilter.h"
#include "middleware/objects/store/DORef.h"

namespace Dideze {

class Selection;

/// What a station holds of an object.
enum class Role { DuplicationMaster, Duplica };

/// Walks a selection in handle order. It holds the current object and moves by handle, so objects
/// may come and go during the walk. It holds the system lock while it lives, so it is a local.
class IteratorOverDOs {
 public:
  /// A null selection is an empty walk.
  explicit IteratorOverDOs(const Selection* selection, Ref<DOFilter> filter = nullptr);
  /// Walks the store.
  IteratorOverDOs(bool duplicas, bool masters, Ref<DOFilter> filter = nullptr);

  /// These two take effect from the next move; call GotoStart.
  void SetFilter(Ref<DOFilter> filter);
  /// Whether objects that are deleted or not yet published are skipped, as they are by default.
  void SetValidOnly(bool validOnly) { m_bValidOnly = validOnly; }

  void GotoStart();
  void GotoEnd() { m_refCurrent = DOHandle(); }
  bool EndReached() const { return !GetHandle().IsValid(); }
  void AdvanceToValidItem(bool stayIfValid = false);
  /// Walks from the start to the end.
  uint32_t Count();

  DOHandle GetHandle() const { return m_refCurrent.GetHandle(); }
  /// Null, and an error, at the end.
  DuplicatedObject* GetDOPtr() const;

 private:
  static const Selection* ChooseSelection(bool duplicas, bool masters);
  void MoveAfter(DOHandle handle);
  bool CurrentItemIsValid() const;

  ScopedCS mLock;
  const Selection* m_pSelection = nullptr;
  DORef m_refCurrent;
  Ref<DOFilter> m_pFilter;
  DOHandle m_hMinimum;
  DOHandle m_hMaximum;
  bool m_bValidOnly = true;
};

/// Walks the stored objects of class T: `for (Station& station :
/// SelectionIteratorTemplate<Station>())`.
template <class T>
class SelectionIteratorTemplate : public IteratorOverDOs {
 public:
  struct Cursor {
    SelectionIteratorTemplate* walk;

    T& operator*() const { return *walk->operator->(); }
    void operator++() { walk->AdvanceToValidItem(); }
    bool operator==(std::nullptr_t) const { return walk->EndReached(); }
  };

  SelectionIteratorTemplate() : IteratorOverDOs(true, true, MakeFilter()) {}
  explicit SelectionIteratorTemplate(Role role)
      : IteratorOverDOs(role == Role::Duplica, role == Role::DuplicationMaster, MakeFilter()) {}

  T* operator->() const { return static_cast<T*>(GetDOPtr()); }
  Cursor begin() { return {this}; }
  std::nullptr_t end() { return nullptr; }

 private:
  static Ref<DOFilter> MakeFilter() { return MakeRef<IsAKindOfDOFilter>(T::s_uiClassID); }
};

}  // namespace Dideze
