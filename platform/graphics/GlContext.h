#pragma once

// An OpenGL context: in a window, or, where there is none to show pictures in, without any.
//
// Windows belong to a thread of their own, so nothing here asks for more of one than to carry the context.

#include <cstdint>

struct SDL_Window;

namespace platform {

class GlContext {
public:
    GlContext() = default;
    GlContext(const GlContext&) = delete;
    GlContext& operator=(const GlContext&) = delete;
    ~GlContext();

    // Of version 4.5, current afterwards. False where there is none.
    [[nodiscard]] bool Create(SDL_Window* shownIn);
    bool IsShown() const;
    // The number of the display's frames that a picture lasts at least.
    void SetInterval(uint32_t frames);
    void Size(int& width, int& height) const;
    void Swap();

private:
    bool CreateHidden();

    SDL_Window* window = nullptr;
    void* display = nullptr;  // of a context without a window
    void* context = nullptr;
};

// Without a graphics card the driver does. With a context current.
bool DrawsOnProcessor();

}  // namespace platform
