// How a body is drawn, and found by those who point at it.

#include <algorithm>

#include "client/render/frame/RenderFrame.h"
#include "client/scene/body/BodyView.h"
#include "client/scene/body/VisualObjectHolder.h"
#include "core/config/Chosen.h"
#include "core/ids/Bones.h"

namespace {

// Slow machines show things that move less far away, and less finely.
float ShareOfDynamic(double framesPerSecond) {
    // The answer is 1, which leaves the distances as the setup tells them, when the option is off
    // or no frame rate is known.
    if (!IsChosen(OptionNamed("AdaptiveDegrade")) || framesPerSecond <= 0) return 1;
    const Option* const chosen = FindChosenOption(OptionNamed("AdaptiveDegradeBias"));
    const float bias = std::clamp(chosen ? chosen->GetFloatValue() : 0.0f, -1.0f, 1.0f);
    // The bias lies between -1 and 1, so the divisor lies between 1 and 81 and cannot be 0. At 30
    // frames and a bias of 0, 31.5 / 41 gives 0.77, which the next line makes 0.79; from 40 frames
    // on the answer is 1. However slow the machine, a tenth is left.
    const float share = std::min(static_cast<float>(framesPerSecond) * 1.05f / (40 * bias + 41), 1.0f);
    return share * 0.9f + 0.1f;
}

float ShareOfScenery() {
    constexpr float Shares[] = {0.4f, 0.7f, 1};
    // A choice past the end of the table takes its last share, 1.
    return Shares[std::min<size_t>(ChoiceOf(OptionNamed("SceneryDrawDistance")), std::size(Shares) - 1)];
}

}  // namespace

BodyDetail BodyDetail::Chosen(bool isDynamic, double framesPerSecond) {
    // The empty setup is made only to learn how many rows the table has. A higher choice takes the
    // last row, so `row` may index `distances` without another test.
    return {.row = std::min<uint32_t>(ChoiceOf(OptionNamed("ModelDetail")), std::size(SetupData().distances) - 1),
            .material = ChoiceOf(OptionNamed("MaterialDetail")),
            .share = isDynamic ? ShareOfDynamic(framesPerSecond) : ShareOfScenery()};
}

// Members are initialised in the order in which the struct declares them, not in the order written
// here. `scale` has to be declared before `size` and `matrix`, which read it.
BodyDraw::BodyDraw(RenderFrame& inFrame, const BodyView& ofView, const Vector& ownScale, const RGBAColor& withColor)
    : frame(inFrame),
      view(ofView),
      scale(ownScale.ScaledBy(ofView.scale)),
      size(std::max({scale.x, scale.y, scale.z})),
      color(withColor),
      matrix(ToBlock(ofView.position, scale)),
      detail(BodyDetail::Chosen(ofView.isDynamic, inFrame.FramesPerSecond())) {}

Matrix4 ToBlock(const Position& position, const Vector& scale) {
    Matrix4 matrix;
    matrix.SetScale(scale.x, scale.y, scale.z);
    // The left factor works first: a point is stretched along the axes of the body, and only then
    // turned and moved. The other way round, a turned body would be stretched askew.
    return matrix * position.frame.ToMatrix();
}

// --- how far away, and how finely -----------------------------------------------------------------------------------

float VisualObjectHolder::DrawDistance(const BodyDetail& detail, float size) const {
    constexpr float Least = 20;
    // With a share of 0.5, a size of 1 and a row that says 30, the product is 15 and the answer
    // 20. Only a holder without a setup gets 0.
    return Setup() ? std::max(detail.share * size * Setup()->distances[detail.row].seen, Least) : 0;
}

