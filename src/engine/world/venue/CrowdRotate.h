#pragma once

/// How a crowd's members are turned about its up axis. Scene records and scripts use these numbers;
/// any other acts as kCrowdRotateAway.
enum CrowdRotate : int {
  kCrowdRotateNone = 0,  ///< As the placement mesh is.
  kCrowdRotateFace = 1,  ///< Their y axis runs against the camera's.
  kCrowdRotateAway = 2,
};
