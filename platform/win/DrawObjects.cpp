/*
 * Keeps pens, brushes, bitmaps, fonts and other drawing objects in one table shared by the
 * process, and gives callers numbers instead of pointers. The create functions build an object and
 * pass it to AddObject; the others look the handle up again and answer an empty value if it fits
 * no object of their kind. Objects are held by shared pointers, so one in use outlives its
 * deletion from the table. The mutex guards the table, not what an object contains. Bitmaps store
 * their rows from the bottom up and offer a 32-bit view for drawing, which is converted when
 * needed for the lower depths.
 */
#include "platform/win/DrawObjects.h"

#include <array>
#include <atomic>
#include <mutex>
#include <unordered_map>

#include "platform/win/FontObject.h"

namespace platform {

namespace {

// 256 MiB: a 32-bit image of 8192 by 8192 just reaches it and is still allowed.
constexpr int64_t LargestImage = int64_t{1} << 28;  // bytes

struct Table {
    std::mutex mutex;
    std::unordered_map<uintptr_t, std::shared_ptr<DrawObject>> objects;
    // Counts up before use, so the first handle is 0x101. Numbers are not given out again, so a
    // deleted handle finds nothing instead of a newer object.
    uintptr_t last = 0x100;  // small numbers stay free for callers that mix numbers and handles
};

Table& Objects() {
    static Table* const table = new Table;  // outlives every static object that draws
    return *table;
}

DrawHandle AddPermanent(std::shared_ptr<DrawObject> object) {
    // Set before the object enters the table, so no other thread can find and delete it in
    // between.
    object->permanent = true;
    return AddObject(std::move(object));
}

// Bytes in a row, rounded up to whole 32-bit words: 5 pixels of 24 bits are 120 bits and take 16
// bytes. The width must not be negative, as it is made unsigned.
size_t StrideOf(const ImageFormat& format) {
    return (static_cast<size_t>(format.size.width) * format.bits + 31) / 32 * 4;
}

}  // namespace

DrawHandle AddObject(std::shared_ptr<DrawObject> object) {
    Table& table = Objects();
    const std::lock_guard lock(table.mutex);
    const DrawHandle handle{++table.last};
    table.objects.emplace(handle.number, std::move(object));
    return handle;
}

// The answer shares ownership: the object stays alive for the caller even if another thread
// deletes the handle meanwhile.
std::shared_ptr<DrawObject> FindObject(DrawHandle handle) {
    Table& table = Objects();
    const std::lock_guard lock(table.mutex);
    const auto found = table.objects.find(handle.number);
    return found == table.objects.end() ? nullptr : found->second;
}

DrawKind KindOf(DrawHandle handle) {
    const auto object = FindObject(handle);
    return object ? object->kind : DrawKind::None;
}

bool DeleteObject(DrawHandle handle) {
    // Declared before the lock and therefore destroyed after it. The object's destructor then runs
    // with the mutex free, and could use the table itself without blocking.
    std::shared_ptr<DrawObject> last;  // ends after the lock
    Table& table = Objects();
    const std::lock_guard lock(table.mutex);
    const auto found = table.objects.find(handle.number);
    // Unknown handles, handles deleted before and permanent objects all answer false and leave the
    // table unchanged.
    if (found == table.objects.end() || found->second->permanent) return false;
    last = std::move(found->second);
    table.objects.erase(found);
    return true;
}

DrawHandle CreatePen(Color color) {
    return AddObject(std::make_shared<PenObject>(color));
}

DrawHandle CreateBrush(Color color) {
    return AddObject(std::make_shared<BrushObject>(color));
}

DrawHandle CreatePatternBrush(DrawHandle bitmap) {
    const auto source = FindObject<BitmapObject>(bitmap);
    if (!source) return {};
    // The brush keeps the pattern as it is now.
    auto pattern = std::make_shared<BitmapObject>(source->format);
    // The new bitmap has the same format and so the same number of words; the copy needs no new
    // storage.
    pattern->words = source->words;
    return AddObject(std::make_shared<BrushObject>(std::move(pattern)));
}

Color BrushColor(DrawHandle brush) {
    const auto object = FindObject<BrushObject>(brush);
    return object ? object->color : NoColor;
}

DrawHandle Stock(StockObject which) {
    // Built once, on the first call, and shared by all later ones. Places in the array that no
    // line below fills stay null handles.
    static const auto objects = [] {
        std::array<DrawHandle, 20> all{};
        const auto set = [&](StockObject name, std::shared_ptr<DrawObject> object) {
            all[static_cast<size_t>(name)] = AddPermanent(std::move(object));
        };
        // The order must match the first six values of StockObject, because the loop turns the
        // index into the name.
        constexpr Color Grays[] = {
            Rgb(255, 255, 255), Rgb(192, 192, 192), Rgb(128, 128, 128), Rgb(64, 64, 64), 0, NoColor};
        for (size_t i = 0; i < std::size(Grays); ++i) {
            set(static_cast<StockObject>(i), std::make_shared<BrushObject>(Grays[i]));
        }
        set(StockObject::WhitePen, std::make_shared<PenObject>(Rgb(255, 255, 255)));
        set(StockObject::BlackPen, std::make_shared<PenObject>(0));
        set(StockObject::NullPen, std::make_shared<PenObject>(NoColor));
        set(StockObject::SystemFont, std::make_shared<FontObject>(GetSystemFont(SystemFont::Message)));
        set(StockObject::DefaultPalette, std::make_shared<PaletteObject>(std::span<const Color>{}));
        set(StockObject::DialogFont, std::make_shared<FontObject>(GetSystemFont(SystemFont::Message)));
        return all;
    }();
    const auto index = static_cast<size_t>(which);
    return index < objects.size() ? objects[index] : DrawHandle{};
}

// The stride is computed from format and the words from the stride, so the class must declare
// these members in that order. CreateBitmap checks depth and size before it comes here.
BitmapObject::BitmapObject(ImageFormat wanted)
    : DrawObject(DrawKind::Bitmap),
      format(std::move(wanted)),
      stride(StrideOf(format)),
      words(stride / 4 * static_cast<size_t>(format.size.height)) {
    // One colour for each possible index, 16 for 4 bits. A shorter table is filled up, so View
    // finds an entry for any index it reads.
    if (format.bits <= 8) format.colors.resize(size_t{1} << format.bits);
    if (IsTarget()) {
        const auto width = static_cast<ptrdiff_t>(format.size.width);
        // The view shares the bitmap's memory. It starts at the last stored row and steps
        // backwards, so its row 0 is the top of the image: with 4 by 3 pixels, rows 0, 1 and 2
        // begin at words 8, 4 and 0.
        view = Surface(words.data() + (format.size.height - 1) * width, -width, format.size);
    }
}

// A target needs no conversion, as its view is the memory itself. Other bitmaps are converted as a
// whole and keep the result until BitmapChanged or SetBitmapColors marks it as old.
const Surface& BitmapObject::View() {
    if (IsTarget() || viewIsCurrent) return view;
    view = Surface(format.size);
    const auto* const bytes = reinterpret_cast<const uint8_t*>(words.data());
    for (int32_t y = 0; y < format.size.height; ++y) {
        const uint8_t* const row = bytes + static_cast<size_t>(format.size.height - 1 - y) * stride;
        uint32_t* const out = view.Row(y);
        for (int32_t x = 0; x < format.size.width; ++x) {
            if (format.bits == 24) {
                const uint8_t* const p = row + size_t{3} * static_cast<size_t>(x);
                // The bytes are blue, green, red: 10 20 30 in hexadecimal becomes 0xFF302010,
                // fully opaque.
                out[x] = 0xFF000000 | uint32_t{p[2]} << 16 | uint32_t{p[1]} << 8 | p[0];
            } else {
                const uint32_t bit = static_cast<uint32_t>(x) * format.bits;
                // The leftmost pixel sits in the highest bits of a byte. At 4 bits, x = 2 is bit
                // 8, so byte 1 with shift 4; x = 3 is bit 12, the same byte with shift 0.
                const uint32_t shift = 8 - format.bits - bit % 8;
                const uint32_t index = row[bit / 8] >> shift & ((1u << format.bits) - 1);
                out[x] = ToPixel(format.colors[index]);
            }
        }
    }
    viewIsCurrent = true;
    return view;
}

DrawHandle CreateBitmap(const ImageFormat& format) {
    const bool knownDepth =
        format.bits == 1 || format.bits == 4 || format.bits == 8 || format.bits == 24 || format.bits == 32;
    // These tests come before StrideOf, which relies on a positive width, and the size limit comes
    // before any memory is taken.
    if (!knownDepth || format.size.width < 1 || format.size.height < 1) return {};
    if (static_cast<int64_t>(StrideOf(format)) * format.size.height > LargestImage) return {};
    return AddObject(std::make_shared<BitmapObject>(format));
}

DrawHandle CreateBitmap(Size size) {
    return CreateBitmap(ImageFormat{size, 32, {}});
}

Size BitmapSize(DrawHandle bitmap) {
    const auto object = FindObject<BitmapObject>(bitmap);
    return object ? object->format.size : Size{};
}

uint16_t BitmapDepth(DrawHandle bitmap) {
    const auto object = FindObject<BitmapObject>(bitmap);
    return object ? object->format.bits : 0;
}

// The span does not keep the bitmap alive, so it must not be used after the bitmap is deleted.
// After writing pixels through it, call BitmapChanged, or View may go on showing the older ones.
std::span<std::byte> BitmapBits(DrawHandle bitmap) {
    const auto object = FindObject<BitmapObject>(bitmap);
    return object ? object->Bits() : std::span<std::byte>{};
}

// Costs next to nothing, as the conversion waits for the next View; several changes in a row lead
// to one conversion.
void BitmapChanged(DrawHandle bitmap) {
    if (const auto object = FindObject<BitmapObject>(bitmap)) object->viewIsCurrent = false;
}

DrawHandle CreatePalette(std::span<const Color> colors) {
    return AddObject(std::make_shared<PaletteObject>(colors));
}

std::vector<Color> PaletteColors(DrawHandle palette) {
    const auto object = FindObject<PaletteObject>(palette);
    return object ? object->colors : std::vector<Color>{};
}

std::vector<Color> BitmapColors(DrawHandle bitmap) {
    const auto object = FindObject<BitmapObject>(bitmap);
    return object ? object->format.colors : std::vector<Color>{};
}

bool SetBitmapColors(DrawHandle bitmap, size_t first, std::span<const Color> colors) {
    const auto object = FindObject<BitmapObject>(bitmap);
    // Compares with what is left after first, so no sum can overflow. In a table of 256, 7 colours
    // from 250 on are refused because 6 places are left, and none of them is written.
    if (!object || first > object->format.colors.size() || colors.size() > object->format.colors.size() - first)
        return false;
    std::copy(colors.begin(), colors.end(), object->format.colors.begin() + static_cast<ptrdiff_t>(first));
    object->viewIsCurrent = false;
    return true;
}

namespace {

// Gives icons and cursors a picture of their own, so the bitmap may be changed or deleted
// afterwards. Null if the handle is no bitmap.
std::shared_ptr<PictureObject> PictureFrom(DrawHandle bitmap, DrawKind kind, Point hotSpot) {
    const auto source = FindObject<BitmapObject>(bitmap);
    if (!source) return nullptr;
    auto object = std::make_shared<PictureObject>(kind, source->format.size, hotSpot);
    object->picture.Take(source->View(), object->picture.Area());
    uint32_t anyOpacity = 0;
    const Size size = source->format.size;
    for (int32_t y = 0; y < size.height; ++y) {
        for (int32_t x = 0; x < size.width; ++x)
            anyOpacity |= object->picture.At({x, y}) >> 24;
    }
    // Such an image would be invisible, so it is taken as one without opacity and made solid. A
    // single pixel with any opacity is enough to leave all of them as they are.
    for (int32_t y = 0; anyOpacity == 0 && y < size.height; ++y) {
        for (int32_t x = 0; x < size.width; ++x)
            object->picture.At({x, y}) |= 0xFF000000;
    }
    return object;
}

}  // namespace

DrawHandle CreateIcon(DrawHandle bitmap) {
    auto object = PictureFrom(bitmap, DrawKind::Icon, {});
    return object ? AddObject(std::move(object)) : DrawHandle{};
}

DrawHandle CreateCursor(DrawHandle bitmap, Point hotSpot) {
    auto object = PictureFrom(bitmap, DrawKind::Cursor, hotSpot);
    return object ? AddObject(std::move(object)) : DrawHandle{};
}

// A handle that is no picture counts as 0 by 0, so a dialog row gives it no width of its own.
Size IconSize(DrawHandle icon) {
    const auto object = FindObject<PictureObject>(icon);
    return object ? object->picture.Extent() : Size{};
}

DrawHandle CreateImageList(std::span<const DrawHandle> icons) {
    return AddObject(std::make_shared<ImageListObject>(icons));
}

DrawHandle IconOfList(DrawHandle list, int32_t index) {
    const auto object = FindObject<ImageListObject>(list);
    // The sign is tested before the index is made unsigned; -1 would otherwise become a huge
    // number.
    const bool isThere = object && index >= 0 && static_cast<size_t>(index) < object->icons.size();
    return isThere ? object->icons[static_cast<size_t>(index)] : DrawHandle{};
}

DrawHandle GetSystemCursor(SystemCursor cursor) {
    static const auto cursors = [] {
        // Sized by No, which must therefore stay the last value of SystemCursor. The argument is
        // used as an index without a test, so it must be one of the enumerators.
        std::array<DrawHandle, static_cast<size_t>(SystemCursor::No) + 1> all;
        for (size_t i = 0; i < all.size(); ++i) {
            auto object = std::make_shared<PictureObject>(DrawKind::Cursor, Size{}, Point{});
            // These cursors have an empty picture; the number of the shape tells them apart.
            object->systemShape = static_cast<int32_t>(i);
            all[i] = AddPermanent(std::move(object));
        }
        return all;
    }();
    return cursors[static_cast<size_t>(cursor)];
}

}  // namespace platform
