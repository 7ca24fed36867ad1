/*
 * Plays a movie as a quad in the overlay. The constructor finds the file and starts the player;
 * after that, each call of Run handles the player's events and copies a new picture into the
 * texture, until it returns false.
 */
#include "client/ui/UIMovie.h"

#include <cstring>

#include "client/data/file/DatFile.h"
#include "client/sound/SoundSystem.h"

namespace {

// Movies lie beside the data files. A name from outside leads nowhere else.
PString FindMovie(const PString& file) {
    DatFileLocation location;
    const bool isName = file.AsView().find_first_of("/\\") == std::string_view::npos;
    return isName && DatFile::Locate(location, file, {}, true) ? PString::Concat(location.directory, file) : PString();
}

}  // namespace

// When Play fails, the first Run already returns false.
UIMovie::UIMovie(const PString& file, platform::Point place, OverlayList& overlay, float depth)
    : player(FindMovie(file), place, SoundSystem::Get()), isPlaying(player.Play()), quad(overlay, depth) {
    quad.SetPosition(place.x, place.y);
}

bool UIMovie::Run() {
    if (!isPlaying || !player.PollEvents()) return false;
    // The number is kept only once the picture is in the texture, so a failed copy is tried again
    // in the next Run.
    if (player.PictureNumber() != shown && ShowPicture()) shown = player.PictureNumber();
    return true;
}

bool UIMovie::ShowPicture() {
    const auto width = static_cast<uint32_t>(player.Extent().width),
               height = static_cast<uint32_t>(player.Extent().height);
    if (!texture.Picture()) {
        if (!texture.Create(width, height, true)) return false;
        quad.SetTexture(&texture);
    }
    SurfaceRect rect = texture.Rect();
    if (!rect.Lock(false)) return false;
    const std::span<const uint32_t> pixels = player.Picture();
    for (uint32_t y = 0; y < rect.Height(); y++) {
        auto* const row = reinterpret_cast<uint32_t*>(rect.Row(y));
        // The source has width pixels to a row: at width 640, x 3 in row 2 is pixel 1283. The top
        // byte is set to make it opaque, so 0x00123456 becomes 0xFF123456.
        for (uint32_t x = 0; x < rect.Width(); x++)
            row[x] = pixels[size_t{y} * width + x] | 0xFF000000;
    }
    return rect.Unlock();
}
