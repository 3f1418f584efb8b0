#pragma once

#include <bitset>
#include <memory>
#include <optional>

#include "engine/obj/Message.h"
#include "engine/obj/ObjPtr.h"
#include "engine/ui/list/ListProvider.h"
#include "game/menus/charselect/CharProvider.h"
#include "game/menus/lobby/FakeDuviUser.h"
#include "game/menus/lobby/UserNameProvider.h"

class MatchmakingScreen;
class PanelDir;
class RndGroup;
class UIList;
struct AddLocalUserResultMsg;
struct ButtonDownMsg;
struct UIComponentFocusChangeMsg;
struct UIComponentSelectMsg;

/// One place of the band in the lobby. From its user, the mode and the controllers it works out its
/// option, which says what it shows and which buttons it takes. The screen owns it.
///
/// Its script type names the groups of its scene, each in a property "ui_...", and fills them in
/// when it hears "on_state_changed" and the "update_..." messages. It seats a user when it hears
/// "on_user_joined". The property "slot" is the kind of controller that it is for.
class MatchmakingSlot : public Vtn::Object {
 public:
  enum class Option {
    kRemoteOnly,
    kNoInstrument,
    kSignIn,
    kGuestNotFirst,
    kJoin,
    // These have a user.
    kChoosePart,
    kChooseChar,
    kReady,
    kNone,  ///< Until the first update.
  };

  MatchmakingSlot(MatchmakingScreen& screen, int slot, PanelDir& scene);
  ~MatchmakingSlot() override;

  /// What it does not take goes to its scene, and only then to its script type.
  DataNode Handle(DataArray* msg, bool warn) override;
  ObjectDir* DataDir() override;

  void Enter();
  /// The only place where the option changes.
  void Update();

  int GetSlotNum() const { return mSlotNum; }
  PanelDir* GetPanelDir() const { return mScene; }
  /// Null while it is free.
  DuviUser* GetUser() const;
  /// kControllerNone for a slot that takes any.
  ControllerType GetControllerType() const;
  Option GetOption() const { return mOption; }
  /// The name that scripts know.
  static Symbol OptionName(Option option);

  bool IsAllowed(JoypadAction action) const;
  /// Whether the yellow and blue buttons are the lobby's, and not a list's.
  bool UseButtonExtendedOptions() const;
  bool AllowButtonMsg(const DuviUser* user) const;
  bool CanPadJoin(int pad) const;
  /// Those here who could take it.
  std::vector<FakeDuviUser> PopulateUserNameList() const;

  void OnAddLocalUserResult(const AddLocalUserResultMsg& msg);
  /// A player here whose controller is gone is removed, or asked for it if the session needs them.
  void VerifyControllerTypes();
  void RemovePlayer();

 private:
  enum JoinState : int { kSignInNeeded, kGuestMayNotBeFirst, kMayJoin };

  struct UserJoinEntry {
    FakeDuviUser user;
    JoinState state = kMayJoin;
  };

  struct Press {
    int pad = kNoPad;
    int player = JoypadData::kNonUser;
    JoypadButton button{};
    JoypadAction action = kActionNone;
  };

  static bool IsUserState(Option option);
  /// A duel whose other side can only be taken from another machine.
  static bool IsOnlineDuel();

  bool IsReady() const;
  bool IsLeader() const;
  bool IsLocal() const;
  bool ShowChar() const;
  void Tell(const Message& msg) { Handle(msg, false); }

  // The option

  Option GenerateCurrentOption();
  void ShareWithPartner(std::vector<FakeDuviUser>& candidates) const;
  void PopulateUserJoinFromUserNames(const std::vector<FakeDuviUser>& candidates);
  std::optional<JoinState> LookupUserInJoinList(const DuviUser* user) const;
  void PopulateAllowableActionsList();

  // The scene

  /// Both take a set of parts, as MatchmakingSlotScene.cpp numbers them.
  void ShowGroups(uint32_t parts);
  void NotifyScript(uint32_t parts);
  uint32_t VisibleParts() const;
  void FindGroups();
  void NotifyOfIcons();
  void NotifyOfNames(const DuviUser& user);
  void UpdateScene();

  // The characters

  /// Null unless a player here has yet to choose one.
  UIList* CharListInUse() const;
  void InitCharProvider();
  void UpdateCharProvider();
  void SelectChar(UIList& list, int position);
  void LoadCharFromList();
  void LoadChar(CharData* character);
  void ReleaseChar();

  // Input

  DataNode OnButtonDown(const ButtonDownMsg& msg);
  bool PressWhileFree(const ButtonDownMsg& msg);
  bool PressWhileChoosing(JoypadAction action);
  bool PressWhileReady(JoypadAction action);
  void TryToJoin(int player);
  bool ToggleSearch();
  void PreserveLastButton();
  DataNode OnComponentSelect(const UIComponentSelectMsg& msg);
  void OfferNewChar(DuviUser& user);
  void OnComponentFocus(const UIComponentFocusChangeMsg& msg);
  void OnNetComponentFocus(Vtn::Object* user, const String& name);
  /// Whether removing the user would give the session up.
  bool WarnRemovePlayer() const;

  MatchmakingScreen& mScreen;
  int mSlotNum = 0;
  ObjPtr<PanelDir> mScene{this};
  Option mOption = Option::kNone;
  std::bitset<kNumJoypadActions> mAllowedActions;
  std::vector<UserJoinEntry> mJoinList;  ///< Stays as it is while the slot has a user.
  Press mLastButton;
  bool mEchoesFocus = true;  ///< Cleared while another machine's move is applied.

  CharProvider mCharProvider;
  UserNameProvider mUserNameProvider{*this};
  std::shared_ptr<CharData> mReleasedChar;
  bool mCharListActive = false;

  std::vector<ObjPtr<RndGroup>> mGroups;  ///< Null for one that the scene lacks.
};
