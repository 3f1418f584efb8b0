#pragma once

#include <vector>

#include "engine/obj/ObjPtr.h"
#include "game/online/gateway/OrbhallOpCompleteMsg.h"

class Profile;
class TourCharLocal;
class TourDuviLocal;

/// Sends characters and bands to the online service, has their names and mottos checked, and keeps
/// their flags true to the answers. Scripts know it as "entity_uploader".
///
/// It runs one job at a time and is false for another. Either way the requester gets one
/// OrbhallOpCompleteMsg, perhaps before the call returns. A job that has failed, timed out or been
/// refused has the code kNotLoggedIn; any other carries the service's verdict, 0 for accepted.
class EntityUploader : public Vtn::Object {
 public:
  static constexpr int64_t kTimeoutMs = 15'000;

  /// Makes TheEntityUploader. After OrbhallGateway::Init.
  static void Init();
  static void Terminate();

  DataNode Handle(DataArray* msg, bool warn) override;
  void Poll();

  // `savable` is the character or band whose text it is, or null.
  bool VerifyCharName(std::string_view name, Vtn::Object* savable, Vtn::Object* requester);
  bool VerifyDuviName(std::string_view name, Vtn::Object* savable, Vtn::Object* requester);
  bool VerifyDuviMotto(std::string_view motto, Vtn::Object* savable, Vtn::Object* requester);

  // These send only what is due.
  bool UpdateChar(TourCharLocal* character, Vtn::Object* requester);
  bool UpdateDuvi(TourDuviLocal* band, Vtn::Object* requester);
  /// A success has the code 0, and for its value an array of (code name): what was not accepted.
  bool UpdateFromProfile(Profile* profile, Vtn::Object* requester);

 private:
  enum class Kind { kCharName, kDuviName, kDuviMotto, kChar, kCharSecData, kDuvi };

  /// One request to the gateway.
  struct Operation {
    int id = 0;
    Kind kind = Kind::kCharName;
    String text;
    ObjPtr<Vtn::Object> subject;
    bool sent = false;
    std::optional<int> code;  ///< Once it is answered.
  };

  bool IsBusy() const { return !mOperations.empty(); }
  /// Runs the job whose operations `plan` adds.
  template <class Plan>
  bool Run(Vtn::Object* requester, int flags, bool wholeProfile, Plan plan);
  void Add(Kind kind, std::string_view text, Vtn::Object* subject);
  void AddIfDue(TourCharLocal* character);
  void AddIfDue(TourDuviLocal* band);
  void SendMore();
  void Send(const Operation& operation);

  void OnAnswer(const OrbhallOpCompleteMsg& answer);
  static void UpdateFlags(const Operation& operation);
  OrbhallOpCompleteMsg Outcome() const;
  void Finish(const OrbhallOpCompleteMsg& outcome);

  std::vector<Operation> mOperations;  ///< Empty between jobs.
  int mFlags = 0;
  bool mWholeProfile = false;
  ObjPtr<Vtn::Object> mRequester{this};
  int64_t mSentMs = 0;  ///< The last of them.
  int mLastID = 1;
};

extern EntityUploader* TheEntityUploader;
