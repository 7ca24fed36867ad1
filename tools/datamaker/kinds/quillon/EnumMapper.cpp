// Enumerations, as tools/quillon/README.md tells. A member whose number the source does not tell gets one, which is
// then written into the source. Here a member that would be left out is an error.

#include "core/Paths.h"
#include "tools/datamaker/kinds/quillon/EnumSource.h"

static const SourceKind enumMapper({".emp"}, [](DataMaker& maker, const Source& source) {
    HeaderGenerator generator;
    if (!CompileEnum(maker, source, generator)) return false;
    if (const HeaderGenerator* const base = generator.Base()) {
        PString name = base->SourcePath();
        PathStripDirectory(name);
        generator.Mapper().SetBaseID(maker.IdOf(name.AsView()));
    }
    return maker.Store(generator.Mapper());
});
