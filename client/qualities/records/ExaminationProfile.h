#pragma once

// What the player sees when he looks at something closely: an object, a skill, a recipe. The request says what it is;
// the profile answers with entries, which the interface lays out from top to bottom.
//
// Each entry belongs to a section, and entries are kept in the order of their sections, as unsigned numbers; within
// one, in the order in which they came. A profile that was read keeps the order of its bytes.

#include "client/qualities/appearance/IconDesc.h"
#include "client/qualities/records/RecordMembers.h"
#include "core/InstanceID.h"

class ExaminationRequest : public PackObj {
public:
    static constexpr uint32_t UsualSections = 0x203;  // shown whatever a request asks for

    uint32_t kind = 0;
    uint32_t subjectId = 0;
    uint32_t secondaryId = 0;
    uint32_t context = 0;
    InstanceID object = InstanceID::Null;
    uint32_t extraA = 0;
    uint32_t extraB = 0;
    uint32_t sectionMask = UsualSections;

    template <class Each>
    static void Members(Each each) {
        each("kind", Always, &ExaminationRequest::kind);
        each("context", Always, &ExaminationRequest::context);
        each("subject_id", ForKinds(1, 3, 4, 5, 6), &ExaminationRequest::subjectId);
        each("secondary_id", ForKinds(7, 11), &ExaminationRequest::secondaryId);
        each("object", ForKinds(2, 13), &ExaminationRequest::object);
        each("extra_a", ForKinds(13), &ExaminationRequest::extraA);
        each("extra_b", ForKinds(13), &ExaminationRequest::extraB);
        each("section_mask", ForKinds(2, 13), &ExaminationRequest::sectionMask);
    }

    bool Equals(const ExaminationRequest& other) const;
    void Reset() { *this = ExaminationRequest(); }
    bool Serialize(PackCursor& cursor) override { return PackRecord(cursor, *this); }
};

enum ExaminationPropertyKind : uint32_t {
    KindInt = 0x40000001,
    KindFloat = 0x40000002,  // shown with two decimals
    KindBool = 0x40000003,
    KindText = 0x40000004,
    KindImage = 0x40000005,
    KindBreak = 0x40000006,  // ends the line
    KindSpace = 0x40000007,  // so many blank lines, at least one
    KindTimer = 0x40000008,
    KindIcon = 0x40000009,
    KindInt64 = 0x4000000A,
    KindNested = 0x4000000C,  // the entries of another examination
};

class ExaminationProperty : public PackObj {
public:
    static constexpr uint32_t UsualElement = StringHash("ExaminationTextTemplate");

    uint32_t kind = 0;
    uint32_t section = 0;
    uint32_t elementId = UsualElement;  // the element of the interface that shows it
    // Of these, the kind says which one means something.
    uint32_t value = 0;
    uint32_t highValue = 0;  // the upper half of a 64-bit number
    float number = 0;
    double seconds = -1;
    StringInfo text;
    IconDesc icon;

    // What an entry of another kind answers is 0, and for seconds -1.
    uint32_t GetInt() const { return IsOneOf(ForKinds(1, 7, 12)) ? value : 0; }
    uint64_t GetInt64() const { return kind == KindInt64 ? uint64_t{highValue} << 32 | value : 0; }
    float GetFloat() const { return kind == KindFloat ? number : 0; }
    uint32_t GetBool() const { return kind == KindBool ? value : 0; }
    DataID GetImage() const { return kind == KindImage ? value : 0; }
    double GetSeconds() const { return kind == KindTimer ? seconds : -1; }
    const IconDesc& GetIcon() const { return icon; }

    template <class Each>
    static void Members(Each each) {
        each("kind", Always, &ExaminationProperty::kind);
        each("section", Always, &ExaminationProperty::section);
        each("element_id", ForKinds(1, 2, 3, 4, 8, 10, 12), &ExaminationProperty::elementId);
        each("value", ForKinds(1, 3, 5, 7, 10, 12), &ExaminationProperty::value);
        each("high_value", ForKinds(10), &ExaminationProperty::highValue);
        each("number", ForKinds(2), &ExaminationProperty::number);
        each("seconds", ForKinds(8), &ExaminationProperty::seconds);
        each("text", ForKinds(4), &ExaminationProperty::text);
        each("icon", ForKinds(9), &ExaminationProperty::icon);
    }

    bool Equals(const ExaminationProperty& other) const;
    bool Serialize(PackCursor& cursor) override { return PackRecord(cursor, *this); }

private:
    bool IsOneOf(uint64_t kinds) const { return KindBit(kind) & kinds; }
};

class ExaminationProfile : public PackObj {
public:
    ExaminationRequest request;
    List<ExaminationProperty> properties;
    uint32_t sectionsSeen = 0;  // also of entries that were not wanted

    // Keeps the entry if the request wants one of its sections.
    void Add(ExaminationProperty entry);
    void AddInt(uint32_t value, uint32_t elementId, uint32_t section);
    void AddInt64(uint32_t low, uint32_t high, uint32_t elementId, uint32_t section);
    void AddFloat(float number, uint32_t elementId, uint32_t section);
    void AddBool(uint32_t value, uint32_t elementId, uint32_t section);
    void AddTimer(double seconds, uint32_t elementId, uint32_t section);
    void AddText(const StringInfo& text, uint32_t elementId, uint32_t section);
    // The table is given by its key in the map of string tables, or by its id.
    void AddTextFromTable(uint32_t token, uint32_t table, uint32_t elementId, uint32_t section);
    void AddNested(uint32_t value, uint32_t elementId, uint32_t section);
    void AddImage(DataID image, uint32_t section);
    void AddIcon(const IconDesc& icon, uint32_t section);
    void AddBreak(uint32_t section);
    void AddSpace(uint32_t section) { AddSpace(0, section); }
    void AddSpace(uint32_t lines, uint32_t section);

    template <class Each>
    static void Members(Each each) {
        each("request", Always, &ExaminationProfile::request);
        each("properties", Always, &ExaminationProfile::properties);
        each("sections_seen", Always, &ExaminationProfile::sectionsSeen);
    }

    bool Equals(const ExaminationProfile& other) const;
    bool Serialize(PackCursor& cursor) override { return PackRecord(cursor, *this); }
};
