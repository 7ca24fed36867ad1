/*
 * Compiles the rules of the world and serves the machine that runs them. ReadRules turns a program
 * and its folder into shared rules, which a RealmScripts takes over through Load. LeavesOf works
 * on the library of that program, so it belongs after Load. What scripts log or print goes to
 * stdout, compile errors to stderr.
 */
#include "standin/game/RealmScripts.h"

#include <algorithm>
#include <cstdio>
#include <functional>

#include "platform/File.h"
#include "tools/scriptmaker/ScriptCompiler.h"

namespace standin {

RealmRules ReadRules(const std::string& path) {
    (void)MakeRealmNatives();  // or the compiler would not know them
    ScriptCompiler compiler;
    compiler.AddFile(path);
    // The path without its ending: "rules/world.orn" gives "rules/world".
    const std::string folder = path.substr(0, path.rfind('.'));
    std::vector<platform::FolderEntry> files;
    (void)platform::ListFolder(folder, files);
    // Sorted by name, so that the order of compiling does not hang on how the system lists a
    // folder.
    std::ranges::sort(files, {}, &platform::FolderEntry::name);
    for (const platform::FolderEntry& file : files) {
        if (file.name.ends_with(".orn")) compiler.AddFile(folder + "/" + file.name);
    }
    RealmRules rules = compiler.Finish();
    for (const std::string& error : compiler.Errors())
        std::fprintf(stderr, "%s\n", error.c_str());
    return rules;
}

RealmScripts::RealmScripts(Realm& ownRealm) : realm(ownRealm), natives(MakeRealmNatives()) {
    machine.Objects().SetLoadsRecordsOnly(true);  // clients send objects, too
}

// First gathers all that derive from the class, then drops those from which another of them
// derives. If B and D derive from A, and C from B, then A yields C and D. A class without heirs
// yields nothing, not itself.
std::vector<int32_t> RealmScripts::LeavesOf(int32_t classIndex) const {
    std::vector<int32_t> kin;
    for (const ClassDescription& each : program.Library()->classDescriptions) {
        if (each.classIndex != classIndex && program.IsA(each.classIndex, classIndex)) kin.push_back(each.classIndex);
    }
    const auto isParent = [&](int32_t parent) {
        return std::ranges::any_of(kin, [&](int32_t each) { return each != parent && program.IsA(each, parent); });
    };
    std::vector<int32_t> leaves;
    std::ranges::copy_if(kin, std::back_inserter(leaves), std::not_fn(isParent));
    return leaves;
}

void RealmScripts::Log(const PString& line) {
    std::printf("realm: %s\n", line.Text());
}

void RealmScripts::Print(const PString& text) {
    std::printf("realm: %s%s", text.Text(), text.AsView().ends_with('\n') ? "" : "\n");
}

}  // namespace standin