// From 1, the finest level, to 0.
float VisualObjectHolder::DetailAt(const BodyDraw& draw) const {
    // Below these two answers the setup is read without a test, so callers must have made sure
    // that there is one.
    if (draw.frame.thingReach == ThingReach::Unlimited) return 1;
    if (draw.frame.thingReach == ThingReach::Shadows) return 0;
    const SetupData::DetailDistances& distances = Setup()->distances[draw.detail.row];
    // Something twice as large counts as half as far away, and a smaller share puts it farther
    // off. Tolerance keeps a size of 0 from dividing by zero.
    const float away = draw.view.distance / std::max(draw.detail.share * draw.size, Tolerance);
    // Falls from 1 at `from` to 0 at `to`, and runs on past both ends. Two equal distances would
    // divide by zero, hence Tolerance.
    const auto left = [away](float from, float to) {
        const float way = to - from;
        return 1 - (away - from) / (way == 0 ? Tolerance : way);
    };
    // The middle distance always means 0.5. With 10, 20 and 40 as the three distances, 15 gives
    // 0.75 and 30 gives 0.25; 5 gives 1.25, which the clamp brings back to 1.
    const float detail = away < distances.middle ? 0.5f + 0.5f * left(distances.finest, distances.middle)
                                                 : 0.5f * left(distances.middle, distances.roughest);
    return std::clamp(detail, 0.0f, 1.0f);
}

static uint32_t MaterialPassAt(const BodyDraw& draw, const SetupData& setup) {
    if (draw.detail.material == 0 || draw.frame.thingReach == ThingReach::Unlimited) return draw.detail.material;
    if (draw.frame.thingReach == ThingReach::Shadows) return 0;
    const SetupData::DetailDistances& distances = setup.distances[draw.detail.row];
    // Materials stay fine three times as far as the divisor alone would let them: a distance of 60
    // at a share and size of 1 counts as 20.
    const float away = draw.view.distance / (3 * std::max(draw.detail.share * draw.size, Tolerance));
    // The rough limit is asked first, since what lies beyond it mostly lies beyond the half limit
    // too. With limits of 30 and 15, 20 gives pass 1, 33 gives 0, and 10 keeps the chosen one.
    return away > distances.roughMaterials ? 0 : away > distances.halfMaterials ? 1 : draw.detail.material;
}

// --- the picture ----------------------------------------------------------------------------------------------------

// While it lives, skins follow the bones of one holder.
class VisualObjectHolder::Bones {
public:
    // Without a skin the device stays null, and neither this nor the destructor touches the state
    // of the device.
    Bones(const VisualObjectHolder& holder, uint32_t frameNumber, uint32_t hidden = None)
        : device(holder.hasSkin ? RenderDevice::Get() : nullptr) {
        if (!device) return;
        // The device gets a bare pointer into this vector. It is a member so that the matrices
        // last as long as the draws made under them.
        if (hidden != None) matrices = holder.pose.SkinMatricesWithout(hidden);
        const Matrix4* const skin = hidden != None ? matrices.data() : holder.pose.SkinMatrices().data();
        device->SetCurrentDrawId({frameNumber, skin, holder.pose.Count()});
    }
    Bones(const Bones&) = delete;
    Bones& operator=(const Bones&) = delete;
    ~Bones() {
        // The empty id takes the bones away again, so that what is drawn next does not bend with
        // this holder.
        if (device) device->SetCurrentDrawId({});
    }

private:
    RenderDevice* const device;
    std::vector<Matrix4> matrices;
};

// Both steps before the loop matter: the places must be up to date before a matrix is read, and
// the bones must be set while `drawPart` runs. Do not keep the mesh's bones beyond that call.
template <class Draw>
void VisualObjectHolder::ForEachPart(const Matrix4& toBlock, uint32_t frameNumber, const Draw& drawPart,
                                     uint32_t hidden) const {
    PlaceParts();
    const Bones bones(*this, frameNumber, hidden);
    for (uint32_t i = 0; i < parts.size(); i++) {
        // A skin is one mesh over many joints, so it is not left out as a whole; its hidden joint
        // is dealt with in the matrices that Bones sets.
        if (!parts[i] || (!parts[i]->IsSkin() && Setup()->HangsOn(i, hidden))) continue;
        drawPart(parts[i]->Mesh(), parts[i]->Matrix() * toBlock);
    }
}

