// A path through which voices are heard, with or without a place:
//
//     positioned [ true ]

#include "client/sound/AudioPathForm.h"
#include "client/sound/MusicDataObject.h"
#include "tools/datamaker/DataMaker.h"

static const SourceKind audioPath({".aud"}, [](DataMaker& maker, const Source&) {
    PFileNode* const document = maker.Document();
    const PFileNode* const node = document ? document->FindChild("positioned") : nullptr;
    bool isPositioned = false;
    if (!node || !node->GetSingleChild() || !node->GetSingleChild()->GetBool(isPositioned))
        return maker.Fail("a path is positioned or not");
    MusicDataObject path;
    path.SetBytes(WriteAudioPathForm(isPositioned));
    return maker.Store(path);
});
