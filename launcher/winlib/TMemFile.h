#pragma once

// A stream in memory: a buffer of its own that grows, or a caller's that can only be read.

#include <span>
#include <vector>

#include "launcher/winlib/TFile.h"

namespace launcher {

class TMemFile : public TFile {
public:
    TMemFile() { bytes.reserve(512); }
    // The bytes are the caller's and outlive the stream.
    explicit TMemFile(std::span<const std::byte> given) : given(given), isReadOnly(true) {}

    std::span<const std::byte> Bytes() const { return isReadOnly ? given : std::span<const std::byte>(bytes); }

    bool IsOpen() const override { return true; }
    bool CanWrite() const override { return !isReadOnly; }
    size_t Read(void* buffer, size_t count) override;
    size_t Write(const void* buffer, size_t count) override;
    bool AtEnd() const override { return position >= Bytes().size(); }
    bool Close() override;
    // Before the start is the start. Past the end a stream that can be written grows; another stops there.
    bool Seek(int64_t offset, Origin origin) override;
    int64_t Tell() const override { return static_cast<int64_t>(position); }
    int64_t Size() override { return static_cast<int64_t>(Bytes().size()); }

private:
    std::vector<std::byte> bytes;
    std::span<const std::byte> given;
    bool isReadOnly = false;
    size_t position = 0;
};

}  // namespace launcher
