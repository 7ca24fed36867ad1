/*
 * Checks a library's stamp against the engine's glue first and then against the game's, so the
 * engine's message wins.
 */
#include "client/glue/GameGlue.h"

bool GameGlue::VersionCheck(const PString& module, const PString& stamp, PString& message) {
    if (!EngineGlue::VersionCheck(module, stamp, message)) return false;
    if (module != ModuleName || stamp == BuildStamp) return true;
    message.Format(
        "Bindforge game-specific glue version mismatch. My version is:\n\n%s\n\nBut the file's version is:\n\n%s",
        BuildStamp, stamp);
    return false;
}
