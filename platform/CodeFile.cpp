#include "platform/CodeFile.h"

#include <dlfcn.h>
#include <link.h>

#include "platform/File.h"

namespace platform {

std::string FileOfCode(const void* code) {
    Dl_info info;
    link_map* module = nullptr;
    const bool isFound = dladdr1(code, &info, reinterpret_cast<void**>(&module), RTLD_DL_LINKMAP) != 0;
    // The program itself has no name there.
    return isFound && module->l_name[0] ? FullPath(module->l_name) : ProgramPath();
}

}  // namespace platform
