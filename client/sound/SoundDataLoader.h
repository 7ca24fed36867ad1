#pragma once

// Makes segments from the data files. What cannot be played, or only in part, is told in the log, once for each.

#include <set>

#include "client/data/DataID.h"
#include "client/sound/Segment.h"
#include "core/PString.h"

class MifData;
class MusicDataObject;
class SifData;

class SoundDataLoader {
public:
    // Both answer null when there is nothing to be played. `seconds` is the time that the wave takes.
    RefHandle<Segment> CreateFromSoundInfo(const SifData& info, float& seconds);
    RefHandle<Segment> CreateFromMusicInfo(const MifData& info);

private:
    RefHandle<Segment> CreateFromData(const MusicDataObject& music);
    RefHandle<Segment> CreateFromWave(DataID id, SharedBytes file);
    void Tell(DataID id, const PString& problem);

    std::set<DataID> told;
};
