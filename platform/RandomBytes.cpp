#include "platform/RandomBytes.h"

#include <sys/random.h>

#include "platform/Descriptor.h"
#include "platform/Error.h"

namespace platform {

bool RandomBytes(std::span<std::byte> out) {
    while (!out.empty()) {
        const ssize_t got = Uninterrupted([&] { return getrandom(out.data(), out.size(), 0); });
        if (got <= 0) return FailWithErrno();
        out = out.subspan(static_cast<size_t>(got));
    }
    return true;
}

}  // namespace platform
