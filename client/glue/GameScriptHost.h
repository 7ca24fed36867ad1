#pragma once

// The game's script host. Its library is the one of the data files, or whichever the command line names.
//
// For whoever writes native functions: started with SCRIPT_CLASS=Lanthorp in its environment, the client makes an
// object of that class, whose "new" runs and can call them. What scripts print stands in the log. With SCRIPT_CALLS=1
// so does every call of the game into its scripts: arguments from the last to the first, each behind its tag, and what
// came back.

#include "client/glue/game/GameServices.h"
#include "client/script/ScriptHost.h"

class GameScriptHost final : public ScriptHost {
public:
    // Becomes the program's host, in place of an earlier one, and loads the library. False without one.
    static bool Restart();
    // What scripts can ask for, whatever becomes of the host. Whoever hands something in takes it back before it goes.
    static GameServices& Services();
    // Whether objects of the game have scripts now. They would not outlive a new start.
    static bool HasObjects();

    // A WeenieObject. Null for what is described by neither a class nor an entity.
    std::unique_ptr<ScriptedGameObject> CreateScriptObject(const GameObjectDescription& description) override;
    // Descriptions of game objects.
    std::unique_ptr<PackObj> CreateRecordFrom(const PackObj& source) override;
    std::unique_ptr<PackObj> CreateRecord() override;

    std::unique_ptr<NativeResolver> CreateNativeResolver() override;
    std::unique_ptr<GlueModule> CreateGlueModule() override;

private:
    GameScriptHost();
    void MakeWantedObject();

    std::unique_ptr<OrnProcess> wanted;
};
