#pragma once

#include <string>
#include <vector>

// Starts, runs and ends the foundation: options, loaders, script data, the configuration, object
// directories, tasks, the platform manager and input. It can be started again after it has ended.

struct SystemOptions {
  /// The command line, without the program's name.
  std::vector<std::string> arguments;
  /// The top configuration file. When empty, `configText` is the configuration; every section that
  /// the foundation reads is optional.
  std::string configFile = "config/duvi.dta";
  std::string configText;
  /// In place of the folder "disc" that lies beside the program's folder.
  std::string discFolder;
  /// In place of $XDG_DATA_HOME/duvi.
  std::string userFolder;
  /// Whether the machine's keyboard and controllers become pads. Virtual pads always work.
  bool useDevices = true;
};

void SystemInit(const SystemOptions& options = {});
/// Once a frame, first: reads the pads, sends their messages and works on the loaders.
void SystemPoll();
void SystemTerminate();

/// Asks the program to end cleanly after this frame. Scripts call it as {exit}.
void SystemRequestExit();
bool SystemExitRequested();
