#pragma once

// Small programs in the script language, compiled and run where they stand.

#include <gtest/gtest.h>
#include <string>

#include "tools/scriptmaker/ScriptCompiler.h"
#include "tools/scriptmaker/ScriptRunner.h"

inline std::shared_ptr<OrnLibraryLoader> CompileScript(const std::string& text) {
    ScriptCompiler compiler;
    compiler.AddText(text, "test");
    auto library = compiler.Finish();
    for (const std::string& error : compiler.Errors())
        ADD_FAILURE() << error;
    return library;
}

// The functions of one class, each known by its number.
class ScriptCases {
public:
    // Its body, and what it answers.
    void Add(const std::string& type, const std::string& body) {
        text += type + " Case" + std::to_string(count++) + "() { " + body + " }\n";
    }
    void Load() {
        const auto library = CompileScript("class Cases {\n" + text + "}\n");
        ASSERT_TRUE(library && runner.Load(library));
    }
    OrnResult Run(size_t number) { return runner.Call("Cases.Case" + std::to_string(number)); }

    ScriptRunner runner;

private:
    std::string text;
    size_t count = 0;
};

// What each of these bodies answers, run one after the other.
inline void ExpectAnswers(const std::vector<std::pair<std::string, int32_t>>& cases) {
    ScriptCases scripts;
    for (const auto& [body, answer] : cases)
        scripts.Add("int", body);
    ASSERT_NO_FATAL_FAILURE(scripts.Load());
    for (size_t i = 0; i < cases.size(); i++) {
        EXPECT_EQ(scripts.Run(i), OrnResult::Finished) << cases[i].first;
        EXPECT_EQ(scripts.runner.result.Handle(), cases[i].second) << cases[i].first;
    }
    for (const std::string& line : scripts.runner.log)
        ADD_FAILURE() << line;
}
