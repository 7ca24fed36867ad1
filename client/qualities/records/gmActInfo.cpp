/*
 * Fills, checks and prints the tree of acts, scenes and keyframes. A keyframe is stamped with the
 * id of its scene when it is added, so the scene needs its id first; scenes are added to an act by
 * number. Checks and requests for data ids go down from a scene to its keyframes, and dumps from
 * an act to both. The checks write to one shared report and judge success by whether it grew.
 */
#include "client/qualities/records/gmActInfo.h"

#include "client/data/DataNames.h"
#include "client/data/EnumNames.h"

namespace {

// Enumerations of the data (groups.emp).
constexpr uint32_t ActNames = 0x41000018;
constexpr uint32_t SceneNames = 0x41000019;

// The flags are whole numbers, and anything but 0 counts as set: hidden = 0 gives "Scene is not
// hidden".
const char16_t* NotUnless(uint32_t isSo) {
    return isSo ? u"" : u"not ";
}

}  // namespace

struct gmKeyframe::DataTrack {
    Track bit;
    DataID gmKeyframe::*id;
    const char16_t* name;
    const char16_t* heading;
};
// Pairs the bit of a track with the member that holds its id, so that one loop can serve all three
// through this->*track.id. The order here is the order of the lines in reports and dumps, and the
// header fixes the count at 3.
const gmKeyframe::DataTrack gmKeyframe::DataTracks[] = {
    {Video, &gmKeyframe::videoTrack, u"video", u"Video"},
    {Audio, &gmKeyframe::audioTrack, u"audio", u"Audio"},
    {Voice, &gmKeyframe::voiceTrack, u"voice", u"Voice"},
};

// The bit is set whatever the lookup yields; if the id is 0, Verify reports a defined track
// without data.
void gmKeyframe::SetVideoTrackByName(const wpstring& name) {
    SetVideoTrack(FindDataIDByName(name.ToNarrow()));
}
void gmKeyframe::SetAudioTrackByName(const wpstring& name) {
    SetAudioTrack(FindDataIDByName(name.ToNarrow()));
}
void gmKeyframe::SetVoiceTrackByName(const wpstring& name) {
    SetVoiceTrack(FindDataIDByName(name.ToNarrow()));
}

void gmKeyframe::Reset() {
    // A fresh keyframe has NoDuration, so the old value must be held over the assignment. The
    // scene id and the number do go back to 0.
    const double kept = duration;
    *this = gmKeyframe();
    duration = kept;
}

void gmKeyframe::ReportDataIds(uint32_t requestKind, QualifiedDataIDSet& out) const {
    if (requestKind != StringTable::RequestWithoutRedirects) {
        // The bits in tracks are not asked here, so an id of 0 is handed on too.
        for (const DataTrack& track : DataTracks)
            out.Add(this->*track.id);
    }
    subtitle.CollectDataIDs(out);
}

bool gmKeyframe::Verify(wpstring& report) const {
    // The report may hold earlier lines already, so failure means growth past this length, not
    // that there is text.
    const uint32_t before = report.Length();
    if (sceneId == 0) report.AppendFormat(u"gmKeyframe::Verify[k:%lu]> SceneID is invalid\n", number);

    wpstring place;
    place.Format(u"gmKeyframe::Verify[s:0x%X, k:%lu]> ", sceneId, number);
    if (!(tracks & (Video | Audio | Voice | Movie | Subtitle))) report.AppendFormat(u"%sKeyframe has no data\n", place);
    for (const DataTrack& track : DataTracks) {
        // With tracks = 0x3, a video id and no audio id, this adds one line, for audio; voice is
        // passed over because its bit is clear.
        if ((tracks & track.bit) && this->*track.id == 0)
            report.AppendFormat(u"%sNo data for defined %s track\n", place, track.name);
    }
    if ((tracks & Subtitle) && !subtitle.IsValidDeep())
        report.AppendFormat(u"%sNo data for defined subtitle \n", place);
    if ((tracks & Movie) && movieTrack.IsEmpty()) report.AppendFormat(u"%sNo data for defined movie track\n", place);
    if (!HasDuration()) report.AppendFormat(u"%sDuration is invalid\n", place);
    return report.Length() == before;
}

wpstring gmKeyframe::Dump() const {
    wpstring text;
    text.AppendFormat(u"    Keyframe: %lu\n", number);
    text.AppendFormat(u"     --Duration: %e secs\n", duration);
    for (const DataTrack& track : DataTracks) {
        if (tracks & track.bit) text.AppendFormat(u"     --%s Track: 0x%08X.\n", track.heading, this->*track.id);
    }
    if (tracks & Subtitle) text.AppendFormat(u"     --Text Track: %s.\n", subtitle.ToString());
    if (tracks & Movie) text.AppendFormat(u"     --Text Track: %s.\n", movieTrack);
    text.Append(u"    --------\n");
    return text;
}

