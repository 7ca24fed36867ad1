#pragma once

// One member of the player's fellowship, in a list.

#include "client/gameui/common/VitalMeter.h"
#include "client/qualities/records/Adaptors.h"

class FellowEntry {
public:
    // A brief one has bars without numbers, and neither level nor share.
    FellowEntry(UIElement& madeFor, InstanceID fellowId, const FellowAdaptor& record, bool isInBrief);

    void Update(const FellowAdaptor& record);
    void SetHealth(uint32_t health, uint32_t loss);
    void SetMostHealth(uint32_t most);
    void SetVigor(uint32_t vigor, uint32_t loss);
    void SetMostVigor(uint32_t most);
    void SetLevel(uint32_t level);
    // Of what all earn together, from 0 to 1; without any, nothing is said of it.
    void SetPercentage(float share);

    // Counted from 0, as the list does.
    void SetNumber(uint32_t place);
    // The state of a name that stands out is called "leader".
    void SetSelected(bool on);
    void ToggleMeterTexts();

    UIElement* GetElement() const { return element; }
    const StringInfo& GetName() const { return name; }

    const InstanceID id;
    uint32_t cell;  // where he is

private:
    UIElement* Part(const char* part) const;
    VitalMeter FindMeter(const char* meter, const char* text) const;

    UILink<> element;
    const bool isBrief;
    StringInfo name;
    VitalMeter health, vigor;
    VitalMeter healthBefore, vigorBefore;  // other players took what these show more
};
