// The stories that scripts tell in pictures: acts, scenes and keyframes.

#include "client/glue/game/RecordNatives.h"
#include "client/qualities/records/gmActInfo.h"

namespace {

using namespace record_native;

// --- keyframes -------------------------------------------------------------------------------------------------------

constexpr NativeMethod KeyframeMethods[] = {
    {1, "Dump", Member<&gmKeyframe::Dump>},
    {2, "Reset", Member<&gmKeyframe::Reset>},
    {3, "GetScene", Getter<&gmKeyframe::sceneId>},
    {4, "SetScene", Setter<&gmKeyframe::sceneId>},
    {5, "GetNumber", Getter<&gmKeyframe::number>},
    {6, "SetNumber", Setter<&gmKeyframe::number>},
    {7, "GetVideo", Getter<&gmKeyframe::videoTrack>},
    {8, "SetVideo", Member<&gmKeyframe::SetVideoTrack>},
    {9, "SetVideoByName", Member<&gmKeyframe::SetVideoTrackByName>},
    {10, "GetAudio", Getter<&gmKeyframe::audioTrack>},
    {11, "SetAudio", Member<&gmKeyframe::SetAudioTrack>},
    {12, "SetAudioByName", Member<&gmKeyframe::SetAudioTrackByName>},
    {13, "GetVoice", Getter<&gmKeyframe::voiceTrack>},
    {14, "SetVoice", Member<&gmKeyframe::SetVoiceTrack>},
    {15, "SetVoiceByName", Member<&gmKeyframe::SetVoiceTrackByName>},
    {16, "GetSubtitle", Getter<&gmKeyframe::subtitle>},
    {17, "SetSubtitle", Member<&gmKeyframe::SetSubtitle>},
    {18, "GetMovie", Getter<&gmKeyframe::movieTrack>},
    {19, "SetMovie", Member<&gmKeyframe::SetMovieTrack>},
    {20, "GetDuration", Getter<&gmKeyframe::duration>},
    {21, "SetDuration", Setter<&gmKeyframe::duration>},
};
// Rows with Setter write the field directly: scene, number and duration. The video, audio, voice,
// subtitle and movie go through methods of gmKeyframe, so a rule about those belongs in that class
// and holds for scripts as well.
const GlueType<gmKeyframe> keyframeType(159, "gmKeyframe");
const NativesOf<gmKeyframe> keyframeNatives(KeyframeMethods);

// --- scenes ----------------------------------------------------------------------------------------------------------

constexpr NativeMethod SceneMethods[] = {
    {1, "Dump", Member<&gmSceneInfo::Dump>},
    {2, "ReportDataIds", Plain<[](const gmSceneInfo& scene, uint32_t requestKind, OrnReferred<QualifiedDataIDSet> out) {
         // The row answers nothing itself; what the scene reports reaches the script only through
         // the set that it passed in.
         scene.ReportDataIds(requestKind, *out);
     }>},
    {3, "Verify", Plain<[](const gmSceneInfo& scene, OrnReferred<wpstring> report) { return scene.Verify(*report); }>},
    {4, "Reset", Member<&gmSceneInfo::Reset>},
    {5, "GetId", Getter<&gmSceneInfo::sceneId>},
    {6, "SetId", Setter<&gmSceneInfo::sceneId>},
    {7, "SetIdFromName", Plain<[](gmSceneInfo& scene, const wpstring& name) { (void)scene.SetIdFromName(name); }>},
    {8, "GetName", Getter<&gmSceneInfo::name>},
    {9, "SetName", Setter<&gmSceneInfo::name>},
    {10, "GetAct", Getter<&gmSceneInfo::actId>},
    {11, "SetAct", Setter<&gmSceneInfo::actId>},
    {12, "GetNumber", Getter<&gmSceneInfo::number>},
    {13, "SetNumber", Setter<&gmSceneInfo::number>},
    {14, "GetHidden", Getter<&gmSceneInfo::hidden>},
    {15, "SetHidden", Setter<&gmSceneInfo::hidden>},
    {16, "GetPlayable", Getter<&gmSceneInfo::playable>},
    {17, "SetPlayable", Setter<&gmSceneInfo::playable>},
    {18, "ResetKeyframes", Member<&gmSceneInfo::ResetKeyframes>},
    {19, "Assign", Assign<gmSceneInfo>},
    {20, "AddKeyframe", Plain<[](gmSceneInfo& scene, const gmKeyframe& keyframe) {
         // The keyframe comes as a const reference, so the script's own one is not changed by this
         // call.
         scene.AddKeyframe(keyframe);
         // AddKeyframe is given no way to refuse here: the script hears true in any case.
         return true;
     }>},
};
const GlueType<gmSceneInfo> sceneType(163, "gmSceneInfo");
// Row 7 drops what SetIdFromName returns, so a script that wants to know the id afterwards asks
// GetId. Assign, in row 19, is the shared template rather than a method of the scene.
const NativesOf<gmSceneInfo> sceneNatives(SceneMethods);

// The first of the list becomes the given one, and leaves.
template <class List, class Record>
constexpr NativeFunction TakeFirst = Plain<[](List& list, Record& out) { return list.PopFront(out); }>;

// There are two ways in and one way out. Append takes no account of the number, whereas Insert
// places the scene by it, so a list that should stay in order of number is to be filled with
// Insert alone. TakeFirst hands on the answer of PopFront, and the scene itself arrives in the
// object that the script passed.
constexpr NativeMethod SceneListMethods[] = {
    {1, "Count", Plain<[](const gmSceneInfoList& list) { return OrnCount{list.Count()}; }>},
    {2, "Append", Plain<[](gmSceneInfoList& list, const gmSceneInfo& scene) { return list.Append(scene), true; }>},
    {3, "TakeFirst", TakeFirst<gmSceneInfoList, gmSceneInfo>},
    {4, "Insert", Plain<[](gmSceneInfoList& list, const gmSceneInfo& scene) {
         // The pointer to the member tells the shared helper which field gives the order. The
         // number is read during this call, so SetNumber has to come before Insert.
         InsertByNumber(list, scene, &gmSceneInfo::number);
         return true;
     }>},
};
// The number and the name belong to the list, which is a type apart from the scene that it holds;
// gmSceneInfo has 163.
const GlueType<gmSceneInfoList> sceneListType(164, "gmSceneInfoList");
const NativesOf<gmSceneInfoList> sceneListNatives(SceneListMethods);

// --- acts ------------------------------------------------------------------------------------------------------------

constexpr NativeMethod ActMethods[] = {
    {1, "SetAll",
     Plain<[](gmActInfo& act, uint32_t id, const StringInfo& name, uint32_t number, uint8_t isVisible,
              uint8_t isPlayable, const gmSceneInfoList& scenes,
              bool replaces) { act.SetAll(id, name, number, isVisible, isPlayable, scenes, replaces); }>},
    {2, "AddScene", Plain<[](gmActInfo& act, const gmSceneInfo& scene) { return act.AddScene(scene), true; }>},
    {3, "GetId", Getter<&gmActInfo::actId>},
    {4, "Dump", Member<&gmActInfo::Dump>},
};
// An act can be filled in one call, with SetAll and a finished list of scenes, or scene by scene
// with AddScene. SetAll passes its arguments on in the order in which it takes them, so a change
// to gmActInfo::SetAll must be followed in the lambda's parameters.
const GlueType<gmActInfo> actType(156, "gmActInfo");
const NativesOf<gmActInfo> actNatives(ActMethods);

// Scripts can neither count this list nor append to it: acts go in by number and come out at the
// front.
constexpr NativeMethod ActListMethods[] = {
    {1, "Insert", Plain<[](gmActInfoList& list, const gmActInfo& act) {
         // The same helper as for scenes, with the act's own number as the key; that has to be set
         // beforehand, for instance by SetAll.
         InsertByNumber(list, act, &gmActInfo::number);
         // The helper's outcome is not passed on, so true says only that the call was made.
         return true;
     }>},
    {2, "TakeFirst", TakeFirst<gmActInfoList, gmActInfo>},
};
const GlueType<gmActInfoList> actListType(157, "gmActInfoList");
const NativesOf<gmActInfoList> actListNatives(ActListMethods);

}  // namespace
