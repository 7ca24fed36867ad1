// The properties that all game objects of a sort have, as QualitiesText.h tells.

#include "client/qualities/Qualities.h"

#include "tools/datamaker/DataMaker.h"
#include "tools/datamaker/kinds/qualities/QualitiesText.h"

static const SourceKind qualities({".qualities"}, [](DataMaker& maker, const Source&) {
    const PFileNode* const document = maker.Document();
    Qualities made;
    if (document) ReadProperties(RecordText([&](std::string_view name) { return maker.IdOf(name); }), *document, made);
    return document && maker.Store(made);
});
