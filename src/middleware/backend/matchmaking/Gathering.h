#pragma once

#include "middleware/backend/data/AnyObjectHolder.h"

namespace Dideze {

/// The matchmaking service's record of a group that players can find and join. Owned by a
/// GatheringHolder. A program adds a kind by deriving it from GatheringKind, with a `kTypeName` and
/// the `kFields` that it adds, and registering a prototype with the MatchMakingClient.
struct Gathering {
  static constexpr const char* kTypeName = "Gathering";

  virtual ~Gathering() = default;

  /// A new gathering of the same kind. The fields are not copied.
  virtual std::unique_ptr<Gathering> Clone() const { return std::make_unique<Gathering>(); }
  virtual String GetGatheringType() const { return kTypeName; }
  virtual bool IsA(std::string_view type) const { return type == kTypeName; }
  virtual bool IsAKindOf(std::string_view type) const { return type == kTypeName; }
  /// Writes the fields into the message.
  virtual void StreamIn(Message& message) const;
  virtual void StreamOut(Message& message);

  /// Gives the numbers below their first values; the description stays.
  void Reset();

  uint32_t id = 0;  ///< Assigned by the service; 0 until registered.
  uint32_t ownerID = 0;
  uint32_t hostID = 0;
  uint16_t minParticipants = 0;
  uint16_t maxParticipants = 0;
  uint32_t participationPolicy = 1;
  uint32_t policyArgument = 0;
  uint32_t flags = 0;
  uint32_t state = 0;
  String description;

  static constexpr std::tuple kFields{&Gathering::id,
                                      &Gathering::ownerID,
                                      &Gathering::hostID,
                                      &Gathering::minParticipants,
                                      &Gathering::maxParticipants,
                                      &Gathering::participationPolicy,
                                      &Gathering::policyArgument,
                                      &Gathering::flags,
                                      &Gathering::state,
                                      &Gathering::description};
};

template <class Kind, class Base = Gathering>
class GatheringKind : public ObjectKind<Kind, Base> {
 public:
  std::unique_ptr<Gathering> Clone() const override { return std::make_unique<Kind>(); }
  String GetGatheringType() const override { return Kind::kTypeName; }
};

struct GameSession : GatheringKind<GameSession> {
  static constexpr const char* kTypeName = "GameSession";
};

/// Stands in for a kind without a prototype, and writes it back as it came.
struct DynamicGathering : GatheringKind<DynamicGathering> {
  static constexpr const char* kTypeName = "DynamicGathering";

  explicit DynamicGathering(String type = kTypeName) : typeName(std::move(type)) {}
  String GetGatheringType() const override { return typeName; }

  String typeName;
  BufferTail payload;
  static constexpr std::tuple kFields{&DynamicGathering::payload};
};

using GatheringHolder = AnyObjectHolder<Gathering>;

/// The process's registry of gathering kinds. Gatherings can travel only while it has a user.
class AnyGatheringAdapter : public AnyObjectAdapter<Gathering> {
 public:
  static AnyGatheringAdapter& GetInstance();

  /// Each returns the new number of users. All prototypes leave with the last one.
  uint32_t RegisterUse();
  uint32_t UnregisterUse();

 private:
  AnyGatheringAdapter() : AnyObjectAdapter("gathering") {}

  String GetTypeOf(const Gathering& gathering) const override;
  std::unique_ptr<Gathering> CreateStandIn(const String& type) const override;

  uint32_t mUseCount = 0;
};

}  // namespace Dideze
