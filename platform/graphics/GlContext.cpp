#include "platform/graphics/GlContext.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <SDL.h>
#include <climits>
#include <cstdint>
#include <cstdlib>
#include <initializer_list>
#include <malloc.h>
#include <string_view>
#include <sys/mman.h>
#include <unistd.h>
#include <utility>

#include "platform/graphics/Gl.h"
#include "platform/win/X11.h"

namespace platform {

GlCalls gl;

bool GlCalls::Find(void* (*find)(const char*)) {
    bool hasAll = true;
#define GL_FIND(name, type) hasAll &= (name = reinterpret_cast<PFNGL##type##PROC>(find("gl" #name))) != nullptr;
    GL_CALLS(GL_FIND)
#undef GL_FIND
    return hasAll;
}

namespace {

bool keepsLargeBlocks = false;

// Where there is no graphics card the driver draws in memory of some megabytes that it takes and gives back in every
// frame, and land comes and goes. The C library would ask the system for it each time, and a page that is touched for
// the first time costs more than what is drawn in it, most of all on virtual machines. So the heap keeps what it has,
// and grows by large pages.
void KeepLargeBlocks() {
    constexpr int MostFromHeap = 32 << 20, Step = 64 << 20, Room = 1 << 30;
    constexpr uintptr_t LargePage = 2 << 20;
    if (std::exchange(keepsLargeBlocks, true)) return;
    mallopt(M_MMAP_THRESHOLD, MostFromHeap);
    mallopt(M_TRIM_THRESHOLD, INT_MAX);
    mallopt(M_TOP_PAD, Room);
    const uintptr_t begin = (reinterpret_cast<uintptr_t>(sbrk(0)) + LargePage - 1) & ~(LargePage - 1);
    void* volatile first = std::malloc(MostFromHeap / 2);  // for which the heap has to grow
    std::free(first);
    mallopt(M_TOP_PAD, Step);
    const uintptr_t end = reinterpret_cast<uintptr_t>(sbrk(0)) & ~(LargePage - 1);
    if (begin < end) madvise(reinterpret_cast<void*>(begin), end - begin, MADV_HUGEPAGE);
}

}  // namespace

bool GlContext::Create(SDL_Window* shownIn) {
    KeepLargeBlocks();
    window = shownIn;
    if (!window) return CreateHidden();
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 4);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 5);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
    context = SDL_GL_CreateContext(window);
    return context && gl.Find(SDL_GL_GetProcAddress);
}

bool GlContext::CreateHidden() {
    // Without a display server first; the driver's own choice serves where that road is unknown.
    for (const EGLenum kind : {EGL_PLATFORM_SURFACELESS_MESA, 0}) {
        display = kind ? eglGetPlatformDisplay(kind, EGL_DEFAULT_DISPLAY, nullptr) : eglGetDisplay(EGL_DEFAULT_DISPLAY);
        if (!display || !eglInitialize(display, nullptr, nullptr) || !eglBindAPI(EGL_OPENGL_API)) continue;
        constexpr EGLint wanted[] = {
            EGL_CONTEXT_MAJOR_VERSION,           4,       EGL_CONTEXT_MINOR_VERSION, 5, EGL_CONTEXT_OPENGL_PROFILE_MASK,
            EGL_CONTEXT_OPENGL_CORE_PROFILE_BIT, EGL_NONE};
        context = eglCreateContext(display, EGL_NO_CONFIG_KHR, EGL_NO_CONTEXT, wanted);
        if (context && eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, context)) {
            return gl.Find([](const char* name) { return reinterpret_cast<void*>(eglGetProcAddress(name)); });
        }
    }
    return false;
}

GlContext::~GlContext() {
    if (!context) return;
    if (window) {
        SDL_GL_DeleteContext(context);
    } else {
        eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
        eglDestroyContext(display, context);
    }
}

// From a display that has gone the driver learns no window's size, and would draw outside of its memory.
bool GlContext::IsShown() const {
    return window && !X11::IsGone();
}

void GlContext::SetInterval(uint32_t frames) {
    if (window) SDL_GL_SetSwapInterval(static_cast<int>(frames));
}

void GlContext::Size(int& width, int& height) const {
    SDL_GL_GetDrawableSize(window, &width, &height);
}

void GlContext::Swap() {
    SDL_GL_SwapWindow(window);
}

bool DrawsOnProcessor() {
    const GLubyte* const text = gl.GetString(GL_RENDERER);
    const std::string_view renderer = text ? reinterpret_cast<const char*>(text) : "";
    return renderer.starts_with("llvmpipe") || renderer.starts_with("softpipe");
}

}  // namespace platform
