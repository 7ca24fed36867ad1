#pragma once

// Layouts: trees of elements as texts describe them. For each state that an element can be in, a layout tells its
// properties, what it shows and plays, how it comes and goes, and which other elements it has then.
//
// Elements keep pointers into the layout they were made from, so a layout in use never changes. All rectangles are told
// for a screen of the layout's own size; anchors tell what becomes of them on others. They include their last row and
// column.

#include <memory>

#include "client/data/DataObject.h"
#include "client/ui/layout/UIMedia.h"

class UILayout;
struct UIElementDesc;

// A named value. Elements have a table for each kind (client/ui/UIPropertyTable.h).
struct UIPropertyRecord {
    enum class Kind : uint8_t { Id = 1, Int = 2, Float = 3, Bool = 4, Text = 5, Token = 6, DataId = 7 };

    uint32_t name = 0;
    Kind kind{};
    uint32_t value = 0;  // the bits of a float
    PString text;        // for Text

    bool Serialize(PackCursor& cursor);
};

// A change of the element's whole layer, when a state is entered or left.
struct UITransition {
    enum class Kind : uint32_t { Fade = 3, Rotation = 4 };  // the two others were never used
    enum class Trigger : uint32_t { Enter = 1, Leave = 2 };
    static constexpr uint32_t FromStartAlpha = 1;  // in `flags`: else from what the layer has

    Kind kind = Kind::Fade;
    Trigger trigger = Trigger::Enter;
    uint32_t otherState = 0;  // that is left or entered then
    // The alphas at the end and at the beginning, as the bits of floats; or three angles at the end, in degrees.
    uint32_t values[4] = {};
    double duration = 0;  // seconds
    uint32_t flags = 0;

    bool Serialize(PackCursor& cursor);
};

struct UIRectRecord {
    int16_t left = 0, top = 0, right = 0, bottom = 0;
    uint16_t z = 0;  // the lowest lies in front

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, left, top, right, bottom, z); }
};

struct UIStateDesc {
    static constexpr uint8_t ChildrenFollow = 1;  // into the state of the same name

    uint32_t id = 0;
    uint8_t flags = 0;
    UIRectRecord rect{-1, -1, -1, -1, 0xFFFF};  // of this state alone, if it has one
    std::vector<UIPropertyRecord> properties;
    std::vector<UIMedia> media;
    std::vector<UITransition> transitions;
    std::vector<UIElementDesc> children;

    bool HasRect() const { return rect.left != -1; }
    // The first of that name.
    const UIPropertyRecord* FindProperty(uint32_t name) const;

    bool Serialize(PackCursor& cursor, uint32_t levels);
};

enum class UIAnchor : uint8_t { None = 0, SameEdge = 1, OtherEdge = 2, Middle = 3 };

struct UIElementDesc {
    uint32_t id = 0;
    uint32_t type = 0;
    uint32_t initialState = 0;
    UIRectRecord rect;
    UIAnchor left{}, top{}, right{}, bottom{};
    std::vector<UIStateDesc> states;
    UILayout* owner = nullptr;
    std::weak_ptr<const UIElementDesc> copy;  // of which this is a part; none in the layout itself

    const UIStateDesc* FindState(uint32_t state) const;
    // The state's, or else that of all states; null when neither is described.
    const UIStateDesc* FindStateOrStateless(uint32_t state) const;
    // To be changed for one element. It lives as long as anyone holds it.
    std::shared_ptr<UIElementDesc> MakeCopy() const;
    // A description of type "reference" stands for another one of its layout. Null when there is none.
    const UIElementDesc* Resolve() const;

    bool Serialize(PackCursor& cursor, uint32_t levels);
    void SetOwner(UILayout& layout);
};

class UILayout final : public DataObject {
public:
    static constexpr uint32_t Type = data_type::UILayout;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    bool FinishLoad() override;
    void Reset() override;

    const UIElementDesc* FindElement(uint32_t id) const;
    // What the log calls a layout, also one that is not there.
    static PString LogNameOf(DataID id);

    std::vector<DataID> dependencies;  // beside those that the elements name
    DataID stringTable = 0;            // in which the tokens are looked up
    uint16_t designWidth = 0, designHeight = 0;
    std::vector<UIElementDesc> elements;
};
