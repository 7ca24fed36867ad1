/*
 * Turns the frame rate and the camera's position into two lines of text and paints them into one
 * texture. Update compares the new lines with those last written and paints only what differs, so
 * an unchanged overlay costs no drawing. The texture is made by the first Update that finds the
 * overlay visible and can create it, and the quad shows it from then on.
 */
#include "client/render/frame/DebugOverlay.h"

#include <algorithm>

#include "client/data/FetchData.h"
#include "client/render/Font.h"
#include "client/render/StandInFont.h"
#include "core/ids/Fonts.h"
#include "core/ids/Maps.h"

namespace {

constexpr uint32_t Columns = 150;

RefHandle<Font> FindFont() {
    const RefHandle<Font> font = GetFontObject(MapDataID(font::Text, id_map::Fonts));
    return font ? font : MakeStandInFont();
}

}  // namespace

PString DebugOverlay::CameraText(const Position& camera) {
    PString text = "Camera pos: <none>";
    if (camera.cellId == 0) return text;
    const Vector& place = camera.frame.origin;
    const float heading = camera.frame.GetHeading().GetDegrees();
    const PString name = camera.ToMapText().ToNarrow();
    if (LandDefs::IsOutdoor(camera.cellId)) {
        text.Format("Camera pos: 0x%08x (%ux%u) [%.2f %.2f %.2f] %.1f (%s)", camera.cellId, camera.GetGlobalCellX(),
                    camera.GetGlobalCellY(), place.x, place.y, place.z, heading, name);
    } else {
        text.Format("Camera pos: 0x%08x (indoor) [%.2f %.2f %.2f] %.1f (%s)", camera.cellId, place.x, place.y, place.z,
                    heading, name);
    }
    return text;
}

void DebugOverlay::Update(double framesPerSecond, const Position& camera) {
    if (!isVisible) return;
    PString rate;
    rate.Format("FPS:%i", static_cast<int32_t>(framesPerSecond));
    const wpstring lines[2] = {rate.ToWide(), CameraText(camera).ToWide()};
    // Without a picture, equal lines are no reason to stop, so a Create that failed is tried again
    // at the next Update.
    if (texture.Picture() && std::ranges::equal(lines, written)) return;

    const RefHandle<Font> font = FindFont();
    const uint32_t cell = std::max(font->FixedAdvance(), font->GlyphWidth('0'));
    // The extra pixel leaves room for the shadow. A cell of 6 gives 901, while one of 8 gives 1201
    // and is held to 1024.
    const uint32_t width = std::min(Columns * cell + 1, DynamicTexture::LargestSide);
    const uint32_t line = font->GlyphHeight() + 1;
    if (!texture.Picture()) {
        if (!texture.Create(width, std::min(2 * line, DynamicTexture::LargestSide), true)) return;
        quad.SetTexture(&texture);
    }
    for (uint32_t i = 0; i < 2; i++) {
        if (lines[i] == written[i]) continue;
        written[i] = lines[i];
        const auto top = static_cast<int32_t>(i * line);
        // Each line clears only its own strip. The dark text goes in first, one pixel right and
        // down, so that the light text lies over it.
        SurfaceRect room(*texture.Picture(),
                         platform::PixelRect{0, top, static_cast<int32_t>(width), top + static_cast<int32_t>(line)});
        (void)room.Fill({0, 0, 0, 0});
        (void)room.DrawText(1, 1, *font, lines[i], {0, 0, 0, 0.75f}, SurfaceRect::BlendAlpha);
        (void)room.DrawText(0, 0, *font, lines[i], {0.7f, 0.7f, 0.7f, 1}, SurfaceRect::BlendAlpha);
    }
}
