#include "platform/Process.h"

#include <algorithm>
#include <climits>
#include <csignal>
#include <cstring>
#include <dlfcn.h>
#include <elf.h>
#include <fcntl.h>
#include <fstream>
#include <link.h>
#include <pwd.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/Descriptor.h"
#include "platform/Error.h"
#include "platform/File.h"
#include "platform/FileUpdate.h"
#include "platform/Text.h"
#include "platform/Thread.h"

namespace platform {

namespace {

// A bare name is looked for in the folder where the program shall run and beside this one; else the system searches.
std::string FindProgram(const std::string& path, const std::string& folder) {
    if (!FolderPart(path).empty()) return FullPath(ResolvePath(path));
    for (const std::string& place : {folder + "/", FolderPart(ProgramPath())}) {
        if (place != "/" && FileExists(place + path)) return FullPath(ResolvePath(place + path));
    }
    return path;
}

int WaitForEnd(pid_t process) {
    int status = 0;
    if (Uninterrupted([&] { return waitpid(process, &status, 0); }) < 0) return -1;
    constexpr int Killed = 128;  // as shells tell a signal
    return WIFEXITED(status) ? WEXITSTATUS(status) : Killed + WTERMSIG(status);
}

// What the new program inherits: this one's environment and its three standard streams, and nothing else.
class SpawnSettings {
public:
    SpawnSettings(const std::string& folder, int input) {
        constexpr int FirstOwnDescriptor = 3;
        posix_spawn_file_actions_init(&actions);
        if (input >= 0) posix_spawn_file_actions_adddup2(&actions, input, STDIN_FILENO);
        posix_spawn_file_actions_addclosefrom_np(&actions, FirstOwnDescriptor);
        if (!folder.empty()) posix_spawn_file_actions_addchdir_np(&actions, ResolvePath(folder).c_str());
        sigset_t none, pipe;
        sigemptyset(&none);
        sigemptyset(&pipe);
        sigaddset(&pipe, SIGPIPE);
        posix_spawnattr_init(&attributes);
        posix_spawnattr_setsigmask(&attributes, &none);
        posix_spawnattr_setsigdefault(&attributes, &pipe);
        posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);
    }
    SpawnSettings(const SpawnSettings&) = delete;
    SpawnSettings& operator=(const SpawnSettings&) = delete;
    ~SpawnSettings() {
        posix_spawn_file_actions_destroy(&actions);
        posix_spawnattr_destroy(&attributes);
    }

    posix_spawn_file_actions_t actions;
    posix_spawnattr_t attributes;
};

// Reads a section of a 64-bit ELF file. The file may say anything, so each number is held against the file before use.
class ElfReader {
public:
    bool Open(const std::string& path) {
        if (!file.Open(path, {.sharing = Sharing::All}) || !Read(0, header)) return false;
        return std::memcmp(header.e_ident, ELFMAG, SELFMAG) == 0 && header.e_ident[EI_CLASS] == ELFCLASS64 &&
               header.e_ident[EI_DATA] == ELFDATA2LSB && header.e_shentsize == sizeof(Elf64_Shdr);
    }

    bool ReadSection(std::string_view name, size_t largest, std::string& out) const {
        Elf64_Shdr names, section;
        if (!ReadHeader(header.e_shstrndx, names)) return false;
        for (unsigned index = 0; index < header.e_shnum; index++) {
            if (!ReadHeader(index, section)) return false;
            if (!IsNamed(names.sh_offset + section.sh_name, name)) continue;
            if (section.sh_size > largest || section.sh_type == SHT_NOBITS) return false;
            out.resize(section.sh_size);
            return file.ReadAt(section.sh_offset, out.data(), out.size()) == out.size();
        }
        return false;
    }

private:
    template <class Record>
    bool Read(uint64_t offset, Record& out) const {
        return file.ReadAt(offset, &out, sizeof(out)) == sizeof(out);
    }
    bool ReadHeader(unsigned index, Elf64_Shdr& out) const {
        return Read(header.e_shoff + index * sizeof(Elf64_Shdr), out);
    }
    bool IsNamed(uint64_t offset, std::string_view name) const {
        std::string found(name.size() + 1, '\1');
        return file.ReadAt(offset, found.data(), found.size()) == found.size() && found.back() == '\0' &&
               found.starts_with(name);
    }

    File file;
    Elf64_Ehdr header;
};

}  // namespace

bool StartProgram(const std::string& path, const std::vector<std::string>& arguments, bool wait, int* exitCode,
                  const std::string& folder, std::string_view input) {
    const std::string program = FindProgram(path, folder);
    std::vector<char*> texts{const_cast<char*>(program.c_str())};
    for (const std::string& argument : arguments)
        texts.push_back(const_cast<char*>(argument.c_str()));
    texts.push_back(nullptr);
    const Descriptor inputFile(input.empty() ? -1 : memfd_create("input", MFD_CLOEXEC));
    if (!input.empty() && pwrite(inputFile, input.data(), input.size(), 0) < 0) return FailWithErrno();
    const SpawnSettings settings(folder, inputFile);
    pid_t process = 0;
    errno = posix_spawnp(&process, program.c_str(), &settings.actions, &settings.attributes, texts.data(), environ);
    if (errno != 0) return FailWithErrno();
    if (wait) {
        const int code = WaitForEnd(process);
        if (exitCode) *exitCode = code;
        return true;
    }
    // Unless somebody takes note of its end, the system keeps it as a zombie.
    WorkerThread watcher;
    const auto watch = [process] { return static_cast<uint32_t>(WaitForEnd(process)); };
    if (watcher.Create(watch)) static_cast<void>(watcher.Resume());
    return true;
}

