/*
 * Plays the opening movie by copying each new picture into a surface that the render device shows.
 * The constructor starts the movie and puts OnMessage in front of the window's own procedure; the
 * destructor undoes that. In between, Draw has to be called again and again: it asks the movie
 * whether it goes on and has UpdatePicture renew the surface when the picture number has changed.
 * Without a movie nothing is hooked, and Draw returns false at once.
 */
#include "client/app/IntroMovie.h"

#include "client/data/file/DatFile.h"
#include "client/render/RenderDevice.h"

namespace {

constexpr char Property[] = "IntroMovie";

// It lies beside the data files.
PString FindMovie() {
    constexpr char Name[] = "intro.avi";
    DatFileLocation location;
    return DatFile::Locate(location, Name, {}, true) ? PString::Concat(location.directory, Name) : PString();
}

}  // namespace

IntroMovie::IntroMovie(platform::Window inWindow, SoundSystem* sound) : window(inWindow) {
    const PString path = FindMovie();
    if (path.IsEmpty()) return;
    movie = std::make_unique<MoviePlayer>(path, platform::Point{}, sound);
    if (!movie->Play()) movie.reset();
    if (!movie) return;
    // Set before the procedure is exchanged: OnMessage is static, finds its object by this
    // property and does not check it for null.
    window.SetProperty(Property, reinterpret_cast<uintptr_t>(this));
    earlier = window.SetProc(OnMessage);
}

IntroMovie::~IntroMovie() {
    if (!earlier) return;
    // In reverse order, so that no message reaches OnMessage once the property is gone.
    window.SetProc(earlier);
    window.RemoveProperty(Property);
}

intptr_t IntroMovie::OnMessage(platform::Window window, uint32_t message, uintptr_t first, intptr_t second) {
    namespace each = platform::message;
    const IntroMovie* const intro = reinterpret_cast<const IntroMovie*>(window.Property(Property));
    if (message == each::KeyDown || message == each::LeftDown || message == each::RightDown) {
        intro->movie->Abort();
        return 0;
    }
    return intro->earlier(window, message, first, second);
}

bool IntroMovie::Draw(RenderDevice& device) {
    if (!movie || !movie->PollEvents()) return false;
    if (!UpdatePicture(device)) return true;
    // The sums below are signed, so a movie wider than the back buffer gets a negative corner: in
    // 1024 pixels, 640 begin at 192 and 1280 at -128.
    const platform::Size size = movie->Extent();
    (void)device.ShowPicture(*picture, {(static_cast<int32_t>(device.GetBackBufferWidth()) - size.width) / 2,
                                        (static_cast<int32_t>(device.GetBackBufferHeight()) - size.height) / 2});
    return true;
}

// False as long as there is no picture.
bool IntroMovie::UpdatePicture(RenderDevice& device) {
    if (movie->PictureNumber() == shown) return static_cast<bool>(picture);
    const auto width = static_cast<uint32_t>(movie->Extent().width);
    const auto height = static_cast<uint32_t>(movie->Extent().height);
    const RefHandle<Surface> decoded = RenderDevice::CreateSurface();
    picture = device.CreateRenderSurface();
    size_t pitch = 0;
    uint8_t* bits = nullptr;
    if (!decoded->Create(width, height, static_cast<uint32_t>(platform::PixelCode::X8R8G8B8), true) ||
        !picture->Create(width, height, static_cast<uint32_t>(device.Formats().backBuffer), true) ||
        !decoded->Lock(platform::PixelRect::Of({}, movie->Extent()), 0, pitch, bits)) {
        // The number in shown stays as it was, so the next Draw tries again.
        picture = {};
        return false;
    }
    const std::span<const uint32_t> pixels = movie->Picture();
    // The pitch counts bytes and may exceed a row, while the movie's rows lie close together: at a
    // width of 640, row 2 begins at pixel 1280.
    for (size_t y = 0; y < height; y++)
        std::memcpy(bits + y * pitch, &pixels[y * width], width * sizeof(uint32_t));
    decoded->Unlock(true);
    shown = movie->PictureNumber();
    return picture->CopyFrom(*decoded);
}
