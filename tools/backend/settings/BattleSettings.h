#pragma once

class DataArray;

namespace Dideze {
class BackEndServer;
}

/// Opens the battles that `file` describes; config/battles.dta shows how. Nothing may be
/// dispatching meanwhile. A missing entry is fatal.
void OpenBattles(Dideze::BackEndServer& server, const DataArray& file);
