/*
 * Holds the info of one sound or one piece of music with the segment made from it, and makes
 * voices that play it. Setting an info loads the segment at once; since the info stays, the
 * segment can be dropped and made again later. For a voice, the wishes of the descriptor are laid
 * over what the info says. A source is registered with the engine from its constructor to its
 * destructor, so the engine must outlive it.
 */
#include "client/sound/SoundSource.h"

#include "client/sound/AudioEngine.h"
#include "client/sound/MifData.h"
#include "client/sound/SifData.h"
#include "client/sound/SoundVoice.h"

namespace {

struct FlagBoundary {
    uint32_t flag, boundary;
};
// The first that a piece has counts.
constexpr FlagBoundary StartBoundaries[] = {
    {MifData::StartsAtEnd, boundary::End},         {MifData::StartsAtGrid, boundary::Grid},
    {MifData::StartsAtBeat, boundary::Beat},       {MifData::StartsAtMarker, boundary::Marker},
    {MifData::StartsAtMeasure, boundary::Measure},
};
constexpr FlagBoundary StopBoundaries[] = {
    {MifData::StopsAtEnd, boundary::End},         {MifData::StopsAtGrid, boundary::Grid},
    {MifData::StopsAtBeat, boundary::Beat},       {MifData::StopsAtMarker, boundary::Marker},
    {MifData::StopsAtMeasure, boundary::Measure},
};

// The order of the rows decides when several flags are set: a piece with both StartsAtGrid and
// StartsAtMeasure starts at the grid. Without a flag the answer is 0.
uint32_t BoundaryOf(const MifData& info, std::span<const FlagBoundary> rows) {
    const auto found = std::ranges::find_if(rows, [&](const FlagBoundary& row) { return info.Test(row.flag); });
    return found == rows.end() ? 0 : found->boundary;
}

// Works only for enums whose zero means AsInfo, because T{} stands for a wish that was not made.
template <class T>
T Choose(T asked, T fromInfo) {
    return asked == T{} ? fromInfo : asked;
}

// A wish beats the flag: for an info with Loops, AsInfo gives a looping voice and Once gives one
// that ends. The boundaries and isControl are not named here and keep their defaults.
SoundVoice::Parameters Resolve(const SoundDescriptor& asked, const SifData& info) {
    return {.isLooping =
                Choose(asked.loop, info.Test(SifData::Loops) ? SoundLoop::Loop : SoundLoop::Once) == SoundLoop::Loop,
            .kind = Choose(asked.kind, info.Test(SifData::Unique) ? SoundKind::UniqueEffect : SoundKind::Effect),
            .playMode = Choose(asked.playMode, SoundPlayMode::Overlapping),
            .priority = info.priority,
            .minDistance = info.minDistance,
            .pathType = info.Test(SifData::Positioned) ? path_type::PositionedSound : path_type::Sound};
}

SoundVoice::Parameters Resolve(const SoundDescriptor& asked, const MifData& info) {
    const bool isTrack = info.Test(MifData::Track);
    // For a track the info's own Loops and Unique do not count. The descriptor can still ask for
    // either: AsInfo on a looping track gives Once, but Loop gives a loop.
    const bool loops = info.Test(MifData::Loops) && !isTrack;
    const bool isUnique = info.Test(MifData::Unique) && !isTrack;
    const SoundPlayMode mode = Choose(asked.playMode, isTrack ? SoundPlayMode::Track : SoundPlayMode::Overlapping);
    return {.isLooping = Choose(asked.loop, loops ? SoundLoop::Loop : SoundLoop::Once) == SoundLoop::Loop,
            .kind = Choose(asked.kind, isUnique ? SoundKind::UniqueMusic : SoundKind::Music),
            .playMode = mode,
            .startBoundary = BoundaryOf(info, StartBoundaries),
            .stopBoundary = BoundaryOf(info, StopBoundaries),
            .isControl = mode == SoundPlayMode::Overlapping && info.Test(MifData::Control),
            .priority = info.priority,
            .minDistance = info.minDistance,
            .pathType = info.Test(MifData::Positioned)       ? path_type::PositionedMusic
                        : info.kind == MifData::PlaysAsSound ? path_type::Sound
                                                             : path_type::Music};
}

}  // namespace

SoundSource::SoundSource(AudioEngine& owner) : engine(owner) {
    engine.Add(*this);
}

SoundSource::~SoundSource() {
    engine.Remove(*this);
}

bool SoundSource::SetMusicInfo(RefHandle<MifData> info) {
    musicInfo = std::move(info);
    return Load();
}

bool SoundSource::SetSoundInfo(RefHandle<SifData> info) {
    soundInfo = std::move(info);
    return Load();
}

bool SoundSource::Load() {
    // The sound goes first if both infos are set. Only that path fills `duration`; for a source
    // that has had nothing but music it stays 0.
    segment = soundInfo   ? engine.Loader().CreateFromSoundInfo(*soundInfo, duration)
              : musicInfo ? engine.Loader().CreateFromMusicInfo(*musicInfo)
                          : RefHandle<Segment>();
    return static_cast<bool>(segment);
}

DataID SoundSource::GetInfoID() const {
    return soundInfo ? soundInfo->GetID() : musicInfo ? musicInfo->GetID() : 0;
}

bool SoundSource::IsPositioned() const {
    return soundInfo ? soundInfo->Test(SifData::Positioned) : musicInfo && musicInfo->Test(MifData::Positioned);
}

RefHandle<SoundVoice> SoundSource::CreateVoice(const SoundDescriptor& descriptor, uint32_t handle) {
    // The first test keeps a descriptor with id 0 from matching a source without an info. It also
    // ensures that one of the two infos is there, which the next line needs when it takes the
    // music.
    if (!GetInfoID() || descriptor.id != GetInfoID()) return {};
    const SoundVoice::Parameters what = soundInfo ? Resolve(descriptor, *soundInfo) : Resolve(descriptor, *musicInfo);
    return MakeRef<SoundVoice>(engine, RefHandle<SoundSource>::Share(this), handle, descriptor, what);
}
