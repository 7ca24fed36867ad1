#pragma once

// Buffers for short use. Three are kept and handed out again and again; whoever asks for a fourth gets one of their
// own. For the main thread alone.

#include <cstddef>
#include <cstdint>

// `capacity` becomes the size of a kept buffer, which is larger than asked for, and stays as it is for any other.
[[nodiscard]] uint8_t* ScratchBufferAcquire(size_t size, size_t& capacity);
void ScratchBufferRelease(uint8_t* buffer);
