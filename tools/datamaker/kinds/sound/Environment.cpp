// How a room answers to sound; client/sound/SoundEnvironment.h shows the text.

#include "client/sound/SoundEnvironment.h"
#include "tools/datamaker/DataMaker.h"

static const RecordKind<SoundEnvironment> environment([](DataMaker&, PFileNode& document, SoundEnvironment& made) {
    return made.ReadText(&document);
});
