#include "tools/scriptmaker/program/TypeCheck.h"

#include <cstdio>

#include "client/glue/EngineGlue.h"
#include "tools/scriptmaker/ScriptRunner.h"

namespace {

std::vector<uint8_t> Pack(GlueModule& glue, uint32_t type, void* object, bool& isPacked) {
    PackCursor measure;
    isPacked = glue.Pack(type, object, measure);
    std::vector<uint8_t> bytes(static_cast<size_t>(measure.Position()));
    PackCursor cursor = PackCursor::ToPack(bytes);
    isPacked = isPacked && glue.Pack(type, object, cursor) && cursor.Remaining() == 0;
    return bytes;
}

bool Check(GlueModule& glue, uint32_t type, std::string& report) {
    void* const object = glue.Create(type);
    void* const copy = glue.CopyConstruct(type, object);
    report = copy ? "create, copy" : "create";
    bool isGood = object != nullptr, isPacked = false;
    const std::vector<uint8_t> bytes = Pack(glue, type, copy ? copy : object, isPacked);
    if (isPacked) {
        PackCursor cursor = PackCursor::ToUnPack(bytes);
        void* const read = glue.CreateFromBuffer(type, cursor);
        isGood = isGood && read && cursor.Remaining() == 0 && Pack(glue, type, read, isPacked) == bytes;
        report += ", pack " + std::to_string(bytes.size()) + " bytes, unpack";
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
    for (const auto& [id, name] : EngineGlue::AllTypes()) {
        if (id == 0) continue;
        std::string report = "waits for its class";
        PString known;
        if (glue.TypeName(id, known) && !Check(glue, id, report)) {
            report += ": FAILED";
            isGood = false;
        }
        std::printf("%5u %-28s %s\n", id, name, report.c_str());
    }
    return isGood;
}
