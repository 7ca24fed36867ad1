#pragma once

// A file descriptor that is closed with its owner, for the sources of this folder.

#include <cerrno>
#include <sys/file.h>
#include <unistd.h>
#include <utility>

namespace platform {

// Repeats a system call as long as signals interrupt it.
template <class Call>
auto Uninterrupted(Call call) {
    for (;;) {
        const auto result = call();
        if (result != -1 || errno != EINTR) return result;
    }
}

// Gives up a lock before closing. A program that is just being started holds a copy of every descriptor for a moment,
// and the lock would last as long as the copy.
inline void CloseLocked(int descriptor) {
    if (descriptor < 0) return;
    flock(descriptor, LOCK_UN);
    close(descriptor);
}

class Descriptor {
public:
    explicit Descriptor(int value) : value(value) {}
    Descriptor(Descriptor&& other) noexcept : value(std::exchange(other.value, -1)) {}
    Descriptor& operator=(Descriptor&&) = delete;
    ~Descriptor() { CloseLocked(value); }

    bool IsOpen() const { return value >= 0; }
    operator int() const { return value; }

private:
    int value;
};

}  // namespace platform
