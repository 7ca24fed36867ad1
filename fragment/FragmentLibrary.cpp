// The entries by which hosts find the library's parts.

#include "fragment/LayerFragments.h"

// Made from Fragments.vsh when the library is built.
extern const uint32_t FragmentObject[];
extern const int32_t FragmentObjectBytes;

#define ENTRY extern "C" __attribute__((visibility("default")))

ENTRY const char* const* FragmentGetNames() {
#define FRAGMENT(name) "f_" #name,
    static constexpr const char* names[] = {FRAGMENTS(FRAGMENT)};
#undef FRAGMENT
    return names;
}

ENTRY uint32_t FragmentGetNum() {
    return static_cast<uint32_t>(Fragment::Count);
}

ENTRY const void* FragmentGetFragments(int32_t* size) {
    if (!size) return nullptr;
    *size = FragmentObjectBytes;
    return FragmentObject;
}

ENTRY uint32_t FragmentGetVersion() {
    return FragmentLibraryVersion;
}

ENTRY FragmentCompiler* FragmentGetCompiler() {
    static LayerFragments compiler;
    compiler.Reset();
    return &compiler;
}
