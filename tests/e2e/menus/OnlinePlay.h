#pragma once

#include <memory>
#include <optional>
#include <string_view>
#include <type_traits>
#include <vector>

#include "e2e/menus/MenuTest.h"
#include "game/net/support/LocalBackEnd.h"
#include "middleware/support/StationProcess.h"

/// Ann's game is this process, which also runs the back end. Bob hosts.
enum Who : int { kAnn, kBob, kCat, kDan };
inline constexpr const char* kNames[] = {"Ann", "Bob", "Cat", "Dan"};

/// Text travels between the processes in this.
struct Line {
  Line() = default;
  explicit Line(std::string_view text) { text.copy(chars, sizeof chars - 1); }
  char chars[400]{};
};

/// Whole games, each in a process of its own, worked by their buttons. They talk over real sockets,
/// and their clocks are stepped together.
class OnlinePlay : public MenuTest {
 protected:
  static constexpr int kShortSongSeconds = 30;
  static constexpr int kLongestSongSeconds = 200;
  static constexpr int kLongestSilenceSeconds = 80;

  ~OnlinePlay() override;

  /// Starts a game for each part, in the order of Who, and takes them to the main menu.
  /// Without an address, the back end runs in this process.
  void Gather(const std::vector<TrackType>& parts, String address = {});

  /// Rows of the main menu and those below it.
  using Rows = std::initializer_list<std::string_view>;

  /// Bob hosts, and the others join him and choose their characters.
  void Meet(Rows host = {"main_online", "online_host_band"},
            Rows join = {"main_online", "online_join_band"});
  void ChooseSong();
  void GetReady(int songSeconds = kShortSongSeconds);
  void StartSong(int songSeconds = kShortSongSeconds);
  void PlayOrRest(bool plays);
  void ExpectTheSameResults();
  void ExpectDialogOverAWorkingMenu(const std::vector<Who>& machines, std::string_view events);

  Who Leading();
  /// Brings another controller to that machine's lobby.
  void JoinAsSecond(Who who, TrackType part);
  std::vector<Who> Alive() const;
  void Kill(Who who) { mOthers[who - 1]->Kill(); }
  /// Starts a killed game again, for the same player, in one of the spare processes.
  void Revive(Who who, TrackType part);

  /// Gives the script's value as text.
  String Run(Who who, std::string_view script);
  std::vector<String> RunOnAll(std::string_view script);
  /// What each machine that is still there gives notice of.
  std::vector<String> Notices();
  void Step(int frames);
  void Await(std::string_view condition, const std::vector<Who>& machines, int maxSeconds = 40);
  void AwaitScreen(std::string_view screen, const std::vector<Who>& machines, int maxSeconds = 40);
  void Press(Who who, std::initializer_list<JoypadButton> buttons);
  void Choose(Who who, Rows tokens);
  /// Saves shots/menus/online_<name>.png.
  void Shoot(Who who, std::string_view name);

  template <class Function>
  std::invoke_result_t<Function> On(Who who, Function function) {
    return who == kAnn ? function() : mOthers[who - 1]->Run(function);
  }

  std::optional<LocalBackEnd> mBackEnd;
  bool mKeepsRealTime = false;  ///< So as not to outrun a back end that does.
  /// Of Homes, by machine. Without any, all are on one network.
  std::vector<const char*> mPlaces;
  // To be set before Gather.
  bool mHasKeyboards = false;
  int mNumSpares = 0;                  ///< For as many calls of Revive.
  std::string_view mToleratedWarning;  ///< Its text, or a part of it.
  std::optional<Who> mFrozen;          ///< Gets no frames.

 private:
  static constexpr float kSilentEndMs = 2000;
  static constexpr int kStride = 6;  ///< Frames.
  static constexpr int kUsualPort = 9103;

  void StartAs(Who who, TrackType part);
  bool IsReady(Who who);
  /// Gives the frame's first warning.
  Line PlayFrame();

  using Process = std::unique_ptr<Dideze::StationProcess>;
  std::vector<Process> mOthers, mSpares;
};
