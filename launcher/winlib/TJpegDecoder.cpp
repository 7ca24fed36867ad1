// Sequential JPEG files with codes of Huffman's, grey or in the colours of JFIF.
//
// A scan fills one plane for each component, at that component's own resolution. When all have come, one pass makes the
// image's pixels of them.

#include <algorithm>
#include <array>
#include <cstring>

#include "launcher/winlib/JpegBits.h"
#include "launcher/winlib/JpegTransform.h"
#include "launcher/winlib/TImageDecoder.h"

namespace launcher {

namespace {

constexpr size_t BlockSide = 8;
constexpr uint32_t LargestFactor = 4;   // of sampling
constexpr size_t MostBlocksInByte = 4;  // blocks to the bytes that they take: each has two codes at least

// Places in the order of a file, from the lowest frequency on: row * 8 + column.
constexpr uint8_t ZigZag[64] = {0,  1,  8,  16, 9,  2,  3,  10, 17, 24, 32, 25, 18, 11, 4,  5,  12, 19, 26, 33, 40, 48,
                                41, 34, 27, 20, 13, 6,  7,  14, 21, 28, 35, 42, 49, 56, 57, 50, 43, 36, 29, 22, 15, 23,
                                30, 37, 44, 51, 58, 59, 52, 45, 38, 31, 39, 46, 53, 60, 61, 54, 47, 55, 62, 63};
// The same as blocks keep them, column by column.
constexpr std::array<uint8_t, 64> BlockPlaces = [] {
    std::array<uint8_t, 64> places{};
    for (size_t i = 0; i < 64; ++i)
        places[i] = static_cast<uint8_t>(ZigZag[i] % 8 * 8 + ZigZag[i] / 8);
    return places;
}();

namespace marker {
constexpr uint8_t StartOfFrame = 0xC0;  // and the following, but for the codes
constexpr uint8_t Codes = 0xC4;
constexpr uint8_t ArithmeticCodes = 0xCC;
constexpr uint8_t FirstRestart = 0xD0;
constexpr uint8_t Start = 0xD8;
constexpr uint8_t End = 0xD9;
constexpr uint8_t Scan = 0xDA;
constexpr uint8_t Quantization = 0xDB;
constexpr uint8_t RestartInterval = 0xDD;
constexpr uint8_t Temporary = 0x01;
}  // namespace marker

struct Component {
    uint8_t id = 0;
    uint32_t across = 1;  // sampling factors
    uint32_t down = 1;
    uint8_t quantization = 0;
    uint8_t dcCodes = 0;
    uint8_t acCodes = 0;
    int32_t predictor = 0;
    bool hasCome = false;
    size_t stride = 0;
    std::vector<uint8_t> plane{};
};

class Decoder {
public:
    explicit Decoder(std::span<const std::byte> file)
        : rest(reinterpret_cast<const uint8_t*>(file.data()), file.size()) {}
    bool Run(TDib& out);

private:
    using Segment = std::span<const uint8_t>;

    bool TakeSegment(Segment& out);
    bool ReadFrame(Segment segment);
    bool ReadCodes(Segment segment);
    bool ReadQuantization(Segment segment);
    bool ReadScan(Segment segment);
    bool DecodeScan(std::span<Component* const> scan);
    bool DecodeBlock(JpegBits& bits, Component& component, uint8_t* out);
    bool MakePixels(TDib& out) const;

