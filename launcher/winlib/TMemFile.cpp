#include "launcher/winlib/TMemFile.h"

#include <algorithm>

namespace launcher {

namespace {

constexpr int64_t LargestStream = int64_t{1} << 30;

}  // namespace

size_t TMemFile::Read(void* buffer, size_t count) {
    const std::span<const std::byte> rest = Bytes().subspan(std::min(position, Bytes().size()));
    count = std::min(count, rest.size());
    std::copy_n(rest.data(), count, static_cast<std::byte*>(buffer));
    position += count;
    return count;
}

size_t TMemFile::Write(const void* buffer, size_t count) {
    if (isReadOnly || count > static_cast<size_t>(LargestStream) - position) return 0;
    if (bytes.size() < position + count) bytes.resize(position + count);
    std::copy_n(static_cast<const std::byte*>(buffer), count, bytes.begin() + static_cast<ptrdiff_t>(position));
    position += count;
    return count;
}

bool TMemFile::Close() {
    bytes.clear();
    given = {};
    position = 0;
    return true;
}

bool TMemFile::Seek(int64_t offset, Origin origin) {
    const int64_t base = origin == Begin ? 0 : origin == Current ? Tell() : Size();
    const int64_t target = std::max<int64_t>(0, base + offset);
    if (target > LargestStream) return false;
    if (target > Size()) {
        if (isReadOnly) {
            position = Bytes().size();
            return true;
        }
        bytes.resize(static_cast<size_t>(target));
    }
    position = static_cast<size_t>(target);
    return true;
}

}  // namespace launcher
