// Objects of scripts, as `scriptmaker keep` writes them. An object that the one of its class shall be like has the id
// 0x70000000 and the class's number.

#include "client/glue/library/ScriptClassData.h"
#include "platform/File.h"
#include "tools/datamaker/DataMaker.h"

static const SourceKind classData({".wc"}, [](DataMaker& maker, const Source& source) {
    std::string bytes;
    ScriptClassData record;
    if (platform::ReadWholeFile(source.path, bytes) && record.graph.Append(bytes.data(), bytes.size()))
        return maker.Store(record);
    return maker.Fail("cannot be read");
});
