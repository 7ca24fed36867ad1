/*
 * Gives each test a temporary folder and points the environment variables for home, configuration,
 * runtime and temporary files into it. SetUp builds the folder and changes the variables through
 * SetVariable, which remembers the old values; TearDown puts those back and deletes the folder.
 * The other helpers work on paths below root, squeeze the file size limit, or run a second
 * program.
 */
#pragma once

// A fresh folder for each test, with the user's and the machine's folders in it.

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <gtest/gtest.h>
#include <map>
#include <optional>
#include <sys/resource.h>

#include "platform/File.h"
#include "platform/Process.h"

class Sandbox : public testing::Test {
protected:
    void SetUp() override {
        std::string pattern = testing::TempDir() + "platform-XXXXXX";
        // mkdtemp writes the final name into pattern's own buffer, hence data(). canonical
        // resolves links, so later comparisons of paths see one spelling.
        root = std::filesystem::canonical(mkdtemp(pattern.data()));
        for (const char* name : {"run", "tmp", "etc", "home"})
            std::filesystem::create_directory(root + "/" + name);
        SetVariable("HOME", root + "/home");
        // An empty optional becomes a null pointer in SetVariable, which is different from an
        // empty string.
        SetVariable("XDG_CONFIG_HOME", {});
        SetVariable("XDG_DOCUMENTS_DIR", {});
        SetVariable("XDG_CONFIG_DIRS", "/nowhere:" + root + "/etc");
        SetVariable("XDG_RUNTIME_DIR", root + "/run");
        SetVariable("TMPDIR", root + "/tmp");
    }

    void TearDown() override {
        for (const auto& [name, value] : oldVariables) {
            platform::WriteEnvironment(name.c_str(), value ? value->c_str() : nullptr);
        }
        std::filesystem::remove_all(root);
    }

    void SetVariable(const std::string& name, std::optional<std::string> value) {
        std::string old;
        const bool wasSet = platform::ReadEnvironment(name.c_str(), old);
        // try_emplace keeps the first entry, so a variable changed twice in one test still gets
        // back the value it had before the test.
        oldVariables.try_emplace(name, wasSet ? std::optional(old) : std::nullopt);
        platform::WriteEnvironment(name.c_str(), value ? value->c_str() : nullptr);
    }

    std::string In(const std::string& name) const { return root + "/" + name; }

    void WriteFile(const std::string& name, std::string_view contents) const {
        std::filesystem::create_directories(std::filesystem::path(In(name)).parent_path());
        ASSERT_TRUE(platform::WriteWholeFile(In(name), contents));
    }

    std::string Contents(const std::string& name) const {
        std::string contents;
        return platform::ReadWholeFile(In(name), contents) ? contents : "(unreadable)";
    }

    // What `work` answers while no file can grow past so many bytes.
    template <class Work>
    static auto OnFullDisk(rlim_t room, Work&& work) {
        rlimit limit;
        getrlimit(RLIMIT_FSIZE, &limit);
        const rlimit tight{room, limit.rlim_max};
        // By default SIGXFSZ ends the process. Ignored, it lets the write that passes the limit
        // fail with an error that `work` can handle.
        const auto oldHandler = std::signal(SIGXFSZ, SIG_IGN);
        setrlimit(RLIMIT_FSIZE, &tight);
        const auto result = work();
        // Only the soft limit was lowered, and the hard one kept, so an ordinary user may raise it
        // again here.
        setrlimit(RLIMIT_FSIZE, &limit);
        std::signal(SIGXFSZ, oldHandler);
        return result;
    }

    // Runs the second program and answers its exit code.
    static int RunPeer(const std::vector<std::string>& arguments, const std::string& folder = {}) {
        // A program that cannot be started also yields -1.
        int exitCode = -1;
        return platform::StartProgram("platform_peer", arguments, true, &exitCode, folder) ? exitCode : -1;
    }

    std::string root;

private:
    std::map<std::string, std::optional<std::string>> oldVariables;
};
