#pragma once

// Programs, libraries by name, and what a program file says of itself.

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

// Starts a program without a shell, in `folder` or else in the current one. A bare name is looked for in `folder`,
// beside this program and then where the system looks. `wait` answers only after the program has ended, its exit code
// in `exitCode` where given: 128 and the signal's number when one ended it. `input`, when there is any, is what it
// reads on its standard input.
[[nodiscard]] bool StartProgram(const std::string& path, const std::vector<std::string>& arguments, bool wait,
                                int* exitCode = nullptr, const std::string& folder = {}, std::string_view input = {});

// What this program was started with, from its own name on.
std::vector<std::string> ProgramArguments();

// The same as one text for reports, without the values of options that name secrets: "-ticket *****".
std::string ShownCommandLine(std::initializer_list<const char*> secretOptions);

// The program's arguments as one command line: an argument that holds a blank, or nothing, stands in double quotes.
std::string CommandLineText(int count, const char* const* arguments);

uint32_t CurrentProcessId();
std::string UserName();  // "unknown" when it cannot be told
std::string ComputerName();

// The file of a library that callers know as "X.dll", or as "X": libx.so. The names of the system's own libraries stay.
std::string LibraryFileName(const std::string& name);

// A library loaded by the name that callers know it by. Its file is looked for beside the program and then where the
// system looks. An absent library is normal; everything then answers null.
class Library {
public:
    Library() = default;
    explicit Library(const std::string& name) { Load(name); }
    Library(const Library&) = delete;
    Library& operator=(const Library&) = delete;
    ~Library() { Free(); }

    bool Load(const std::string& name);
    void Free();
    bool IsLoaded() const { return handle != nullptr; }
    std::string Path() const;  // the file that was loaded; empty when none is
    void* Find(const char* name) const;
    template <class Function>
    Function* Find(const char* name) const {
        return reinterpret_cast<Function*>(Find(name));
    }

private:
    void* handle = nullptr;
};

// A named mark that one program holds at a time and that vanishes with its holder, however that ends.
class InstanceMark {
public:
    InstanceMark() = default;
    InstanceMark(const InstanceMark&) = delete;
    InstanceMark& operator=(const InstanceMark&) = delete;
    ~InstanceMark() { Release(); }

    // False when another holder has it, which LastError tells as SharingViolation.
    [[nodiscard]] bool Take(const std::string& name);
    void Release();

private:
    int descriptor = -1;
};

// The version texts of a program or library file ("FileVersion", "BraskenBuildVersion", ...), read without running it.
// They are written into it at build time by house_version of the build files. False when the file has none of that
// name.
[[nodiscard]] bool ReadVersionText(const std::string& path, std::string_view name, std::string& out);

}  // namespace platform
