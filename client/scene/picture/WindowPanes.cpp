/*
 * Lays painted panes over the window openings of rooms that are seen from outside, and fades them
 * in with distance. Draw collects the corners of fitting portals, lit by sun and sky, in the
 * coordinates of the viewer's cell, and sends them off as one batch. OpacityOf gives the strength
 * for a room from the house around it, and Prepare sets up buffers and material once there is
 * something to draw.
 */
#include "client/scene/picture/WindowPanes.h"

#include <algorithm>

#include "client/data/FetchData.h"
#include "client/render/frame/RenderFrame.h"
#include "client/render/geometry/Quads.h"
#include "client/scene/terrain/LightingEnvironment.h"
#include "core/config/Chosen.h"
#include "core/ids/Maps.h"
#include "core/ids/Singles.h"

// The house around the room is drawn with painted windows from so many of its sizes on (tools/datamaker, Setup.cpp).
float WindowPanes::OpacityOf(const WorldCell& room, const std::vector<DrawItem>& things) {
    // In sizes of the house: nothing is seen of the pane up to Clear, and all of it from Painted
    // on. With a largest corner 10 metres out, a share of 1 and 30 metres of distance it is 3
    // sizes, so 0.8 / 2.1, about 0.38. With a share of 0.7 it is 4.29 and almost opaque.
    constexpr float Painted = 4.3f, Clear = 2.2f;
    constexpr float Shares[] = {0.7f, 0.85f, 1};  // by the detail that the player chose
    const float share = Shares[std::min(ChoiceOf(OptionNamed("ModelDetail")), 2u)];
    const Vector middle = room.bounds.GetCenter();
    for (const DrawItem& each : things) {
        if (each.isIndoors || each.object->IsDynamic()) continue;
        const Position& place = each.object->GetWorldPosition();
        const BBox box = each.object->GetScaledBox();
        // The room may be counted from another block than the house, so its middle is first moved
        // into the coordinates of the house's block and then into its own frame.
        const Vector inside = place.frame.GlobalToLocal(middle + LandDefs::BlockOffset(place.cellId, room.GetCellId()));
        if (!box.ContainsPoint(inside)) continue;
        const float sizes = each.distance / (share * std::max(box.max.Length(), box.min.Length()));
        return std::clamp((sizes - Clear) / (Painted - Clear), 0.0f, 1.0f);
    }
    // A room that no house encloses gets no panes.
    return 0;
}

bool WindowPanes::Prepare() {
    // The vertex buffer stands for all of it. It is made last in the test below, so while the
    // painted material is missing it stays empty, and the next Draw tries again.
    if (vertices.Count()) return true;
    const DataID id = MapDataID(single::Window, id_map::Singles);
    const auto painted = id ? FetchData<MaterialInstance>(id) : RefHandle<MaterialInstance>();
    if (!painted || !painted->Rebuild() || painted->Drawn()->layers.empty() ||
        painted->Drawn()->layers[0].stages.empty() || !vertices.Init(4 * Most, Format, false))
        return false;
    using Argument = platform::TextureArgument;
    using Operation = platform::TextureOperation;
    MaterialLayer& layer = material.layers.emplace_back();
    TextureRef& stage = layer.stages.emplace_back();
    stage.SetColor(Operation::Modulate, Argument::Texture, Argument::Diffuse);
    // Opacity comes from the vertices alone; the alpha of the texture is not used.
    stage.SetAlpha(Operation::SelectArgument2, Argument::Texture, Argument::Diffuse);
    stage.SetAddress(platform::TextureAddress::Clamp);
    stage.SetTexture(painted->Drawn()->layers[0].stages[0].texture);
    layer.SetBlend(platform::BlendFactor::SourceAlpha, platform::BlendFactor::InverseSourceAlpha);
    layer.cullMode = platform::CullMode::None;
    FillQuads(quads, Most);
    return true;
}

void WindowPanes::Draw(RenderFrame& frame, const std::vector<RoomView::SeenRoom>& rooms,
                       const std::vector<DrawItem>& things, const LightingEnvironment& environment, float darkness) {
    constexpr float Tallest = 1.5f;  // what is taller is a door
    const LightRecord& light = environment.Light();
    const RGBAColor ambient = environment.GetAmbient();
    const Position& eye = frame.Viewer();
    std::vector<Vertex> seen;
    for (const auto& [room, share] : rooms) {
        // Full darkness takes the panes away altogether.
        const float opacity = room->HasOutdoorPortal() ? (1 - darkness) * OpacityOf(*room, things) : 0;
        if (opacity <= 0) continue;
        const Frame& at = room->position.frame;
        const Vector offset = LandDefs::BlockOffset(eye.cellId, room->GetCellId());
        for (const CellPortal& portal : room->portals) {
            if (portal.otherCell != CellPortal::Outdoors || !portal.opening || portal.opening->Count() != 4) continue;
            const std::vector<Vector>& corners = portal.opening->Corners();
            const Vector inwards = at.LocalToGlobalVec(portal.opening->plane.normal);
            // The normal points into the room, so a pane faces the viewer when the way from the
            // eye to it agrees with the normal. Panes seen from within are left out.
            const bool isFacing = inwards.Dot(at.LocalToGlobal(corners[0]) + offset - eye.frame.origin) > 0;
            // Corners 0 and 3 lie one above the other in the texture, and their difference in z is
            // the height. Once the buffer is full, further panes are dropped.
            if (std::fabs(corners[3].z - corners[0].z) > Tallest || !isFacing || seen.size() == 4 * Most) continue;
            // The sun adds light only where its vector agrees with the inward normal; otherwise
            // the ambient light is all there is.
            const float sun = light.sunIntensity * std::max(inwards.Dot(environment.Sun().Normalized()), 0.0f);
            const auto shine = [&](float RGBAColor::*channel) {
                return ambient.*channel + light.sunColor.*channel * sun;
            };
            const uint32_t color =
                PackClamped({shine(&RGBAColor::r), shine(&RGBAColor::g), shine(&RGBAColor::b), opacity});
            for (size_t i = 0; i < 4; i++) {
                seen.push_back({at.LocalToGlobal(corners[i]) + offset, color, i == 1 || i == 2 ? 1.0f : 0.0f,
                                i < 2 ? 1.0f : 0.0f});
            }
        }
    }
    if (seen.empty() || !Prepare()) return;
    const auto count = static_cast<uint32_t>(seen.size());
    // The vertices are copied as plain bytes, so their size must not change unnoticed.
    static_assert(sizeof(Vertex) == 24);
    std::memcpy(vertices.LockVertices(0, count), seen.data(), count * sizeof(Vertex));
    vertices.UnlockVertices(false);
    // The corners are already relative to this cell, so the world matrix stays the identity.
    frame.SetOriginCell(eye.cellId);
    frame.SetWorldMatrix({});
    (void)vertices.DrawIndexedRange(quads, 0, count / 2, {.material = material, .highestIndex = count - 1});
}
