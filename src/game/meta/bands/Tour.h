#pragma once

#include "engine/obj/ObjPtr.h"

class TourDuvi;

/// Holds the band that the players have chosen, if any. The front end's root panel owns it.
class Tour {
 public:
  /// The numbers of GetMode.
  enum Mode : int { kNoBand = -1, kLocalBand = 0, kRemoteBandOnline = 4 };

  /// Becomes TheTour.
  Tour();
  ~Tour();

  TourDuvi* GetDuvi() const { return mBand; }
  void SetDuvi(TourDuvi* band);
  // TODO(online): the modes of another machine's band.
  Mode GetMode() const { return mBand ? kLocalBand : kNoBand; }

 private:
  ObjPtr<TourDuvi> mBand;
};

/// Null while there is no front end.
extern Tour* TheTour;