bool gmSceneInfo::SetIdFromName(const wpstring& sceneName) {
    return EnumNameToValue(SceneNames, sceneName.ToNarrow(), sceneId);
}

void gmSceneInfo::AddKeyframe(gmKeyframe keyframe) {
    // This is a copy: a later change of the scene's id does not reach keyframes that are already
    // here.
    keyframe.sceneId = sceneId;
    // Counted before the append, so the first keyframe gets 1.
    keyframe.number = keyframes.Count() + 1;
    keyframes.Append(std::move(keyframe));
}

void gmSceneInfo::ResetKeyframes() {
    for (gmKeyframe& keyframe : keyframes)
        keyframe.Reset();
}

void gmSceneInfo::ReportDataIds(uint32_t requestKind, QualifiedDataIDSet& out) const {
    for (const gmKeyframe& keyframe : keyframes)
        keyframe.ReportDataIds(requestKind, out);
}

bool gmSceneInfo::Verify(wpstring& report) const {
    const uint32_t before = report.Length();
    if (actId == 0) report.Append(u"gmSceneInfo::Verify> ActID is invalid\n");
    if (sceneId == 0) report.Append(u"gmSceneInfo::Verify> ID is invalid\n");
    if (keyframes.IsEmpty()) report.Append(u"gmSceneInfo::Verify> No Keyframes\n");
    uint32_t place = 0;
    for (const gmKeyframe& keyframe : keyframes) {
        // Counts positions, which can differ from the keyframe's own number, as after
        // ResetKeyframes, which sets that to 0.
        place++;
        if (!keyframe.Verify(report))
            report.AppendFormat(u"gmSceneInfo::Verify> keyframe #%d failed verification.\n", place);
    }
    return report.Length() == before;
}

wpstring gmSceneInfo::Dump() const {
    wpstring text(u"\n-- gmSceneInfo contains: --\n");
    text.AppendFormat(u"  SceneID: 0x%08X.\n", sceneId);
    text.AppendFormat(u"  Scene Name: %s.\n", name.ToString());
    text.AppendFormat(u"  Parent Act ID: 0x%08X (%s).\n", actId, EnumValueName(ActNames, actId));
    text.AppendFormat(u"  Scene Number: %lu.\n", number);
    text.AppendFormat(u"  Scene is %shidden (locked).\n", NotUnless(hidden));
    text.AppendFormat(u"  Scene is %splayable.\n", NotUnless(playable));
    text.Append(u"\n");
    for (const gmKeyframe& keyframe : keyframes)
        text.AppendString(keyframe.Dump());
    text.Append(u"-----------------------\n");
    return text;
}

void gmActInfo::SetAll(uint32_t newActId, const StringInfo& newName, uint32_t newNumber, uint32_t isVisible,
                       uint32_t isPlayable, gmSceneInfoList newScenes, bool isReplaced) {
    actId = newActId;
    name = newName;
    number = newNumber;
    visible = isVisible;
    playable = isPlayable;
    if (isReplaced) {
        scenes = std::move(newScenes);
    } else {
        // Each scene goes to its place by number, while a replacement above keeps the order it
        // came in.
        for (const gmSceneInfo& scene : newScenes)
            AddScene(scene);
    }
}

void gmActInfo::AddScene(const gmSceneInfo& scene) {
    // Stops at the first scene with a greater number: among 1, 2, 2, 3 a new 2 goes before the 3.
    // Without one, next is null and the scene goes to the end. This counts on the list being in
    // order already.
    auto* next = scenes.First();
    while (next && next->value.number <= scene.number)
        next = next->next;
    scenes.InsertBefore(next, scene);
}

wpstring gmActInfo::Dump() const {
    wpstring listing;
    if (scenes.IsEmpty()) listing = u"    < This Act has no scenes > \n";
    uint32_t place = 0;
    for (const gmSceneInfo& scene : scenes) {
        listing.Append(u"    ----------------\n");
        listing.AppendFormat(u"    -- Scene %lu --\n", ++place);
        listing.AppendFormat(u"    ----------------%s\n", scene.Dump());
    }

    wpstring text(u"\n-- gmActInfo contains: --\n");
    text.AppendFormat(u"  Act ID: 0x%08X.\n", actId);
    text.AppendFormat(u"  Act Name: %s.\n", name.ToString());
    text.AppendFormat(u"  Act Number: %lu.\n", number);
    text.AppendFormat(u"  Act is %svisible.\n", NotUnless(visible));
    text.AppendFormat(u"  Act is %splayable.\n", NotUnless(playable));
    text.AppendFormat(u"  Scene list contains %lu items:\n%s\n", scenes.Count(), listing);
    text.Append(u"-----------------------\n");
    return text;
}
