// Sources that are stored byte for byte.

#include "tools/datamaker/DataMaker.h"

// Reads a whole source into memory and stores its bytes unchanged under the source's id; an
// unreadable file is a failure.
static bool StoreRaw(DataMaker& maker, const Source& source) {
    std::string bytes;
    if (!platform::ReadWholeFile(source.path, bytes)) return maker.Fail("cannot be read");
    return maker.StoreBytes(source.id, std::span(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()));
}
static const SourceKind raw({".raw"}, StoreRaw);
