/*
 * Builds the list of entries that answers an examination request, and compares such lists. The
 * public Add methods make an entry of their kind, fill the members that it uses and pass it on to
 * Add, which alone decides whether it is kept and where it stands. The request's section mask has
 * to be set before that, as an entry that is turned away is not stored for later.
 */
#include "client/qualities/records/ExaminationProfile.h"

#include <bit>

namespace {

ExaminationProperty Entry(ExaminationPropertyKind kind, uint32_t section, uint32_t value = 0) {
    ExaminationProperty entry;
    entry.kind = kind;
    entry.section = section;
    entry.value = value;
    return entry;
}

ExaminationProperty Shown(uint32_t elementId, ExaminationProperty entry) {
    entry.elementId = elementId;
    return entry;
}

}  // namespace

// Goes by what Members lists, so a member that is added there is compared without a change here.
bool ExaminationRequest::Equals(const ExaminationRequest& other) const {
    bool isEqual = true;
    Members([&](const char*, uint64_t, auto member) { isEqual = isEqual && this->*member == other.*member; });
    return isEqual;
}

// Numbers are compared by their bits, as they travel.
bool ExaminationProperty::Equals(const ExaminationProperty& other) const {
    // For number this means that 0.0 and -0.0 differ, while a NaN equals another with the same
    // bits.
    return kind == other.kind && elementId == other.elementId && section == other.section && value == other.value &&
           highValue == other.highValue && std::bit_cast<uint32_t>(number) == std::bit_cast<uint32_t>(other.number) &&
           seconds == other.seconds && text == other.text && icon.Equals(other.icon);
}

void ExaminationProfile::Add(ExaminationProperty entry) {
    // Noted before the test, so that sections which the request leaves out are known to have had
    // something to show.
    sectionsSeen |= entry.section;
    if (!(entry.section & (request.sectionMask | ExaminationRequest::UsualSections))) return;
    auto* next = properties.First();
    // Keeps the list sorted by section. Equal sections are passed over too, so entries of one
    // section stay in the order of their adding: with 1, 2 and 4 there, another 2 goes before the
    // 4. When no section is greater, next ends as null.
    while (next && next->value.section <= entry.section)
        next = next->next;
    properties.InsertBefore(next, std::move(entry));
}

void ExaminationProfile::AddInt(uint32_t value, uint32_t elementId, uint32_t section) {
    Add(Shown(elementId, Entry(KindInt, section, value)));
}

// The two halves stay apart: for 0x100000002, value holds 2 and highValue holds 1.
void ExaminationProfile::AddInt64(uint32_t low, uint32_t high, uint32_t elementId, uint32_t section) {
    ExaminationProperty entry = Shown(elementId, Entry(KindInt64, section, low));
    entry.highValue = high;
    Add(std::move(entry));
}

void ExaminationProfile::AddFloat(float number, uint32_t elementId, uint32_t section) {
    ExaminationProperty entry = Shown(elementId, Entry(KindFloat, section));
    entry.number = number;
    Add(std::move(entry));
}

void ExaminationProfile::AddBool(uint32_t value, uint32_t elementId, uint32_t section) {
    Add(Shown(elementId, Entry(KindBool, section, value)));
}

void ExaminationProfile::AddTimer(double seconds, uint32_t elementId, uint32_t section) {
    ExaminationProperty entry = Shown(elementId, Entry(KindTimer, section));
    entry.seconds = seconds;
    Add(std::move(entry));
}

void ExaminationProfile::AddText(const StringInfo& text, uint32_t elementId, uint32_t section) {
    ExaminationProperty entry = Shown(elementId, Entry(KindText, section));
    entry.text = text;
    Add(std::move(entry));
}

void ExaminationProfile::AddTextFromTable(uint32_t token, uint32_t table, uint32_t elementId, uint32_t section) {
    StringInfo text;
    text.Set(token, table);
    // When the text has no table after Set, the same pair goes in through SetRaw instead.
    if (text.GetTable() == 0) text.SetRaw(token, table);
    AddText(text, elementId, section);
}

void ExaminationProfile::AddNested(uint32_t value, uint32_t elementId, uint32_t section) {
    Add(Shown(elementId, Entry(KindNested, section, value)));
}

// Images, icons, breaks and spaces take no element id, so they do without Shown and keep the one
// of a fresh entry.
void ExaminationProfile::AddImage(DataID image, uint32_t section) {
    Add(Entry(KindImage, section, image));
}

void ExaminationProfile::AddIcon(const IconDesc& icon, uint32_t section) {
    ExaminationProperty entry = Entry(KindIcon, section);
    entry.icon = icon;
    Add(std::move(entry));
}

void ExaminationProfile::AddBreak(uint32_t section) {
    Add(Entry(KindBreak, section));
}

void ExaminationProfile::AddSpace(uint32_t lines, uint32_t section) {
    Add(Entry(KindSpace, section, lines));
}

bool ExaminationProfile::Equals(const ExaminationProfile& other) const {
    if (this == &other) return true;
    if (!request.Equals(other.request) || sectionsSeen != other.sectionsSeen) return false;
    // Must come before the walk, which watches only for the end of this list and would otherwise
    // run past the end of a shorter one. The walk goes pair by pair, so the same entries in
    // another order are not equal.
    if (properties.Count() != other.properties.Count()) return false;
    auto theirs = other.properties.begin();
    for (const ExaminationProperty& entry : properties) {
        if (!entry.Equals(*theirs)) return false;
        ++theirs;
    }
    return true;
}
