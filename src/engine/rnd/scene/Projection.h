#pragma once

// What things come to when they are cast onto a plane or onto the screen.

#include "engine/math/Geometry.h"

class RndCam;

/// Moves every point of `world` along the y axis of `target` onto a plane of the world.
Transform Flattened(const Transform& world, const Transform& target, const Plane& worldPlane);

/// The sphere's height as a fraction of the height of the camera's target.
float ScreenSize(const Sphere& sphere, RndCam& cam);
