#pragma once

#include "middleware/base/Containers.h"
#include "middleware/rmc/Codec.h"
#include "middleware/transport/StationURL.h"

// The plain records in the matchmaking service's answers. What their numbers and texts mean is the
// service's affair.
namespace Dideze {

struct Invitation {
  uint32_t firstID = 0;
  uint32_t secondID = 0;
  String text;
  static constexpr std::tuple kFields{&Invitation::firstID, &Invitation::secondID,
                                      &Invitation::text};
};

struct ParticipantDetails {
  uint32_t id = 0;
  String firstText;
  String secondText;
  static constexpr std::tuple kFields{&ParticipantDetails::id, &ParticipantDetails::firstText,
                                      &ParticipantDetails::secondText};
};

struct GatheringStats {
  uint32_t id = 0;
  uint32_t value = 0;
  qList<float> values;
  static constexpr std::tuple kFields{&GatheringStats::id, &GatheringStats::value,
                                      &GatheringStats::values};
};

struct GatheringURLs {
  uint32_t gatheringID = 0;
  qList<StationURL> urls;
  static constexpr std::tuple kFields{&GatheringURLs::gatheringID, &GatheringURLs::urls};
};

struct DeletionEntry {
  uint32_t id = 0;
  uint32_t firstValue = 0;
  uint32_t secondValue = 0;
  static constexpr std::tuple kFields{&DeletionEntry::id, &DeletionEntry::firstValue,
                                      &DeletionEntry::secondValue};
};

}  // namespace Dideze
