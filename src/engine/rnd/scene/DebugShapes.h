#pragma once

// Wire shapes in world space, drawn at once with the renderer's debug lines.

#include "engine/math/Color.h"
#include "engine/math/Geometry.h"

/// `steps`, from 1 to 36, is the number of meridians and of the bands between the poles.
void UtilDrawSphere(const Vector3& center, float radius, const Vtn::Color& color, int steps);
/// A capsule along the x axis of `xfm`, whose scale stretches `start` and `end` and not the radius.
void UtilDrawCigar(const Transform& xfm, float radius, float start, float end,
                   const Vtn::Color& color);
void UtilDrawBox(const Transform& xfm, const Box& box, const Vtn::Color& color);
/// The x, y and z axes in the red, green and blue of `color`.
void UtilDrawAxes(const Transform& xfm, float length, const Vtn::Color& color);
