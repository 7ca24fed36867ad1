#include "launcher/winlib/TFile.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace launcher {

int64_t TFile::Size() {
    const int64_t before = Tell();
    if (!Seek(0, End)) return -1;
    const int64_t size = Tell();
    Seek(before, Begin);
    return size;
}

size_t TFile::Skip(size_t count) {
    char piece[512];
    size_t skipped = 0;
    while (skipped < count) {
        const size_t wanted = std::min(count - skipped, sizeof piece);
        const size_t got = Read(piece, wanted);
        skipped += got;
        if (got < wanted) break;
    }
    return skipped;
}

int TFile::ReadChar() {
    unsigned char c = 0;
    return Read(&c, 1) == 1 ? c : NoChar;
}

char* TFile::ReadLine(char* buffer, size_t size) {
    if (size == 0) return nullptr;
    size_t length = 0;
    for (int c = 0; length + 1 < size && c != '\n'; ++length) {
        c = ReadChar();
        if (c == NoChar) break;
        buffer[length] = static_cast<char>(c);
    }
    buffer[length] = '\0';
    return length > 0 || size == 1 ? buffer : nullptr;
}

size_t TFile::WriteString(const char* text) {
    return Write(text, std::strlen(text));
}

bool TWFile::Open(const std::string& newPath, platform::FileMode newMode) {
    Close();
    path = newPath;
    mode = newMode;
    return file.Open(path, mode);
}

bool TWFile::AttachHandle(platform::File handle) {
    file = std::move(handle);
    path.clear();
    mode = {};
    isAtEnd = false;
    return file.IsOpen();
}

size_t TWFile::Read(void* buffer, size_t count) {
    if (count == 0) return 0;
    const size_t got = file.Read(buffer, count);
    isAtEnd = got == 0;
    return got;
}

// In blocks; what lies behind the line is given back. A pipe takes nothing back and is read by single characters.
char* TWFile::ReadLine(char* buffer, size_t size) {
    constexpr size_t Block = 256;
    uint64_t position = file.Position();
    if (size == 0 || !file.Seek(position)) return TFile::ReadLine(buffer, size);
    size_t length = 0;
    for (bool isWhole = false; length + 1 < size && !isWhole;) {
        char* const block = buffer + length;
        const size_t got = Read(block, std::min(size - 1 - length, Block));
        if (got == 0) break;
        const char* const end = std::find(block, block + got, '\n');
        isWhole = end != block + got;
        const size_t taken = static_cast<size_t>(end - block) + isWhole;
        position += taken;
        length += taken;
        if (taken < got && !file.Seek(position)) return nullptr;
    }
    buffer[length] = '\0';
    return length > 0 || size == 1 ? buffer : nullptr;
}

bool TWFile::Close() {
    file.Close();
    isAtEnd = false;
    return true;
}

bool TWFile::Seek(int64_t offset, Origin origin) {
    isAtEnd = false;
    const uint64_t base = origin == Begin ? 0 : origin == Current ? file.Position() : file.Size();
    const int64_t target = static_cast<int64_t>(base) + offset;
    return target >= 0 && file.Seek(static_cast<uint64_t>(target));
}

}  // namespace launcher