// A mirror shows all of it.
uint32_t VisualObjectHolder::HiddenJoint(const BodyDraw& draw) const {
    uint32_t head = None;
    const bool isHidden = draw.view.isOwn && draw.frame.thingReach == ThingReach::Own && Setup();
    // A setup without a head hides nothing, and None is the answer.
    return isHidden && Setup()->FindPartIndex(bone::Head, head) ? head : None;
}

// In the last part of its way out of sight, it fades.
float VisualObjectHolder::OpacityAt(float distance, float end, ThingReach reach) {
    constexpr float Short = 0.4f, Fading = 0.075f;
    if (reach == ThingReach::Unlimited || reach == ThingReach::Shadows) return 1;
    if (reach == ThingReach::Short) end *= Short;
    // With an end of 100 it is solid up to 92.5, half gone at 96.25 and at 0 at 100; beyond, the
    // value is negative, and callers must test for that. For the short reach the same end becomes
    // 40, and fading starts at 37.
    return distance > end * (1 - Fading) ? (end - distance) / (end * Fading) : 1;
}

bool VisualObjectHolder::DrawAll(const BodyDraw& draw, float leastDistance) {
    constexpr float NearBy = 40, ShadedWithin = 15;
    const ThingReach reach = draw.frame.thingReach;
    const bool isLimited = reach != ThingReach::Unlimited;
    // A hat that would vanish at 30 on a head that is seen up to 80 is drawn up to 80, because the
    // end found here is handed down as the children's least distance.
    const float end = std::max(DrawDistance(draw.detail, draw.size), leastDistance), away = draw.view.distance;
    RGBAColor color = draw.color;
    color.a *= alpha * OpacityAt(away, end, reach);
    // Unlimited reach passes over colour and distance, but a setup is still needed and the holder
    // must be shown.
    const bool isSeen =
        Setup() && isShown && !(isLimited && (color.a <= 0 || (reach == ThingReach::Near && away > NearBy)));
    const uint32_t hidden = HiddenJoint(draw);
    if (isSeen) {
        const PartDraw part{
            .detail = DetailAt(draw),
            .list = draw.detail.row,
            .pass = MaterialPassAt(draw, *Setup()),
            .color = color,
            .light = draw.view.light,
            .shadesItself = draw.view.isDynamic && reach == ThingReach::Own && away < ShadedWithin && color.a >= 1};
        ForEachPart(
            draw.matrix, draw.frame.FrameNumber(),
            [&](PartArray& mesh, const Matrix4& place) {
                (void)mesh.SelectLod(draw.frame, place, part);
                // Children are drawn with the same `draw`, so whatever hangs on the body is
                // entered under the same id as the body itself.
                mesh.AddToPick(draw.frame, static_cast<uint64_t>(draw.view.id));
            },
            hidden);
        if (reach == ThingReach::Own && !draw.frame.takesDepths && !attachments.IsEmpty())
            attachments.PlaceSeen({draw.frame, draw.view.position, draw.scale, JointPlaces()});
    }
    // A holder that is not seen still asks its children, since each has its own setup and its own
    // `isShown`.
    bool isDrawn = isSeen;
    for (const auto& child : children) {
        const bool isOnHidden =
            child->location && Setup() && Setup()->HangsOn(static_cast<uint32_t>(child->location->part), hidden);
        // Skipping the child skips all that hangs below it as well.
        if (!isOnHidden) isDrawn |= child->DrawAll(draw, end);
    }
    return isDrawn;
}

