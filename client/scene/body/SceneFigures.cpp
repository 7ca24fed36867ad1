/*
 * Puts bodies into scenes of the interface. A figure is both the model that a scene draws and the
 * owner that its body asks for place, scale and contact, so the figure is made first and the body
 * is then made with the figure's address. Afterwards the scene sets frame and scale, animates and
 * draws; things in its hands are brought to their holding points just before they are drawn.
 */
#include "client/scene/body/SceneFigures.h"

#include "client/anim/AnimationEffectQueue.h"
#include "client/render/frame/RenderFrame.h"

namespace {

class Figure final : public SceneFigure, private IBodyOwner {
public:
    explicit Figure(InstanceID instance) : id(instance) {}
    // Members go in reverse order, so `effects` is gone before `body`. A body that still knew its
    // owner could ask for that queue while its motions end.
    ~Figure() override {
        if (body) body->SetOwner(nullptr);
    }

    // False when there is no such body.
    [[nodiscard]] bool Init(RefHandle<VisualObject> ownBody) {
        body = std::move(ownBody);
        return static_cast<bool>(body);
    }
    IBodyOwner* Owner() { return this; }

    void SetFrame(const Frame& placement) override { position.frame = placement; }
    void SetScale(const Vector& newScale) override { scale = newScale; }
    void Animate(double seconds) override {
        body->Animate(static_cast<float>(seconds), true);
        effects.Flush();  // nobody hears or feels here what he does
        effects.animationKeys.Clear();
        for (const Held& each : held)
            each.model->Animate(seconds);
    }
    void Draw(RenderFrame& frame) override {
        SetUpLight(frame);
        (void)body->Draw(frame, View());
        for (const Held& each : held) {
            Place(each);
            each.model->Draw(frame);
        }
    }
    bool AddShadow(RenderFrame& frame) override {
        SetUpLight(frame);
        // The body's AddShadow returns nothing and may refuse when it is too faint, so the count
        // tells whether the body or something held has cast.
        const uint32_t before = frame.shadows.CasterCount();
        body->AddShadow(frame, View());
        for (const Held& each : held) {
            Place(each);
            (void)each.model->AddShadow(frame);
        }
        return frame.shadows.CasterCount() > before;
    }
    bool Attach(std::unique_ptr<SceneModel> part, uint32_t place) override {
        // On false the part is lost, for it was handed over by value.
        if (!body->HasHoldingPoint(place)) return false;
        held.push_back({std::move(part), place});
        return true;
    }

    bool Play(uint32_t motion) override { return body->PlayMotionById(motion); }
    bool IsPlaying(uint32_t motion) const override { return body->IsPlaying(motion); }
    bool SetLook(const VisualDesc& looks) override {
        VisualDesc whole;
        // With false, the effects that play go on and only fit themselves to the new materials.
        return looks.Merge(whole) && body->UpdateFromDescription(whole, false);
    }
    float GetHeight() const override { return body->GetHeight(); }

private:
    struct Held {
        std::unique_ptr<SceneModel> model;
        uint32_t place;
    };
    BodyView View() const { return {.position = position, .scale = scale, .isDynamic = true, .id = id}; }
    void SetUpLight(RenderFrame& frame) const {
        if (RenderDevice* const device = RenderDevice::Get())
            frame.lights.SetupObjectLights(*device, frame.Viewer().cellId, position, body->GetRadius(), {});
    }
    // Holding points move with the pose, so this comes before each draw and shadow. A point that a
    // new look no longer has leaves the thing where it was last.
    void Place(const Held& each) const {
        Frame place;
        if (!body->FindHoldingPoint(each.place, place)) return;
        // The point is scaled before it is turned and moved: at height 1, with a body scale of 1.5
        // and a figure scale of 2, it lies 3 above the origin. The held thing itself is not
        // scaled.
        each.model->SetFrame({position.frame.LocalToGlobal(place.origin.ScaledBy(body->GetScale().ScaledBy(scale))),
                              Quaternion::Multiply(position.frame.GetRotation(), place.GetRotation())});
    }

    InstanceID GetID() const override { return id; }
    const Position& GetPosition() const override { return position; }
    Vector GetScale() const override { return scale; }
    bool HasContact() const override { return true; }
    Plane GetContactPlane() const override { return {{0, 0, 1}, 0}; }
    AnimationEffectQueue* GetHookQueue() override { return &effects; }

    const InstanceID id;
    RefHandle<VisualObject> body;
    Position position;
    Vector scale{1, 1, 1};
    AnimationEffectQueue effects;
    std::vector<Held> held;
};

template <class MakeBody>
std::unique_ptr<SceneFigure> MakeFigure(InstanceID instance, MakeBody makeBody) {
    auto figure = std::make_unique<Figure>(instance);
    // Owner() is needed because the base IBodyOwner is private and cannot be reached from out
    // here.
    if (!figure->Init(makeBody(figure->Owner()))) return nullptr;
    return figure;
}

}  // namespace

std::unique_ptr<SceneModel> SceneFigures::CreateModel(DataID model, InstanceID instance) {
    // Asks for a body of its own: it gets an owner, and a shared one would refuse SetLook.
    return MakeFigure(instance, [&](IBodyOwner* owner) { return bodies.GetVisualObject(owner, model, false); });
}

std::unique_ptr<SceneFigure> SceneFigures::CreateModel(const VisualDesc& looks, InstanceID instance) {
    VisualDesc whole;
    if (!looks.Merge(whole)) return nullptr;
    return MakeFigure(instance, [&](IBodyOwner* owner) { return bodies.CreateVisualObject(owner, whole); });
}
