/*
 * Keeps texts, dialogs and raw bytes by id or name, and makes bitmaps and icons from the bytes.
 * What the Add methods store, the lookups find again, answering null or an empty span for what is
 * absent. Names and kinds are lower-cased on both ways, so their case does not matter. LoadBitmap
 * and LoadIcon pass their bytes through ReadBitmapFile, which gives an empty handle for data it
 * does not accept.
 */
#include "platform/win/Resources.h"

#include <cstring>
#include <map>
#include <mutex>
#include <utility>

#include "platform/Text.h"
#include "platform/win/Dialog.h"

namespace platform {

namespace {

constexpr size_t FileHeaderSize = 14;
constexpr size_t InfoHeaderSize = 40;

std::string LowerCase(std::string_view text) {
    std::string lower(text);
    for (char& c : lower)
        c = ToLower(c);
    return lower;
}

template <class Number>
Number ReadAt(std::span<const std::byte> bytes, size_t offset) {
    // Copied because a field need not be aligned, such as the width at file offset 18. The caller
    // must have checked that the bytes are there.
    Number value;
    std::memcpy(&value, bytes.data() + offset, sizeof value);
    return value;
}

// An uncompressed bitmap file of the usual kind.
DrawHandle ReadBitmapFile(std::span<const std::byte> file) {
    // At least 54 bytes are needed for the header fields read below. The first two are 'B' and
    // 'M', low byte first.
    if (file.size() < FileHeaderSize + InfoHeaderSize || ReadAt<uint16_t>(file, 0) != 0x4D42) return {};
    const std::span<const std::byte> info = file.subspan(FileHeaderSize);
    const size_t infoSize = ReadAt<uint32_t>(info, 0);
    ImageFormat format{{ReadAt<int32_t>(info, 4), ReadAt<int32_t>(info, 8)}, ReadAt<uint16_t>(info, 14), {}};
    const uint32_t compression = ReadAt<uint32_t>(info, 16);
    if (infoSize < InfoHeaderSize || compression != 0) return {};
    if (format.bits <= 8) {
        const size_t told = ReadAt<uint32_t>(info, 32);
        const size_t most = size_t{1} << format.bits;
        // A count of 0 stands for the full palette, 16 colours at 4 bits; a larger count is cut to
        // that.
        const size_t count = told == 0 ? most : std::min(told, most);
        // The first test keeps the subtraction from wrapping, and dividing avoids a product that
        // could overflow.
        if (info.size() < infoSize || (info.size() - infoSize) / 4 < count) return {};
        for (size_t i = 0; i < count; ++i) {
            // Blue is the lowest byte: 0x00FF8000 is red 255, green 128, blue 0.
            const uint32_t entry = ReadAt<uint32_t>(info, infoSize + 4 * i);
            format.colors.push_back(Rgb(entry >> 16 & 0xFF, entry >> 8 & 0xFF, entry & 0xFF));
        }
    }
    // What the header claims must be there before room is made for it.
    const size_t offset = ReadAt<uint32_t>(file, 10);
    // Rows are padded to 4 bytes: 10 pixels of 24 bits are 240 bits, and (240 + 31) / 32 * 4 = 32
    // bytes.
    const int64_t rowBytes = (int64_t{format.size.width} * format.bits + 31) / 32 * 4;
    if (offset > file.size() || format.size.height <= 0 ||
        rowBytes > static_cast<int64_t>(file.size() - offset) / format.size.height) {
        return {};
    }
    const DrawHandle bitmap = CreateBitmap(format);
    const std::span<std::byte> bits = BitmapBits(bitmap);
    // The copy takes its length from the new bitmap, so the file is measured against that as well.
    if (!bitmap || file.size() - offset < bits.size()) {
        DeleteObject(bitmap);
        return {};
    }
    std::memcpy(bits.data(), file.data() + offset, bits.size());
    BitmapChanged(bitmap);
    return bitmap;
}

}  // namespace

ResourceName::ResourceName(std::string_view text) : name(LowerCase(text)) {}

// The byte spans are not copies: their memory must outlive the entry. The mutex guards the icons
// alone, so nothing may be added while another thread looks something up.
struct Resources::Tables {
    std::map<uint16_t, std::u16string> texts;
    std::map<ResourceName, DialogTemplate> dialogs;
    std::map<std::pair<std::string, ResourceName>, std::span<const std::byte>> bytes;
    std::mutex iconMutex;
    std::map<ResourceName, DrawHandle> icons;
};

Resources::Resources() : tables(std::make_unique<Tables>()) {}
// Defined here because std::unique_ptr can delete Tables only where the type is complete.
Resources::~Resources() = default;

void Resources::AddText(uint16_t id, std::u16string text) {
    tables->texts.insert_or_assign(id, std::move(text));
}

void Resources::AddDialog(const ResourceName& name, DialogTemplate dialog) {
    tables->dialogs.insert_or_assign(name, std::move(dialog));
}

void Resources::AddBytes(std::string_view kind, const ResourceName& name, std::span<const std::byte> bytes) {
    tables->bytes.insert_or_assign({LowerCase(kind), name}, bytes);
}

// The pointer stays good while other ids are added, since std::map does not move its entries;
// adding the same id again changes the text behind it.
const std::u16string* Resources::Text(uint16_t id) const {
    const auto found = tables->texts.find(id);
    return found == tables->texts.end() ? nullptr : &found->second;
}

const DialogTemplate* Resources::Dialog(const ResourceName& name) const {
    const auto found = tables->dialogs.find(name);
    return found == tables->dialogs.end() ? nullptr : &found->second;
}

std::span<const std::byte> Resources::Bytes(std::string_view kind, const ResourceName& name) const {
    const auto found = tables->bytes.find({LowerCase(kind), name});
    return found == tables->bytes.end() ? std::span<const std::byte>{} : found->second;
}

DrawHandle Resources::LoadBitmap(const ResourceName& name) const {
    return ReadBitmapFile(Bytes("BITMAP", name));
}

DrawHandle Resources::LoadIcon(const ResourceName& name) const {
    // Held while the icon is made too, so two threads asking at once share one icon. The result is
    // kept whatever it is: bytes added later under the same name are not read.
    const std::lock_guard lock(tables->iconMutex);
    const auto found = tables->icons.find(name);
    if (found != tables->icons.end()) return found->second;
    const DrawHandle bitmap = ReadBitmapFile(Bytes("ICON", name));
    const DrawHandle icon = CreateIcon(bitmap);
    DeleteObject(bitmap);
    tables->icons.emplace(name, icon);
    return icon;
}

Resources& ProgramResources() {
    static Resources* const resources = new Resources;
    return *resources;
}

}  // namespace platform