    Segment rest;
    uint8_t frameKind = 0;
    uint32_t width = 0, height = 0;
    uint32_t mostAcross = 1, mostDown = 1;
    uint32_t unitsAcross = 0, unitsDown = 0;  // units of one block of the coarsest component
    std::vector<Component> components;
    std::array<JpegCodes, 4> dcTables, acTables;
    std::array<std::array<uint32_t, 64>, 4> quantization{};  // in the order of a file, scaled for the transform
    uint32_t restartInterval = 0;
};

uint32_t WordAt(std::span<const uint8_t> bytes, size_t at) {
    return uint32_t{bytes[at]} << 8 | bytes[at + 1];
}

bool Decoder::TakeSegment(Segment& out) {
    if (rest.size() < 2) return false;
    const size_t length = WordAt(rest, 0);
    if (length < 2 || length > rest.size()) return false;
    out = rest.subspan(2, length - 2);
    rest = rest.subspan(length);
    return true;
}

bool Decoder::ReadFrame(Segment segment) {
    if (segment.size() < 6 || !components.empty()) return false;
    constexpr uint8_t Bits = 8;
    height = WordAt(segment, 1);
    width = WordAt(segment, 3);
    const size_t count = segment[5];
    if (segment[0] != Bits || width == 0 || height == 0 || (count != 1 && count != 3) || segment.size() < 6 + 3 * count)
        return false;
    for (size_t i = 0; i < count; ++i) {
        const Segment told = segment.subspan(6 + 3 * i, 3);
        Component component{
            .id = told[0], .across = uint32_t{told[1]} >> 4, .down = uint32_t{told[1]} & 15, .quantization = told[2]};
        const bool isKnown = std::any_of(components.begin(), components.end(),
                                         [&](const Component& other) { return other.id == component.id; });
        if (component.id > 3 || isKnown || component.quantization > 3) return false;
        if (component.across < 1 || component.across > LargestFactor || component.down < 1 ||
            component.down > LargestFactor)
            return false;
        mostAcross = std::max(mostAcross, component.across);
        mostDown = std::max(mostDown, component.down);
        components.push_back(std::move(component));
    }
    if (count == 1) components[0].across = components[0].down = mostAcross = mostDown = 1;
    const auto unitSide = static_cast<uint32_t>(BlockSide);
    unitsAcross = (width + unitSide * mostAcross - 1) / (unitSide * mostAcross);
    unitsDown = (height + unitSide * mostDown - 1) / (unitSide * mostDown);
    // What the header claims must be there before room is made for it.
    size_t blocks = 0;
    for (const Component& component : components)
        blocks += size_t{unitsAcross} * component.across * unitsDown * component.down;
    if (blocks / MostBlocksInByte > rest.size()) return false;
    for (Component& component : components) {
        component.stride = unitsAcross * component.across * BlockSide;
        component.plane.resize(component.stride * unitsDown * component.down * BlockSide);
    }
    return true;
}

bool Decoder::ReadCodes(Segment segment) {
    while (!segment.empty()) {
        if (segment.size() < 17) return false;
        const uint8_t which = segment[0];
        const auto counts = segment.subspan<1, 16>();
        size_t count = 0;
        for (const uint8_t each : counts)
            count += each;
        if (which >> 4 > 1 || (which & 15) > 3 || count > 256 || segment.size() < 17 + count) return false;
        JpegCodes& codes = (which >> 4 == 0 ? dcTables : acTables)[which & 15];
        if (!codes.Build(counts, segment.subspan(17, count))) return false;
        segment = segment.subspan(17 + count);
    }
    return true;
}

bool Decoder::ReadQuantization(Segment segment) {
    while (!segment.empty()) {
        const uint8_t which = segment[0];
        const size_t entrySize = which >> 4 == 0 ? 1 : 2;
        if (which >> 4 > 1 || (which & 15) > 3 || segment.size() < 1 + 64 * entrySize) return false;
        for (size_t i = 0; i < 64; ++i) {
            const uint32_t entry = entrySize == 1 ? segment[1 + i] : WordAt(segment, 1 + 2 * i);
            quantization[which & 15][i] = JpegScaled(entry, ZigZag[i] / 8, ZigZag[i] % 8);
        }
        segment = segment.subspan(1 + 64 * entrySize);
    }
    return true;
}

bool Decoder::ReadScan(Segment segment) {
    constexpr uint8_t Sequential = 1;  // the last kind of frame that is; the others are not decoded
    const size_t count = segment.empty() ? 0 : segment[0];
    if (frameKind > Sequential || count < 1 || count > components.size() || segment.size() < 1 + 2 * count)
        return false;
    std::vector<Component*> scan;
    for (size_t i = 0; i < count; ++i) {
        const auto found = std::find_if(components.begin(), components.end(),
                                        [&](const Component& component) { return component.id == segment[1 + 2 * i]; });
        const uint8_t codes = segment[2 + 2 * i];
        if (found == components.end() || codes >> 4 > 3 || (codes & 15) > 3) return false;
        found->dcCodes = codes >> 4;
        found->acCodes = codes & 15;
        if (!dcTables[found->dcCodes].IsSet() || !acTables[found->acCodes].IsSet()) return false;
        if (std::find(scan.begin(), scan.end(), &*found) != scan.end()) return false;
        scan.push_back(&*found);
    }
    return DecodeScan(scan);
}

// Several components come in turns, unit by unit. One alone comes block by block, and only as far as the image goes.
bool Decoder::DecodeScan(std::span<Component* const> scan) {
    const bool isAlone = scan.size() == 1;
    const auto blocksFor = [](uint32_t length, uint32_t factor, uint32_t most) {
        const uint32_t samples = (length * factor + most - 1) / most;
        return (samples + static_cast<uint32_t>(BlockSide) - 1) / static_cast<uint32_t>(BlockSide);
    };
    const uint32_t across = isAlone ? blocksFor(width, scan[0]->across, mostAcross) : unitsAcross;
    const uint32_t down = isAlone ? blocksFor(height, scan[0]->down, mostDown) : unitsDown;
    JpegBits bits(rest);
    uint32_t untilRestart = restartInterval;
    for (Component* const component : scan)
        component->predictor = 0;
    for (uint32_t y = 0; y < down; ++y) {
        for (uint32_t x = 0; x < across; ++x) {
            if (restartInterval > 0 && untilRestart-- == 0) {
                if (!bits.Restart()) return false;
                untilRestart = restartInterval - 1;
                for (Component* const component : scan)
                    component->predictor = 0;
            }
            for (Component* const component : scan) {
                const uint32_t columns = isAlone ? 1 : component->across, rows = isAlone ? 1 : component->down;
                for (uint32_t block = 0; block < columns * rows; ++block) {
                    const size_t left = (size_t{x} * columns + block % columns) * BlockSide;
                    const size_t top = (size_t{y} * rows + block / columns) * BlockSide;
                    uint8_t* const out = component->plane.data() + top * component->stride + left;
                    if (!DecodeBlock(bits, *component, out)) return false;
                }
            }
            if (bits.HasRunDry()) return false;
        }
    }
    for (Component* const component : scan)
        component->hasCome = true;
    rest = rest.subspan(static_cast<size_t>(bits.Position() - rest.data()));
    return true;
}

bool Decoder::DecodeBlock(JpegBits& bits, Component& component, uint8_t* out) {
    const std::array<uint32_t, 64>& scales = quantization[component.quantization];
    JpegBlock block{};
    bits.Fill();
    const int dcSize = dcTables[component.dcCodes].Read(bits);
    if (dcSize < 0 || dcSize > 15) return false;
    if (dcSize > 0)
        component.predictor = static_cast<int16_t>(component.predictor + JpegValue(bits.Take(dcSize), dcSize));
    block[0] = static_cast<uint32_t>(component.predictor) * scales[0];
    const JpegCodes& codes = acTables[component.acCodes];
    bool isFlat = true;
    for (size_t order = 1; order < 64; ++order) {
        bits.Fill();
        if (const JpegCodes::Coefficient& found = codes.Find(bits); found.length > 0) {
            bits.Skip(found.length);
            order += found.zeros;
            if (order > 63) return false;
            block[BlockPlaces[order]] = static_cast<uint32_t>(found.value) * scales[order];
            isFlat = false;
            continue;
        }
        const int code = codes.Read(bits);
        if (code < 0) return false;
        const int size = code & 15;
        order += static_cast<size_t>(code >> 4);
        if (size == 0) {
            if (code != 0xF0) break;  // the rest is zero
            continue;
        }
        if (order > 63) return false;
        block[BlockPlaces[order]] = static_cast<uint32_t>(JpegValue(bits.Take(size), size)) * scales[order];
        isFlat = false;
    }
    if (!isFlat) {
        TransformBlock(block, out, component.stride);
        return true;
    }
    const int32_t level = static_cast<int32_t>(block[0] + 0x80800) >> 12;
    const uint64_t line = 0x0101010101010101u * static_cast<uint64_t>(std::clamp(level, 0, 255));
    for (size_t row = 0; row < BlockSide; ++row)
        std::memcpy(out + row * component.stride, &line, sizeof line);
    return true;
}

// Values from -256 to 511, cut to a byte.
constexpr std::array<uint8_t, 768> Bytes = [] {
    std::array<uint8_t, 768> bytes{};
    for (int32_t i = 0; i < 768; ++i)
        bytes[static_cast<size_t>(i)] = static_cast<uint8_t>(std::clamp(i - 256, 0, 255));
    return bytes;
}();

// What a sample of colour adds to the light of each pixel that it stands for.
struct Tint {
    int16_t blue, green, red;

