/*
 * Gets a body through a cache of its own, measures it once under its scale, and lights it anew
 * before each drawing.
 */
#include "client/scene/body/LooseBody.h"

#include <algorithm>

#include "client/scene/body/VisualObjectCache.h"

std::unique_ptr<LooseBody> LooseBody::Create(DataID source, const Vector& scale) {
    VisualObjectCache alone;
    std::unique_ptr<LooseBody> made(new LooseBody);
    made->body = alone.GetVisualObject(nullptr, source, false);
    if (!made->body || !made->body->Setup()) return nullptr;
    made->view.scale = scale;
    // Both scales go in, the caller's and the body's own; the light's reach is measured from this
    // box.
    made->box = made->body->GetBoundingBox().ScaledBy(scale.ScaledBy(made->body->GetScale()));
    return made;
}

void LooseBody::Draw(RenderFrame& frame) {
    const float reach = std::max(box.min.Length(), box.max.Length());
    light.SetUp(frame, {view.position, reach, box.max.z, false, false});
    (void)body->Draw(frame, view);
}
