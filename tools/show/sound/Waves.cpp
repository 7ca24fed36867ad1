// Takes the recorded sounds out of a data file, for ears and for other programs.

#include <cstdio>

#include "client/data/file/DatFile.h"
#include "client/sound/WaveDataObject.h"
#include "platform/File.h"
#include "platform/Format.h"
#include "tools/show/Verb.h"

static int ShowWaves(Verb::Arguments arguments) {
    if (arguments.size() != 2) return Verb::Misused;
    DatFile file;
    DatFileOpenDesc desc;
    desc.name = arguments[0];
    desc.flags = DatReadOnly;
    if (!file.Open(desc)) return std::fprintf(stderr, "%s is no data file\n", arguments[0]), 1;
    for (const uint32_t id : file.GetFileIds()) {
        // Both are made anew for each number, so nothing of the last sound is left in them.
        DatFileBuffer bytes;
        WaveDataObject wave;
        // The number alone tells the type, so other data is passed over before it is read. A sound
        // that cannot be read or unpacked is left out without a word.
        if (TypeOfDataID(id) != WaveDataObject::Type || !file.ReadFile(id, bytes) || !wave.UnPack(bytes.Bytes()))
            continue;
        const std::string path = platform::Format("%s/%08x.wav", arguments[1], id);
        // Only a view of the bytes in the wave, which must live until they are written.
        const std::string_view image(reinterpret_cast<const char*>(wave.Image()->data()), wave.Image()->size());
        if (!platform::WriteWholeFile(path, image)) return std::fprintf(stderr, "cannot write %s\n", path.c_str()), 1;
        std::printf("%s %.2f s\n", path.c_str(), static_cast<double>(wave.GetDuration()));
    }
    return 0;
}
static const Verb waves("waves", "FILE.dat FOLDER: the recorded sounds of a data file, as wave files", ShowWaves);
