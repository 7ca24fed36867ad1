// Scripts answer what the player examines: an entry after the other, each for a section.

#include "client/glue/game/RecordNatives.h"
#include "client/qualities/records/ExaminationProfile.h"

namespace {

using namespace record_native;

// Getters and setters are not paired by number throughout: the kind is read by 3 and written by 6,
// while the first extra is written by 13 and read by 14. SetSections replaces the whole mask, so
// adding to it means reading it first and writing back the two combined.
constexpr NativeMethod RequestMethods[] = {
    {1, "IsEqual", IsEqual<ExaminationRequest>},
    {2, "IsUnequal", IsUnequal<ExaminationRequest>},
    {3, "GetKind", Getter<&ExaminationRequest::kind>},
    {4, "GetSubject", Getter<&ExaminationRequest::subjectId>},
    {5, "GetObject", Getter<&ExaminationRequest::object>},
    {6, "SetKind", Setter<&ExaminationRequest::kind>},
    {7, "SetSubject", Setter<&ExaminationRequest::subjectId>},
    {8, "SetObject", Setter<&ExaminationRequest::object>},
    {9, "GetSecondSubject", Getter<&ExaminationRequest::secondaryId>},
    {10, "GetContext", Getter<&ExaminationRequest::context>},
    {11, "SetSecondSubject", Setter<&ExaminationRequest::secondaryId>},
    {12, "SetContext", Setter<&ExaminationRequest::context>},
    {13, "SetFirstExtra", Setter<&ExaminationRequest::extraA>},
    {14, "GetFirstExtra", Getter<&ExaminationRequest::extraA>},
    {15, "SetSecondExtra", Setter<&ExaminationRequest::extraB>},
    {16, "GetSecondExtra", Getter<&ExaminationRequest::extraB>},
    {17, "SetSections", Setter<&ExaminationRequest::sectionMask>},
    {18, "GetSections", Getter<&ExaminationRequest::sectionMask>},
};
const GlueType<ExaminationRequest> request(154, "ExaminationRequest");
const NativesOf<ExaminationRequest> requestNatives(RequestMethods);

using Profile = ExaminationProfile;

// AddSpace has two overloads, one with a section and one with lines before it, so
// &Profile::AddSpace alone would be ambiguous as a template argument; entries 18 and 22 each pick
// theirs through a lambda. The numbers 11 to 16 have no method.
constexpr NativeMethod ProfileMethods[] = {
    {1, "IsEqual", IsEqual<Profile>},
    {2, "IsUnequal", IsUnequal<Profile>},
    {3, "SetRequest", Setter<&Profile::request>},
    {4, "GetRequest", Getter<&Profile::request>},
    {5, "AddBool", Member<&Profile::AddBool>},
    {6, "AddTimer", Member<&Profile::AddTimer>},
    {7, "AddFloat", Member<&Profile::AddFloat>},
    {8, "AddInt", Member<&Profile::AddInt>},
    {9, "AddText", Member<&Profile::AddText>},
    {10, "AddTextFromTable", Member<&Profile::AddTextFromTable>},
    {17, "AddImage", Member<&Profile::AddImage>},
    {18, "AddSpace", Plain<[](Profile& profile, uint32_t section) { profile.AddSpace(section); }>},
    {19, "AddBreak", Member<&Profile::AddBreak>},
    {20, "AddIcon", Member<&Profile::AddIcon>},
    {21, "AddInt64", Plain<[](Profile& profile, uint64_t value, uint32_t element, uint32_t section) {
         // The low half goes first and the high half second. 4294967298, which is 2 to the 32nd
         // plus 2, is handed over as 2 and 1; with the halves swapped it would stand for
         // 8589934593.
         profile.AddInt64(static_cast<uint32_t>(value), static_cast<uint32_t>(value >> 32), element, section);
     }>},
    {22, "AddSpaces",
     Plain<[](Profile& profile, uint32_t lines, uint32_t section) { profile.AddSpace(lines, section); }>},
    {23, "AddNested", Member<&Profile::AddNested>},
};
const GlueType<Profile> profile(153, "ExaminationProfile");
const NativesOf<Profile> profileNatives(ProfileMethods);

}  // namespace