std::vector<std::string> ProgramArguments() {
    std::ifstream file("/proc/self/cmdline");
    std::vector<std::string> arguments;
    for (std::string argument; std::getline(file, argument, '\0');)
        arguments.push_back(argument);
    return arguments;
}

std::string ShownCommandLine(std::initializer_list<const char*> secretOptions) {
    std::string text;
    bool isSecret = false;
    for (const std::string& argument : ProgramArguments()) {
        text += (text.empty() ? "" : " ") + (isSecret ? "*****" : argument);
        const size_t dashes = std::min(argument.find_first_not_of("-/"), argument.size());
        const auto names = [&](const char* option) { return CompareNoCase(argument.c_str() + dashes, option) == 0; };
        isSecret = dashes > 0 && std::any_of(secretOptions.begin(), secretOptions.end(), names);
    }
    return text;
}

std::string CommandLineText(int count, const char* const* arguments) {
    std::string text;
    for (int i = 0; i < count; i++) {
        const std::string argument = arguments[i];
        if (i > 0) text += ' ';
        const bool isQuoted = argument.empty() || argument.find(' ') != argument.npos;
        text += isQuoted ? '"' + argument + '"' : argument;
    }
    return text;
}

uint32_t CurrentProcessId() {
    return static_cast<uint32_t>(getpid());
}

std::string UserName() {
    char room[4096];
    passwd entry, *found = nullptr;
    const bool isKnown = getpwuid_r(geteuid(), &entry, room, sizeof(room), &found) == 0 && found;
    return isKnown ? entry.pw_name : "unknown";
}

std::string ComputerName() {
    char name[HOST_NAME_MAX + 1] = {};
    return gethostname(name, sizeof(name) - 1) == 0 ? name : "unknown";
}

std::string LibraryFileName(const std::string& name) {
    if (name.ends_with(".so") || name.find(".so.") != name.npos) return name;
    const std::string folder = FolderPart(name);
    std::string file = name.substr(folder.size());
    std::transform(file.begin(), file.end(), file.begin(), [](char c) { return ToLower(c); });
    constexpr std::string_view Ending = ".dll";
    if (file.ends_with(Ending)) file.resize(file.size() - Ending.size());
    return folder + "lib" + file + ".so";
}

bool Library::Load(const std::string& name) {
    Free();
    const std::string file = LibraryFileName(name);
    const bool isAnywhere = FolderPart(name).empty();
    const std::string path = ResolvePath(isAnywhere ? FolderPart(ProgramPath()) + file : file);
    handle = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!handle && isAnywhere) handle = dlopen(file.c_str(), RTLD_NOW | RTLD_LOCAL);
    return handle || Fail(Error::FileNotFound);
}

void Library::Free() {
    if (handle) dlclose(handle);
    handle = nullptr;
}

void* Library::Find(const char* name) const {
    return handle ? dlsym(handle, name) : nullptr;
}

std::string Library::Path() const {
    link_map* map = nullptr;
    return handle && dlinfo(handle, RTLD_DI_LINKMAP, &map) == 0 ? map->l_name : std::string();
}

bool InstanceMark::Take(const std::string& name) {
    Release();
    std::string folder, file = "brasken-" + std::to_string(getuid()) + "-" + name;
    // Whoever became another user still has the first one's folder there.
    if (!ReadEnvironment("XDG_RUNTIME_DIR", folder) || !IsFolder(folder) || access(folder.c_str(), W_OK) != 0)
        folder = TemporaryFolder();
    std::replace(file.begin(), file.end(), '/', '_');
    // The sticky bit keeps the file from those who tidy up such folders.
    constexpr int OpenFlags = O_CREAT | O_RDWR | O_NOFOLLOW | O_CLOEXEC;
    descriptor = open((folder + "/" + file).c_str(), OpenFlags, S_ISVTX | S_IRUSR | S_IWUSR);
    if (descriptor < 0) return FailWithErrno();
    if (Uninterrupted([&] { return flock(descriptor, LOCK_EX | LOCK_NB); }) == 0) return true;
    FailWithErrno();
    Release();
    return false;
}

void InstanceMark::Release() {
    CloseLocked(std::exchange(descriptor, -1));
}

bool ReadVersionText(const std::string& path, std::string_view name, std::string& out) {
    constexpr size_t Largest = 64 * 1024;
    ElfReader elf;
    std::string texts;
    if (!elf.Open(path) || !elf.ReadSection("version_texts", Largest, texts)) return false;
    for (size_t start = 0; start < texts.size();) {
        const std::string_view text = texts.c_str() + start;
        const size_t equals = text.find('=');
        if (text.substr(0, equals) == name && equals != text.npos) {
            out = text.substr(equals + 1);
            return true;
        }
        start += text.size() + 1;
    }
    return false;
}

}  // namespace platform
