#pragma once

#include "tools/datamaker/DataMaker.h"
#include "tools/quillon/HeaderGenerator.h"

// Compiles a source of members and keeps their numbers. False, after telling why, when one could not be had.
inline bool CompileEnum(DataMaker& maker, const Source& source, HeaderGenerator& generator) {
    PFileNode* const document = maker.Document();
    if (!document || !generator.Compile(*document, PString(source.path))) return false;
    if (document->Diagnostics()->warnings) return maker.Fail("this would be left out:");
    return !generator.MappingsChanged() || generator.WriteMappings() ||
           maker.Fail("the numbers of new members cannot be written into it");
}