    Tint(int32_t cb, int32_t cr)
        : blue(static_cast<int16_t>((7258 * cb + 2048) >> 12)),
          green(static_cast<int16_t>((2048 - 1409 * cb - 2925 * cr) >> 12)),
          red(static_cast<int16_t>((5742 * cr + 2048) >> 12)) {}
    void Put(uint8_t light, uint8_t* pixel) const {
        const uint8_t* const byte = Bytes.data() + 256 + light;
        pixel[0] = byte[blue];
        pixel[1] = byte[green];
        pixel[2] = byte[red];
    }
};

bool Decoder::MakePixels(TDib& out) const {
    if (!out.Create(static_cast<int32_t>(width), static_cast<int32_t>(height), 24)) return false;
    const auto rowOf = [&](const Component& component, uint32_t y) {
        return component.plane.data() + size_t{y} * component.down / mostDown * component.stride;
    };
    const Component& light = components[0];
    for (uint32_t y = 0; y < height; ++y) {
        auto* pixel = reinterpret_cast<uint8_t*>(out.PixelAddress(0, static_cast<int32_t>(y)));
        const uint8_t* const lights = rowOf(light, y);
        if (components.size() == 1) {
            for (uint32_t x = 0; x < width; ++x, pixel += 3)
                pixel[0] = pixel[1] = pixel[2] = lights[x];
            continue;
        }
        const Component &blue = components[1], &red = components[2];
        const uint8_t *const blues = rowOf(blue, y), *const reds = rowOf(red, y);
        const bool isHalved = light.across == 2 && blue.across == 1 && red.across == 1;
        if (isHalved) {  // as nearly all photographs are
            for (uint32_t x = 0; x < width; x += 2, pixel += 6) {
                const Tint tint(blues[x / 2] - 128, reds[x / 2] - 128);
                tint.Put(lights[x], pixel);
                if (x + 1 < width) tint.Put(lights[x + 1], pixel + 3);
            }
            continue;
        }
        for (uint32_t x = 0; x < width; ++x, pixel += 3) {
            const Tint tint(blues[x * blue.across / mostAcross] - 128, reds[x * red.across / mostAcross] - 128);
            tint.Put(lights[x * light.across / mostAcross], pixel);
        }
    }
    out.Changed();
    return true;
}

bool Decoder::Run(TDib& out) {
    const auto hasAll = [&] {
        return !components.empty() &&
               std::all_of(components.begin(), components.end(), [](const Component& each) { return each.hasCome; });
    };
    bool hasStarted = false;
    while (rest.size() >= 2) {
        if (rest[0] != 0xFF) {  // before the start, or left over from a scan
            rest = rest.subspan(1);
            continue;
        }
        const uint8_t kind = rest[1];
        rest = rest.subspan(kind == 0xFF ? 1 : 2);
        if (kind == 0xFF || kind == 0 || kind == marker::Temporary) continue;
        if (kind == marker::Start) {
            if (std::exchange(hasStarted, true)) return false;
            continue;
        }
        if (!hasStarted || (kind >= marker::FirstRestart && kind < marker::Start)) continue;
        if (kind == marker::End) break;
        Segment segment;
        if (!TakeSegment(segment)) return false;
        bool isGood = true;
        if (kind == marker::Codes) {
            isGood = ReadCodes(segment);
        } else if (kind == marker::Quantization) {
            isGood = ReadQuantization(segment);
        } else if (kind == marker::RestartInterval) {
            isGood = segment.size() == 2;
            if (isGood) restartInterval = WordAt(segment, 0);
        } else if (kind == marker::Scan) {
            isGood = ReadScan(segment);
        } else if (kind >= marker::StartOfFrame && kind < marker::FirstRestart && kind != marker::ArithmeticCodes) {
            frameKind = kind - marker::StartOfFrame;
            isGood = ReadFrame(segment);
        }
        if (!isGood) return false;
    }
    return hasAll() && MakePixels(out);
}

class JpegDecoder : public TImageDecoder {
public:
    double Score(std::span<const std::byte> first) const override {
        if (first.empty() || first[0] != std::byte{0xFF}) return 0;
        return first.size() == 1 ? 0.8 : first[1] == std::byte{marker::Start} ? 1 : 0;
    }
    bool Decode(std::span<const std::byte> first, TFile& stream, TDib& out) const override {
        const std::vector<std::byte> file = ReadAll(first, stream);
        return Decoder(file).Run(out);
    }
};

}  // namespace

std::unique_ptr<TImageDecoder> MakeJpegDecoder() {
    return std::make_unique<JpegDecoder>();
}

}  // namespace launcher