void VisualObjectHolder::AddShadowAll(const BodyDraw& draw) {
    // Each holder is judged by itself, so one that is not shown does not stop those below it. No
    // hidden joint is passed on, so the head casts its shadow even for its owner.
    ForEach([&](const VisualObjectHolder& each) {
        if (!each.Setup() || !each.isShown) return;
        const PartDraw part{.detail = each.DetailAt(draw), .list = draw.detail.row};
        each.ForEachPart(draw.matrix, draw.frame.FrameNumber(), [&](const PartArray& mesh, const Matrix4& place) {
            (void)mesh.AddShadow(draw.frame, place, part);
        });
    });
}

void VisualObjectHolder::AddOutlineAll(const Matrix4& toBlock, uint32_t frameNumber, const Vector& eye,
                                       std::vector<OutlineEdge>& out) const {
    ForEach([&](const VisualObjectHolder& each) {
        each.ForEachPart(toBlock, frameNumber,
                         [&](const PartArray& mesh, const Matrix4& place) { mesh.AddOutline(place, eye, out); });
    });
}

void VisualObjectHolder::UpdateAttachmentsAll(const BodyDraw& draw, float intensity) {
    ForEach([&](VisualObjectHolder& each) {
        if (!each.attachments.IsEmpty())
            each.attachments.Update({draw.frame, draw.view.position, draw.scale, each.JointPlaces()}, intensity);
    });
}

// --- who points at it -----------------------------------------------------------------------------------------------

void VisualObjectHolder::AccumulatePosedBounds(BBox& box) const {
    ForEachPart({}, 0, [&box](const PartArray& mesh, const Matrix4& place) {
        BBox own;
        mesh.GetBounds(own);
        // All eight corners are moved, because after a turn any of them may be the outermost. An
        // empty mesh adds nothing, and `box` is widened, not begun anew.
        for (int corner = 0; corner < 8 && !own.IsEmpty(); corner++)
            box.AddPoint(place.Move(own.GetCorner(corner)));
    });
}

bool VisualObjectHolder::PickParts(const Ray& ray, float& distance, DataID& mesh) const {
    PlaceParts();
    const Bones bones(*this, 0);
    bool isHit = false;
    for (size_t i = 0; i < parts.size(); i++) {
        if (!parts[i] || !parts[i]->Mesh().HasVertices() || !parts[i]->Mesh().data->levels) continue;
        const PartArray& shape = parts[i]->Mesh();
        const AnimTransform& at = parts[i]->Place();
        const Frame frame(at.origin, at.rotation);
        // A scale of 0 gives an infinite factor here; the test for a finite length below then
        // leaves the part out.
        const Vector perUnit{1 / at.scale.x, 1 / at.scale.y, 1 / at.scale.z};
        const Ray local = Ray::Between(frame.GlobalToLocal(ray.origin).ScaledBy(perUnit),
                                       frame.GlobalToLocal(ray.GetEnd()).ScaledBy(perUnit));
        if (shape.data->levels->levels.empty() || !std::isfinite(local.length)) continue;
        // Only the first level is searched, whatever level is on the screen.
        for (const DynamicBuffer& batch : shape.data->levels->levels.front().entries) {
            RayHit hit;
            if (!batch.indices || !shape.vertices->IntersectRay(local, *batch.indices, false, hit) ||
                hit.fraction * ray.length >= distance)
                continue;
            // Stretching the ray keeps fractions but not lengths. For a mesh of scale 2 a ray of
            // 10 becomes 5; a hit at 2.5 is the fraction 0.5, thus 5 in the axes of the body.
            distance = hit.fraction * ray.length;
            mesh = Setup()->parts[i];
            isHit = true;
        }
    }
    return isHit;
}

bool VisualObjectHolder::PickNearest(const Ray& ray, float& distance, DataID& mesh) const {
    distance = Ray::Unbounded;
    mesh = 0;
    bool isHit = false;
    // The same `distance` goes through the whole tree, and PickParts takes only what is nearer, so
    // the nearest hit remains whatever the order.
    ForEach([&](const VisualObjectHolder& each) { isHit |= each.PickParts(ray, distance, mesh); });
    if (!isHit) distance = 1;
    return isHit;
}
