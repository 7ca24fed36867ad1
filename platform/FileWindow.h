#pragma once

// A file's contents in memory, for reading without a call into the system.
//
// Addresses are set aside for what the file may yet gain, so the window need not move when the file grows: new bytes
// are there as soon as they are written. Bytes that the disk cannot give, or that another program has cut off, end a
// read and not the program.

#include <cstddef>
#include <cstdint>
#include <span>
#include <type_traits>
#include <utility>

#include "platform/File.h"

namespace platform {

class FileWindow {
public:
    // What is written into the window's memory: nothing may be, or it stays in this window and never reaches the file.
    enum class Writing : uint8_t { None, Private };

    FileWindow() = default;
    FileWindow(FileWindow&& other) noexcept { *this = std::move(other); }
    FileWindow& operator=(FileWindow&& other) noexcept;
    ~FileWindow() { Close(); }

    // `size` may exceed the file's. Whoever reads behind the end of the file must do so in Guard.
    [[nodiscard]] bool Map(const File& file, size_t size, Writing writing = Writing::None);
    void Close();
    std::span<std::byte> View() const { return view; }

    // Runs `work`, which reads windows. False when a byte could not be had: `work` was then left where it stood,
    // without unwinding, so it must own nothing.
    template <class Work>
    [[nodiscard]] static bool Guard(Work&& work) {
        return RunGuarded([](void* context) { (*static_cast<std::remove_reference_t<Work>*>(context))(); }, &work);
    }

private:
    static bool RunGuarded(void (*work)(void*), void* context);

    std::span<std::byte> view;
};

}  // namespace platform
