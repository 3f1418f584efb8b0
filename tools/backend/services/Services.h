#pragma once

namespace Dideze {

class BackEndServer;

/// Gives a server every service that the game uses.
void AddServices(BackEndServer& server);

}  // namespace Dideze
