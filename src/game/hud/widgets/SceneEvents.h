#pragma once

// Ways to tell a part of a scene something, for code that carries on when the part is missing.

#include <string_view>

#include "engine/obj/ObjPtr.h"

class EventTrigger;
class Message;
class RndAnimatable;
class RndDrawable;
class Task;

// Each of these three does nothing for null.
void Fire(EventTrigger* trigger);
void Show(RndDrawable* drawable, bool showing);
void ShowFrame(RndAnimatable* anim, float frame);

/// A missing trigger is reported.
void FireRequired(ObjectDir& scene, std::string_view name);
/// Null does nothing. A message that the target does not take is reported.
void Send(Vtn::Object* target, const Message& msg);
/// After so many seconds of the song. Gives null, and does nothing, without a target.
Task* SendLater(Vtn::Object* target, const Message& msg, float seconds);
/// The task may be null, or running.
void Cancel(Task* task);

/// Loops the frames from 0 to 1, starting just ahead of the next beat. Null does nothing.
void LoopFromNextBeat(RndAnimatable* anim);
