#pragma once

// Byte streams with helpers for lines and characters, and the one that is a file on the disk.

#include <cstddef>
#include <cstdint>
#include <string>

#include "platform/File.h"

namespace launcher {

class TFile {
public:
    enum Origin : uint8_t { Begin = 0, Current = 1, End = 2 };
    static constexpr int NoChar = -1;

    virtual ~TFile() = default;

    virtual bool IsOpen() const = 0;
    virtual bool IsSeekable() const { return true; }
    virtual bool CanRead() const { return true; }
    virtual bool CanWrite() const { return true; }
    virtual size_t Read(void* /*buffer*/, size_t /*count*/) { return 0; }
    virtual size_t Write(const void* /*buffer*/, size_t /*count*/) { return 0; }
    virtual bool AtEnd() const { return false; }
    virtual bool Flush() { return false; }
    virtual bool Close() = 0;
    virtual bool IsValid() const { return IsOpen(); }
    virtual bool Seek(int64_t offset, Origin origin) = 0;
    bool SeekTo(int64_t offset) { return Seek(offset, Begin); }
    virtual int64_t Tell() const { return -1; }
    int64_t Position() const { return Tell(); }
    virtual int64_t Size();

    // The bytes really left behind.
    size_t Skip(size_t count);
    // With its line end; null when there is nothing more.
    virtual char* ReadLine(char* buffer, size_t size);
    size_t WriteString(const char* text);
    bool WriteChar(char c) { return Write(&c, 1) == 1; }
    int ReadChar();  // 0 to 255, or NoChar
};

class TDiskFile : public TFile {
public:
    bool IsOpen() const override { return !path.empty(); }
    const std::string& Path() const { return path; }

protected:
    std::string path;
};

class TWFile : public TDiskFile {
public:
    bool Open(const std::string& newPath, platform::FileMode newMode = {});
    bool AttachHandle(platform::File handle);

    bool IsOpen() const override { return file.IsOpen(); }
    bool CanRead() const override { return true; }
    bool CanWrite() const override { return mode.access == platform::Access::ReadWrite; }
    size_t Read(void* buffer, size_t count) override;
    char* ReadLine(char* buffer, size_t size) override;
    size_t Write(const void* buffer, size_t count) override { return file.Write(buffer, count); }
    bool AtEnd() const override { return isAtEnd; }
    bool Flush() override { return file.Flush(); }
    bool Close() override;
    bool IsValid() const override { return true; }
    bool Seek(int64_t offset, Origin origin) override;
    int64_t Tell() const override { return static_cast<int64_t>(file.Position()); }
    int64_t Size() override { return static_cast<int64_t>(file.Size()); }

private:
    platform::File file;
    platform::FileMode mode;
    bool isAtEnd = false;  // a read found nothing more
};

}  // namespace launcher
