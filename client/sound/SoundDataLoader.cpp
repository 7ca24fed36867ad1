/*
 * Turns the info of a sound or of a piece of music into a segment, by fetching the data that the
 * info names and handing its bytes on. A sound leads to one wave; music goes by the type in its
 * id, either to a wave or to a piece that a reader puts together from named waves. What was
 * fetched but cannot be made into a segment ends in Tell, while data that cannot be fetched gives
 * null without a line in the log.
 */
#include "client/sound/SoundDataLoader.h"

#include "client/data/DataNames.h"
#include "client/data/FetchData.h"
#include "client/services/CrashReporter.h"
#include "client/sound/MifData.h"
#include "client/sound/MusicDataObject.h"
#include "client/sound/SegmentReader.h"
#include "client/sound/SifData.h"
#include "client/sound/Wave3DataObject.h"
#include "client/sound/WaveDataObject.h"

RefHandle<Segment> SoundDataLoader::CreateFromSoundInfo(const SifData& info, float& seconds) {
    const auto wave = FetchReadyData<WaveDataObject>(info.wave);
    if (!wave) return {};
    // Written only once the wave is there, so when it cannot be fetched the caller's value stays
    // as it was.
    seconds = wave->GetDuration();
    return CreateFromWave(info.wave, wave->Image());
}

RefHandle<Segment> SoundDataLoader::CreateFromMusicInfo(const MifData& info) {
    if (TypeOfDataID(info.music) == data_type::Wave3DataObject) {
        const auto wave = FetchReadyData<Wave3DataObject>(info.music);
        return wave ? CreateFromWave(info.music, wave->File()) : RefHandle<Segment>();
    }
    if (TypeOfDataID(info.music) != data_type::MusicDataObject) return {};
    const auto music = FetchReadyData<MusicDataObject>(info.music);
    return music ? CreateFromData(*music) : RefHandle<Segment>();
}

RefHandle<Segment> SoundDataLoader::CreateFromWave(DataID id, SharedBytes file) {
    RefHandle<Segment> made = Segment::FromWave(std::move(file));
    if (!made) Tell(id, "it is no wave that can be played");
    return made;
}

RefHandle<Segment> SoundDataLoader::CreateFromData(const MusicDataObject& music) {
    SegmentReader reader([](const PString& name) {
        const auto wave = FetchReadyData<WaveDataObject>(FindDataIDByNameOfType(name, data_type::WaveDataObject));
        return wave ? wave->Image() : nullptr;
    });
    RefHandle<Segment> made = music.IsSegment() ? reader.Read(*music.Bytes()) : RefHandle<Segment>();
    PString problem;
    if (!made) {
        problem = "it is no piece of music, or damaged";
    } else if (!reader.Unplayed().IsEmpty()) {
        problem.Format("parts of it stay silent: %s", reader.Unplayed());
    }
    if (!problem.IsEmpty()) Tell(music.GetID(), problem);
    return made;
}

void SoundDataLoader::Tell(DataID id, const PString& problem) {
    // The insert succeeds only for an id that is not in the set yet, so a source that loads again
    // and again adds one line.
    if (told.insert(id).second) CrashReporter::DebugPrint("Sound %08x: %s", id, problem);
}
