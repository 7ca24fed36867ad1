#pragma once

// The rules of the world: scripts, which are compiled when the server starts, and the machine that runs them. What they
// can do there stands in RealmNatives.cpp.

#include "client/script/GlueTypes.h"
#include "client/script/NativeTable.h"
#include "client/script/OrnInterpreter.h"

namespace standin {

class Realm;

class RealmScripts final : public ScriptServices {
public:
    explicit RealmScripts(Realm& ownRealm);

    // A program, and all texts in the folder that bears its name. False, having said why, for what makes no sense.
    bool Load(const std::string& program);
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
