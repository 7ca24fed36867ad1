/*
 * Gives each test its own folder for data files and answers message boxes in the user's place.
 * Tests call Make to write a data file before a database opens it, and afterwards read in boxes
 * what was shown. PROJECT_DAT points to "dat" while the current folder is "run", so prepared files
 * lie apart from those made while running.
 */
#pragma once

// A folder in which the client finds its data files, and the boxes that it shows.

#include "client/data/file/DatFile.h"
#include "platform/win/MessageBox.h"
#include "tests/platform/Sandbox.h"

class DataFolder : public Sandbox {
protected:
    void SetUp() override {
        Sandbox::SetUp();
        SetVariable("PROJECT_DAT", In("dat"));
        ASSERT_TRUE(platform::CreateFolder(In("dat")));
        ASSERT_TRUE(platform::SetCurrentFolder(In("run")));
        platform::SetBoxAnswerer([this](std::u16string_view text, std::u16string_view, uint32_t) {
            boxes.emplace_back(text);
            return platform::BoxAnswer::Ok;
        });
    }
    void TearDown() override {
        platform::SetBoxAnswerer({});
        // The current folder is left before Sandbox does its own cleaning up.
        ASSERT_TRUE(platform::SetCurrentFolder("/"));
        Sandbox::TearDown();
    }

    template <class Fill>
    void Make(const char* name, uint32_t type, uint32_t id, Fill fill, int32_t version = 3) {
        DatFile file;
        DatFileOpenDesc desc;
        desc.name = name;
        desc.directory = In("dat/").c_str();
        desc.dataSetType = type;
        desc.dataSetId = id;
        desc.flags = DatMayGrow | DatCreate;
        // Small blocks and a small first size keep the files short; DatMayGrow lets them exceed
        // it.
        desc.blockSize = 256;
        desc.fileSize = 64 * 1024;
        desc.dataVersion = version;
        ASSERT_TRUE(file.Open(desc));
        fill(file);
        ASSERT_TRUE(file.Close());
    }

    std::vector<std::u16string> boxes;
};
