#pragma once

#include <memory>
#include <vector>

#include "middleware/objects/classes/DataSet.h"
#include "middleware/rmc/Codec.h"

namespace Dideze {

class DuplicatedObject;
class StationBase;

/// One dataset of one object.
struct DataSetRef {
  DuplicatedObject& object;
  DataSet& dataset;
  uint8_t index;
};

/// How a dataset travels. Owned by its UpdatePolicy.
class UpdateProtocol : public VirtualRootObject {
 public:
  /// A protocol may do all the sending itself, and then tells how many stations it served.
  virtual bool UsesSpecialInnerUpdateLoop() const { return false; }
  virtual uint32_t SpecialInnerUpdateLoop(DataSetRef /*data*/, Time /*time*/) { return 0; }

  /// The send options of an update; reliable by default.
  virtual uint8_t GetCommunicationFlags(DataSetRef data) const;
  virtual void AddToMessage(DataSetRef data, Time time, Message& message, bool discovery) = 0;
  /// A message that is cut short changes nothing.
  virtual bool ExtractFromMessage(DataSetRef data, Message& message, bool discovery) = 0;
  /// Reads past the dataset in a discovery message.
  virtual void SkipInMessage(DataSetRef data, Message& message) = 0;
};

/// Sends the whole dataset, reliably.
template <class T>
class BasicUpdateProtocol : public UpdateProtocol {
 public:
  void AddToMessage(DataSetRef data, Time, Message& message, bool) override {
    AddValues(message, Get(data));
  }
  bool ExtractFromMessage(DataSetRef data, Message& message, bool) override {
    T received = Get(data);
    if (!ExtractValues(message, received)) return false;
    Get(data) = std::move(received);
    return true;
  }
  void SkipInMessage(DataSetRef data, Message& message) override {
    T received = Get(data);
    ExtractValues(message, received);
  }

 private:
  static T& Get(DataSetRef data) { return static_cast<T&>(data.dataset); }
};

/// Decides whether a change is sent at all. It has no say in discovery.
class GlobalUpdateFilter : public VirtualRootObject {
 public:
  virtual bool UpdateRequired(DataSetRef data, Time time) = 0;
  virtual void UpdateSent(DataSetRef /*data*/, Time /*time*/, uint32_t /*stations*/) {}
};

/// For a dataset that a duplica receives once, when it is created.
class ConstFilter : public GlobalUpdateFilter {
 public:
  bool UpdateRequired(DataSetRef, Time) override { return false; }
};

/// Decides which stations are sent a dataset.
class StationUpdateFilter : public VirtualRootObject {
 public:
  virtual bool UpdateRequired(DataSetRef data, Time time, StationBase& station) = 0;
  virtual void UpdateSent(DataSetRef data, Time time, StationBase& station) = 0;

  /// Tells one update from the next.
  uint32_t GetStamp() const { return mStamp; }
  void SetStamp(uint32_t stamp) { mStamp = stamp; }

 private:
  uint32_t mStamp = 0;
};

/// Writes and reads one dataset of a class, and decides who is sent its changes. Owned by the
/// class.
class UpdatePolicy {
 public:
  explicit UpdatePolicy(std::unique_ptr<UpdateProtocol> protocol)
      : mProtocol(std::move(protocol)) {}

  void RegisterProtocol(std::unique_ptr<UpdateProtocol> protocol) {
    mProtocol = std::move(protocol);
  }
  void AddFilter(std::unique_ptr<GlobalUpdateFilter> filter);
  void AddFilter(std::unique_ptr<StationUpdateFilter> filter);

  void Update(DataSetRef data, Time time);
  std::unique_ptr<Message> CreateUpdateMessage(DataSetRef data, Time time);
  bool ExtractFromUpdateMessage(DataSetRef data, Message& message);

  /// In a discovery message, a byte tells whether the dataset follows.
  void AddToDiscoveryMessage(DataSetRef data, StationBase& target, Message& message);
  void ExtractFromDiscoveryMessage(DataSetRef data, Message& message);
  void SkipInDiscoveryMessage(DataSetRef data, Message& message);

 private:
  uint32_t SendToRecipients(DataSetRef data, Time time);
  bool ChooseRecipient(DataSetRef data, Time time, StationBase& station);

  std::vector<std::unique_ptr<GlobalUpdateFilter>> mGlobalFilters;
  std::vector<std::unique_ptr<StationUpdateFilter>> mStationFilters;
  std::unique_ptr<UpdateProtocol> mProtocol;
  uint32_t mUpdateCounter = 0;
};

}  // namespace Dideze
