#pragma once

#include <atomic>
#include <cstdint>

namespace Dideze {

/// The replicated classes of one component. Sets are constant-initialised globals. Each is
/// registered once, and all are loaded when the middleware starts, the last registered first. Since
/// they number their classes as they load, every station must register them in the same order.
///
///     constinit DDLDeclarations g_ddlClock{DDLDeclarations::kSystemSet, [] {
///       Clock::InitDOClass(DDLDeclarations::ReserveClassIDs(1));
///       g_hdoClock.Init(Clock::s_uiClassID);
///     }};
class DDLDeclarations {
 public:
  /// Classes count as the application's when they load after the last system set.
  enum Kind { kUserSet, kSystemSet };

  static constexpr uint32_t kFirstClassID = 2;
  /// The next free class id.
  static inline std::atomic<uint32_t> s_uiBaseClassID = kFirstClassID;
  static inline std::atomic<uint32_t> s_uiFirstUserClassID = kFirstClassID;

  /// `init` is null for a set without classes.
  constexpr DDLDeclarations(Kind kind, void (*init)()) : mInit(init), mKind(kind) {}
  DDLDeclarations(const DDLDeclarations&) = delete;
  DDLDeclarations& operator=(const DDLDeclarations&) = delete;

  void RegisterIfRequired();
  /// Later starts of the middleware pass over the set, until it is registered again in its old
  /// place.
  void Withdraw();
  /// Initialises the sets that were not loaded.
  static void LoadAll();
  static void UnloadAll();

  /// The first id of a block.
  static uint32_t ReserveClassIDs(uint32_t count) { return s_uiBaseClassID.fetch_add(count); }
  static void ResetDOClassIDs() { s_uiBaseClassID = kFirstClassID; }

 private:
  void Load();

  static inline DDLDeclarations* s_pFirstDDLDecl = nullptr;

  void (*mInit)();
  Kind mKind;
  uint32_t mLoadCount = 0;
  bool mRegistered = false;
  bool mWithdrawn = false;
  DDLDeclarations* mNext = nullptr;
};

/// The set of the list types. It has no classes, but as a system set it moves the first user id.
struct STLExtDDLDeclarations {
  static void Register();
};

}  // namespace Dideze
