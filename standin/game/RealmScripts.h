#pragma once

// The rules of the world: scripts, which are compiled when the server starts, and the machine that runs them. What they
// can do there stands in RealmNatives.cpp.

#include <memory>
#include <string>

#include "client/script/GlueTypes.h"
#include "client/script/NativeTable.h"
#include "client/script/OrnInterpreter.h"

namespace standin {

class Realm;
using RealmRules = std::shared_ptr<const OrnLibraryLoader>;

// A program, and all texts in the folder that bears its name. Null, having said why, for what makes no sense.
RealmRules ReadRules(const std::string& program);

class RealmScripts final : public ScriptServices {
public:
    explicit RealmScripts(Realm& ownRealm);

    [[nodiscard]] bool Load(const RealmRules& rules) { return program.Adopt(machine, rules); }
    // Of the classes that derive from this one, those that no other derives from.
    std::vector<int32_t> LeavesOf(int32_t classIndex) const;

    OrnInterpreter& Machine() { return machine; }
    void Log(const PString& line) override;
    void Print(const PString& text) override;

    Realm& realm;

private:
    OrnProgram program;
    const std::unique_ptr<NativeResolver> natives;
    GlueTable glue;
    OrnInterpreter machine{program, *natives, glue, *this};
};

// With those of the server. They join when somebody asks.
std::unique_ptr<NativeResolver> MakeRealmNatives();

}  // namespace standin
