#include "client/objects/ObjectMaintainer.h"

void ObjectMaintainer::Update() {}

void ObjectMaintainer::Reset() {}
