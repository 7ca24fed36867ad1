// Script libraries, as tools/scriptmaker makes them.

#include "client/glue/library/ScriptLibraryData.h"
#include "tools/datamaker/DataMaker.h"

// Reads the file into a loader that the record shares, then stores the record. If reading fails,
// the loader's messages are passed on one by one.
static const SourceKind scriptLibrary({".wlib"}, [](DataMaker& maker, const Source& source) {
    const auto library = std::make_shared<OrnLibraryLoader>();
    ScriptLibraryData record;
    record.library = library;
    if (library->ReadFile(source.path.c_str())) return maker.Store(record);
    for (const PString& message : library->messages)
        maker.Fail(message.Text());
    return false;
});
