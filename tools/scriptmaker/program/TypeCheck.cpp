/*
 * Tries the native types one after another and prints a line for each, with the steps that it went
 * through. CheckTypes gathers the types by id and Check takes one through its life: made, copied,
 * packed, read back and destroyed. A failure is noted and the next type follows, so one run shows
 * them all.
 */
#include "tools/scriptmaker/program/TypeCheck.h"

#include <cstdio>
#include <map>

#include "client/glue/EngineGlue.h"
#include "tools/scriptmaker/ScriptRunner.h"
#include "tools/scriptmaker/program/PackedFields.h"

namespace {

bool Check(GlueModule& glue, uint32_t type, std::string& report) {
    void* const object = glue.Create(type);
    void* const copy = glue.CopyConstruct(type, object);
    report = copy ? "create, copy" : "create";
    bool isGood = object != nullptr, isPacked = false;
    // Packs the copy where there is one, so that a bad copy can show. A type that cannot be packed
    // skips the next part and does not fail for it.
    const std::vector<uint8_t> bytes = PackObject(glue, type, copy ? copy : object, isPacked);
    if (isPacked) {
        PackCursor cursor = PackCursor::ToUnPack(bytes);
        void* const read = glue.CreateFromBuffer(type, cursor);
        // What was read must use up all bytes and give the same ones when it is packed again.
        isGood = isGood && read && cursor.Remaining() == 0 && PackObject(glue, type, read, isPacked) == bytes;
        report += ", pack " + std::to_string(bytes.size()) + " bytes, unpack";
        // Destroy stands first, so that it runs even when something has already failed.
        isGood = glue.Destroy(type, read) && isGood;
    }
    report += ", destroy";
    isGood = glue.Destroy(type, copy) && isGood;
    return glue.Destroy(type, object) && isGood;
}

}  // namespace

bool CheckTypes() {
    EngineGlue();  // finds what is told twice
    ScriptRunner runner;
    GlueModule& glue = runner.Machine().Glue();
    bool isGood = true;
    std::map<uint32_t, const char*> types;  // the engine's, and whatever else has joined
    // The map sorts by id and keeps one name for each; a row that joined later replaces the
    // engine's name.
    for (const auto& [id, name] : EngineGlue::AllTypes())
        types[id] = name;
    for (const GlueTypeRow* type = GlueTypeRow::Newest(); type; type = type->next)
        types[type->id] = type->name;
    for (const auto& [id, name] : types) {
        if (id == 0) continue;
        std::string report = "lacks its class";
        PString known;
        // When the name is not known, Check does not run, and the report stays "lacks its class"
        // and counts as a failure.
        if (!glue.TypeName(id, known) || !Check(glue, id, report)) {
            report += ": FAILED";
            isGood = false;
        }
        std::printf("%5u %-28s %s\n", id, name, report.c_str());
    }
    return isGood;
}
