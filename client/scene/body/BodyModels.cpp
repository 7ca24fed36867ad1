/*
 * Wraps a body as a model for a scene, together with other models held at its holding points.
 * Drawing and shadows both go from the body to what it holds, and since a held model may hold
 * others, whole chains are drawn by one call.
 */
#include "client/scene/body/BodyModels.h"

#include "client/render/frame/RenderFrame.h"

namespace {

class BodyModel final : public SceneModel {
public:
    BodyModel(RefHandle<VisualObject> newBody, InstanceID instance) : body(std::move(newBody)) { view.id = instance; }

    void SetFrame(const Frame& placement) override { view.position.frame = placement; }
    void Animate(double seconds) override { body->Animate(static_cast<float>(seconds), true); }
    void Draw(RenderFrame& frame) override {
        // Comes before the body is drawn, since the lights are set on the device and what was
        // drawn earlier may have left others there.
        SetUpLight(frame);
        (void)body->Draw(frame, view);
        for (const Held& each : held) {
            Place(each);
            each.model->Draw(frame);
        }
    }
    bool AddShadow(RenderFrame& frame) override {
        SetUpLight(frame);
        // The count is taken before the body, so a shadow of something held is enough for true.
        const uint32_t before = frame.shadows.CasterCount();
        body->AddShadow(frame, view);
        for (const Held& each : held) {
            Place(each);
            (void)each.model->AddShadow(frame);
        }
        return frame.shadows.CasterCount() > before;
    }
    bool Attach(std::unique_ptr<SceneModel> part, uint32_t place) override {
        // When refused, the part is destroyed with the argument.
        if (!body->HasHoldingPoint(place)) return false;
        held.push_back({std::move(part), place});
        return true;
    }

private:
    struct Held {
        std::unique_ptr<SceneModel> model;
        uint32_t place;
    };
    void SetUpLight(RenderFrame& frame) const {
        if (RenderDevice* const device = RenderDevice::Get())
            frame.lights.SetupObjectLights(*device, frame.Viewer().cellId, view.position, 1, {});
    }
    void Place(const Held& each) const {
        Frame place;
        const Frame& own = view.position.frame;
        // Asked anew for each drawing, because Animate may have moved the point. If it is not
        // found, the held model keeps its last frame.
        if (!body->FindHoldingPoint(each.place, place)) return;
        each.model->SetFrame({own.LocalToGlobal(place.origin.ScaledBy(body->GetScale())),
                              Quaternion::Multiply(own.GetRotation(), place.GetRotation())});
    }

    const RefHandle<VisualObject> body;
    BodyView view;
    std::vector<Held> held;
};

}  // namespace

std::unique_ptr<SceneModel> BodyModels::CreateModel(DataID model, InstanceID instance) {
    RefHandle<VisualObject> body = bodies.GetVisualObject(nullptr, model, false);
    return body ? std::make_unique<BodyModel>(std::move(body), instance) : nullptr;
}
