// Small scenes that the interface shows:
//
//     thing [ model [ well.set ] at [ 0 0 0 ] scale [ 1 1 1 ] ]
//     eye [ name [ Eye ] at [ 0 -4 1.6 ] looks [ 0 0 0.7 ] wide [ 40 ] ]
//     light [ at [ -1 -1 2 ] color [ 1 0.8 0.6 ] strong [ 0.9 ] ]     # from there to the middle, and endlessly far away
//
// Distances are in metres. A name is one of the enumeration of scene elements; by it the eye is chosen, and things are
// found.

#include "client/render/frame/UIScene.h"

#include "tools/datamaker/DataMaker.h"

namespace {

void ReadVector(const PFileNode& block, const char* name, Vector& out) {
    if (const PFileNode* const node = block.FindChild(name))
        (void)out.ReadFromNode(*node);  // tells itself what is wrong
}

void ReadNumber(const PFileNode& block, const char* name, float& out) {
    const PFileNode* const node = block.FindChild(name);
    PFileNode* const value = node ? node->GetSingleChild() : nullptr;
    if (node && (!value || !value->GetFloat(out))) node->ReportError("this needs a number");
}

bool ReadEye(const PFileNode& node, EntityDesc& made) {
    CameraView camera;
    Vector target;
    ReadVector(node, "looks", target);
    ReadNumber(node, "wide", camera.fieldOfView);
    made.kind = scene_element::Camera;
    made.frame.SetFacing(target - made.frame.origin);
    camera.current.frame = made.frame;
    return camera.Describe(made.properties);
}

bool ReadLight(const PFileNode& node, EntityDesc& made) {
    Light light;
    Vector color{1, 1, 1};
    float strength = 1;
    ReadVector(node, "color", color);
    ReadNumber(node, "strong", strength);
    made.kind = scene_element::Light;
    light.kind = LightKind::Directional;
    light.direction = (made.frame.origin * -1).Normalized();
    light.diffuse = light.specular = {color.x, color.y, color.z, 1};
    light.intensity = Waveform(strength);
    return light.Describe(made.properties);
}

bool FillScene(DataMaker& maker, PFileNode& document, UIScene& scene) {
    bool isGood = true;
    for (const RefHandle<PFileNode>& node : document.Children()) {
        EntityDesc made;
        if (const PFileNode* const name = node->FindChild("name")) made.name = name->GetChildString(0);
        ReadVector(*node, "at", made.frame.origin);
        if (node->ValueIs("thing")) {
            const PFileNode* const model = node->FindChild("model");
            made.kind = scene_element::Model;
            made.sourceId = model ? maker.IdOf(model->GetChildString(0).AsView()) : 0;
            ReadVector(*node, "scale", made.scale);
            isGood &= made.sourceId != 0;
        } else if (node->ValueIs("eye")) {
            isGood &= ReadEye(*node, made) || maker.Fail("the properties of cameras are not described");
        } else if (node->ValueIs("light")) {
            isGood &= ReadLight(*node, made) || maker.Fail("the properties of lights are not described");
        } else {
            node->ReportError("a scene has things, eyes and lights");
        }
        scene.descriptions.push_back(std::move(made));
    }
    return isGood;
}

const RecordKind<UIScene> scene(FillScene);

}  // namespace
