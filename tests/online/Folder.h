/*
 * Gives tests a temporary directory as the process's current one and removes it afterwards.
 * Fixtures that override SetUp or TearDown must call these versions, first when setting up and
 * last when tearing down.
 */
#pragma once

// A fresh folder for each test, in which the test runs.

#include <cstdlib>
#include <filesystem>
#include <gtest/gtest.h>
#include <string>

#include "platform/File.h"

class Folder : public testing::Test {
protected:
    void SetUp() override {
        std::string pattern = testing::TempDir() + "online-XXXXXX";
        // mkdtemp fills in the X's in place, so it needs a writable string.
        root = std::filesystem::canonical(mkdtemp(pattern.data()));
        before = platform::CurrentFolder();
        ASSERT_TRUE(platform::SetCurrentFolder(root));
    }
    void TearDown() override {
        // Leaves the folder before deleting it, so the process never stands in a removed
        // directory.
        EXPECT_TRUE(platform::SetCurrentFolder(before));
        std::filesystem::remove_all(root);
    }

    static void WriteFile(const std::string& name, std::string_view contents) {
        ASSERT_TRUE(platform::WriteWholeFile(name, contents));
    }
    static std::string Contents(const std::string& name) {
        std::string contents;
        return platform::ReadWholeFile(name, contents) ? contents : "(unreadable)";
    }

    std::string root;

private:
    std::string before;
};
