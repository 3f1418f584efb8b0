#include "game/meta/bands/Tour.h"

#include "game/meta/bands/TourDuvi.h"

Tour* TheTour = nullptr;

Tour::Tour() { TheTour = this; }

Tour::~Tour() { TheTour = nullptr; }

void Tour::SetDuvi(TourDuvi* band) { mBand = band; }
