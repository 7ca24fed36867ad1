#pragma once

// The stories that the game tells in pictures: acts of scenes, and scenes of keyframes, each with what is seen, heard
// and read for a while.

#include "client/qualities/records/RecordMembers.h"
#include "core/List.h"

class gmKeyframe : public PackObj {
public:
    enum Track : uint32_t { Video = 0x1, Audio = 0x2, Voice = 0x4, Movie = 0x8, Subtitle = 0x10 };
    static constexpr double NoDuration = -1;

    uint32_t sceneId = 0;
    uint32_t number = 0;  // from 1 in its scene
    double duration = NoDuration;
    DataID videoTrack = 0;
    DataID audioTrack = 0;
    DataID voiceTrack = 0;
    StringInfo subtitle;
    wpstring movieTrack;
    uint32_t tracks = 0;  // which of them it has

    void SetVideoTrack(DataID id) { SetTrack(Video, videoTrack, id); }
    void SetAudioTrack(DataID id) { SetTrack(Audio, audioTrack, id); }
    void SetVoiceTrack(DataID id) { SetTrack(Voice, voiceTrack, id); }
    // By the names of their sources.
    void SetVideoTrackByName(const wpstring& name);
    void SetAudioTrackByName(const wpstring& name);
    void SetVoiceTrackByName(const wpstring& name);
    void SetSubtitle(const StringInfo& text) { SetTrack(Subtitle, subtitle, text); }
    void SetMovieTrack(const wpstring& text) { SetTrack(Movie, movieTrack, text); }
    bool HasVideo() const { return tracks & Video; }
    bool HasAudio() const { return tracks & Audio; }
    bool HasVoice() const { return tracks & Voice; }
    bool HasSubtitle() const { return tracks & Subtitle; }
    bool HasDuration() const { return duration != NoDuration; }

    // The duration stays.
    void Reset();
    // The data that it plays, unless the request is for tables of texts alone, and those of its subtitle.
    void ReportDataIds(uint32_t requestKind, QualifiedDataIDSet& out) const;
    // False when something is missing; each such thing becomes a line of the report.
    bool Verify(wpstring& report) const;
    wpstring Dump() const;

    template <class Each>
    static void Members(Each each) {
        each("scene_id", Always, &gmKeyframe::sceneId);
        each("number", Always, &gmKeyframe::number);
        each("duration", Always, &gmKeyframe::duration);
        each("video_track", Always, &gmKeyframe::videoTrack);
        each("audio_track", Always, &gmKeyframe::audioTrack);
        each("voice_track", Always, &gmKeyframe::voiceTrack);
        each("subtitle", Always, &gmKeyframe::subtitle);
        each("movie_track", Always, &gmKeyframe::movieTrack);
        each("tracks", Always, &gmKeyframe::tracks);
    }
    bool Serialize(PackCursor& cursor) override { return PackRecord(cursor, *this); }

private:
    struct DataTrack;
    static const DataTrack DataTracks[3];

    template <class T>
    void SetTrack(Track track, T& place, const T& value) {
        place = value;
        tracks |= track;
    }
};

class gmSceneInfo : public PackObj {
public:
    uint32_t sceneId = 0;
    StringInfo name;
    uint32_t actId = 0;
    uint32_t number = 0;
    uint32_t hidden = 0;
    uint32_t playable = 0;
    List<gmKeyframe> keyframes;

    void Reset() { *this = gmSceneInfo(); }
    // By the names that the data have for scenes. False, and nothing changes, when there is no such scene.
    bool SetIdFromName(const wpstring& sceneName);
    // A copy that is numbered as the last one of this scene.
    void AddKeyframe(gmKeyframe keyframe);
    // Empties them; their count and durations stay.
    void ResetKeyframes();
    void ReportDataIds(uint32_t requestKind, QualifiedDataIDSet& out) const;
    bool Verify(wpstring& report) const;
    wpstring Dump() const;

    template <class Each>
    static void Members(Each each) {
        each("scene_id", Always, &gmSceneInfo::sceneId);
        each("name", Always, &gmSceneInfo::name);
        each("act_id", Always, &gmSceneInfo::actId);
        each("number", Always, &gmSceneInfo::number);
        each("hidden", Always, &gmSceneInfo::hidden);
        each("playable", Always, &gmSceneInfo::playable);
        each("keyframes", Always, &gmSceneInfo::keyframes);
    }
    bool Serialize(PackCursor& cursor) override { return PackRecord(cursor, *this); }
};

class gmSceneInfoList : public List<gmSceneInfo>, public PackObj {
public:
    bool Serialize(PackCursor& cursor) override { return PackList(cursor, static_cast<List&>(*this)); }
};

// Its scenes stand in the order of their numbers, unless they were replaced as a whole or read.
class gmActInfo : public PackObj {
public:
    uint32_t actId = 0;
    uint32_t number = 0;
    StringInfo name;
    uint32_t visible = 0;
    uint32_t playable = 0;
    gmSceneInfoList scenes;

    // Scenes that do not replace the old ones are added to them.
    void SetAll(uint32_t newActId, const StringInfo& newName, uint32_t newNumber, uint32_t isVisible,
                uint32_t isPlayable, gmSceneInfoList newScenes, bool isReplaced);
    // Behind those with the same number.
    void AddScene(const gmSceneInfo& scene);
    wpstring Dump() const;

    template <class Each>
    static void Members(Each each) {
        each("act_id", Always, &gmActInfo::actId);
        each("name", Always, &gmActInfo::name);
        each("number", Always, &gmActInfo::number);
        each("visible", Always, &gmActInfo::visible);
        each("playable", Always, &gmActInfo::playable);
        each("scenes", Always, &gmActInfo::scenes);
    }
    bool Serialize(PackCursor& cursor) override { return PackRecord(cursor, *this); }
};

class gmActInfoList : public List<gmActInfo>, public PackObj {
public:
    bool Serialize(PackCursor& cursor) override { return PackList(cursor, static_cast<List&>(*this)); }
};
