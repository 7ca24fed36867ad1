#pragma once

// The sample's scripts with classes of a test's own in them, for all games that begin while this lives. They stand in place
// of the files that are left out of the imports.
//
//     house_test(journal USES playstage scriptmaking)

#include <gmock/gmock.h>
#include <string>

#include "client/services/LaunchSettings.h"
#include "platform/File.h"
#include "platform/Format.h"
#include "platform/Process.h"
#include "tools/scriptmaker/ScriptCompiler.h"

class OwnScripts {
public:
    explicit OwnScripts(const char* text) {
        ScriptCompiler compiler;
        compiler.AddFile("sample/scripts/weenie.orn");
        compiler.AddText(text, "own");
        const auto library = compiler.Finish();
        EXPECT_TRUE(library) << compiler.Errors().front();
        if (!library) return;
        const std::vector<uint8_t> bytes = library->WriteBytestream();
        EXPECT_TRUE(platform::WriteWholeFile(path, {reinterpret_cast<const char*>(bytes.data()), bytes.size()}));
        launchSettings.diskLibraryPath = PString(path);
    }
    ~OwnScripts() {
        launchSettings.diskLibraryPath.reset();
        (void)platform::DeleteFile(path);
    }

private:
    const std::string path =
        platform::Format("%s/own-%u.wlib", platform::TemporaryFolder().c_str(), platform::CurrentProcessId());
};
