#pragma once

// What the simple shapes of objects, spheres and upright cylinders, answer to one step of a body.

#include "client/physics/StepResult.h"
#include "core/math/Cylinder.h"
#include "core/math/Position.h"

class Transition;

// The shape is in the axes of an object that stands at `position` and is scaled. On some objects nobody can stand.
StepResult TestTransition(Transition& transition, const Sphere& shape, const Position& position, const Vector& scale,
                          bool carriesNobody);
StepResult TestTransition(Transition& transition, const Cylinder& shape, const Position& position, const Vector& scale,
                          bool carriesNobody);
