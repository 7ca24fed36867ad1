/*
 * Turns the node tree of a layout document into a UILayout with its screen size, string table and
 * tree of elements. Read first goes over the top-level nodes, and reads the elements only after
 * that, because they need the looks, the texts and the names of the root elements. ReadBlock finds
 * a handler for each keyword of an element or state and passes it a Target, which is the element
 * together with the state being filled. The handlers note names and references on the way, and
 * CheckReferences compares them once the elements are read, so an element may refer to one further
 * down. TakePlaces runs last, since it copies rects between finished elements. Mistakes are
 * reported at their node while the reading goes on.
 */
#include "tools/datamaker/kinds/uilayout/LayoutReader.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "client/ui/layout/UIName.h"
#include "platform/Format.h"

using platform::PixelRect;
using platform::Size;

namespace {

// Stateless is the id of the state that NewElement puts first in each element. A Target that
// carries it means the element itself, and any other id means one of its named states.
constexpr uint32_t Stateless = UIName("stateless"), Reference = UIName("reference");
// The depth of a frame's pieces. In the rect of a state, ReadPlace takes it to mean that the state
// has no depth of its own.
constexpr uint16_t Behind = 0xFFFF;

uint32_t NameIn(PFileNode& node) {
    return UIName(node.GetString().AsView());
}

std::string WordIn(PFileNode& node) {
    return std::string(node.GetString().AsView());
}

// The format takes the node's word, and what else it might be.
void ReportWord(PFileNode& node, const char* format, const std::string& advice) {
    node.ReportError(format, node.GetString(), PString(advice));
}

// Keeps the order in which words first appear and skips those already there, so that advice made
// from the list does not repeat itself.
void AddWord(LayoutWords::Words& words, std::string word) {
    if (!std::ranges::count(words, word)) words.push_back(std::move(word));
}

// A missing child gives the absent value silently; a child that does not fit is reported and gives
// it too. Callers therefore never have to check the result, but cannot tell the two cases apart.
template <class T>
T NumberAt(const PFileNode& block, uint32_t index, T absent = {}) {
    PFileNode* const node = block.GetChild(index);
    if (!node) return absent;
    int32_t whole = 0;
    float fraction = 0;
    bool isNumber;
    if constexpr (std::is_floating_point_v<T>) {
        isNumber = node->GetFloat(fraction);
        if (isNumber) return fraction;
    } else {
        // Whole numbers must fit T and also lie between -32768 and 65535, even where T has 32
        // bits: 70000 is refused for an int32_t, and -1 for a uint16_t.
        isNumber = node->GetInt(whole) && std::in_range<T>(whole) && whole >= INT16_MIN && whole <= UINT16_MAX;
        if (isNumber) return static_cast<T>(whole);
    }
    node->ReportError("\"%s\" is no number that fits here", node->GetString());
    return absent;
}

// --- what an element takes over from another ---

constexpr const char* PlaceWords[] = {"at", "across", "down", "z"};

bool IsOneOf(const PFileNode& node, std::initializer_list<const char*> words) {
    return std::ranges::any_of(words, [&](const char* each) { return node.ValueIs(each); });
}

// Adds a copy, so that the element it comes from keeps its own node. A null node adds nothing,
// which lets callers pass the result of FindChild directly.
void AddCopy(PFileNode& block, const PFileNode* node) {
    if (node) (void)block.AddChild(MakeRef<PFileNode>(*node));
}

// Below any of the keywords that mean the same kind of thing.
PFileNode* FindEntry(const PFileNode& block, const PFileNode& keyword, std::string_view name) {
    // "yes" and "no" count as one keyword. If an element says "no" to a property and the other one
    // says "yes", its own word has to be found here; otherwise both would be in the block and
    // ReadProperties would report the second.
    const bool isSwitch = IsOneOf(keyword, {"yes", "no"});
    // Looks through all blocks with this keyword and not just the first, because AddMissing may
    // have added a second one in an earlier step of TakeOver.
    for (const RefHandle<PFileNode>& each : block.Children()) {
        const bool isSame = isSwitch ? IsOneOf(*each, {"yes", "no"}) : each->ValueEquals(keyword);
        PFileNode* const entry = isSame ? each->FindChild(name) : nullptr;
        if (entry) return entry;
    }
    return nullptr;
}

// What the second block of an element or a state tells, and the first one does not.
void AddMissing(PFileNode& block, const PFileNode& from) {
    for (const RefHandle<PFileNode>& keyword : from.Children()) {
        // These keywords hold named entries, which are compared one by one. Any other, such as
        // "frame" or "enter", is taken over as a whole, and only if the block does not have that
        // keyword yet.
        if (!IsOneOf(*keyword, {"yes", "no", "int", "float", "id", "token", "data", "text", "states", "children"})) {
            if (!block.FindChild(WordIn(*keyword))) AddCopy(block, keyword.Get());
            continue;
        }
        // Gathers what is lacking under a keyword of its own. If the block has int [ a [ 1 ] ] and
        // the other one int [ a [ 2 ] b [ 3 ] ], then int [ b [ 3 ] ] is added and a stays 1.
        const auto missing = MakeRef<PFileNode>();
        missing->SetString(keyword->GetString());
        for (const RefHandle<PFileNode>& entry : keyword->Children()) {
            PFileNode* const own = FindEntry(block, *keyword, WordIn(*entry));
            if (!own) AddCopy(*missing, entry.Get());
            // A state that both have is merged in turn, entry by entry. A child that both have is
            // not: the block's own child stays as it is.
            if (own && keyword->ValueIs("states")) AddMissing(*own, *entry);
        }
        if (missing->ChildCount()) (void)block.AddChild(missing);
    }
}

// Of a picture's name.
std::string Suffix(std::string_view state) {
    return state.empty() ? "" : "-" + std::string(state);
}

// How an element goes with the sides of its parent, along one axis.
struct Anchors {
    const char* name;
    // first is for the left or upper edge of the element, last for the right or lower one.
    // OtherEdge ties an edge to the opposite side of the parent.
    UIAnchor first, last;
};
// With "right" both edges are tied to the parent's right side, so the element moves with it and
// keeps its width. With "both" each edge is tied to its own side, so the element grows with the
// parent.
constexpr Anchors Across[] = {{"left", UIAnchor::SameEdge, UIAnchor::OtherEdge},
                              {"right", UIAnchor::OtherEdge, UIAnchor::SameEdge},
                              {"both", UIAnchor::SameEdge, UIAnchor::SameEdge},
                              {"middle", UIAnchor::Middle, UIAnchor::Middle},
                              {"free", UIAnchor::None, UIAnchor::None}};
constexpr Anchors Down[] = {{"top", UIAnchor::SameEdge, UIAnchor::OtherEdge},
                            {"bottom", UIAnchor::OtherEdge, UIAnchor::SameEdge},
                            {"both", UIAnchor::SameEdge, UIAnchor::SameEdge},
                            {"middle", UIAnchor::Middle, UIAnchor::Middle},
                            {"free", UIAnchor::None, UIAnchor::None}};

// An unknown word is reported and leaves both anchors as they were.
void ReadAnchors(const PFileNode& node, std::span<const Anchors> known, UIAnchor& first, UIAnchor& last) {
    const PString wanted = node.GetChildString(0);
    const auto found = std::ranges::find_if(known, [&](const Anchors& each) { return wanted == each.name; });
    if (found == known.end()) return node.ReportError("\"%s\" is no side", wanted);
    first = found->first;
    last = found->last;
}

// The Stateless state has to stay at the front of the list, because TakePlaces and CheckReferences
// look for the referent in states.front(). The anchors set here, left and top, are also what
// TakePlaces takes for "nothing told".
UIElementDesc NewElement(uint32_t id, const char* type) {
    UIElementDesc made;
    made.id = id;
    made.type = UIName(type);
    made.initialState = Stateless;
    made.states.emplace_back().id = Stateless;
    made.left = made.top = UIAnchor::SameEdge;
    made.right = made.bottom = UIAnchor::OtherEdge;
    return made;
}

// Where a frame is cut along one axis: into corners and a middle, or not at all when the element never grows that way.
struct Cuts {
    static constexpr int32_t Repeated = 128;  // so much of the middle is drawn

    // There are three pieces if the element can change its size along this axis: when the player
    // resizes it, or when both edges have the same anchor other than Middle. So "left" gives one
    // piece, while "both" and "free" give three.
    Cuts(int32_t elementSize, int32_t cornerSize, UIAnchor first, UIAnchor last, bool isResized)
        : size(elementSize),
          corner(cornerSize),
          count(isResized || (first == last && first != UIAnchor::Middle) ? 3 : 1) {}

    // Cuts are numbered from 0 to count. An element 200 wide with corners of 12 and three pieces
    // is cut at 0, 12, 188 and 200, and its picture, which is 2 * 12 + 128 = 152 wide, at 0, 12,
    // 140 and 152. With one piece both are cut at 0 and 200.
    int32_t InElement(int32_t cut) const { return At(cut, size); }
    int32_t InPicture(int32_t cut) const { return At(cut, count == 1 ? size : 2 * corner + Repeated); }
    // The first corner stays at the near side and the last at the far side, both with a fixed
    // size. The middle, or a piece that is alone, is tied to both sides and so stretches with the
    // element.
    void Anchor(int32_t piece, UIAnchor& first, UIAnchor& last) const {
        const bool isLast = count == 3 && piece == 2, isFirst = count == 3 && piece == 0;
        first = isLast ? UIAnchor::OtherEdge : UIAnchor::SameEdge;
        last = isFirst ? UIAnchor::OtherEdge : UIAnchor::SameEdge;
    }

    const int32_t size, corner, count;

private:
    int32_t At(int32_t cut, int32_t whole) const {
        // The ends have to be handled before the corners: with a single piece, cut 1 is the far
        // end and not the end of a corner.
        if (cut == 0 || cut == count) return cut == 0 ? 0 : whole;
        return cut == 1 ? corner : whole - corner;
    }
};

// By the player, whichever sides it keeps its distance to.
bool IsResized(const PFileNode& element) {
    // Several "yes" blocks may stand in one element after TakeOver, so each of them is searched.
    return std::ranges::any_of(element.Children(), [](const RefHandle<PFileNode>& each) {
        return each->ValueIs("yes") && each->FindChild("allow_resize");
    });
}

}  // namespace

// Another state of the same element may make the list longer, so it is looked up for each use.
UIStateDesc& LayoutReader::Target::State() const {
    const auto found = std::ranges::find(element.states, state, &UIStateDesc::id);
    if (found != element.states.end()) return *found;
    // A state named for the first time goes to the end, which leaves Stateless in front.
    UIStateDesc& made = element.states.emplace_back();
    made.id = state;
    return made;
}

// The two flags of a row are isOfElement, for keywords that a named state may not use, and
// isFirst, for those read in the first pass. The second pass builds on the first: "look" and
// "frame" take their size from "at", "frame" also needs the anchors and the type, and both set a
// first state only if "begins" or "like" has not.
const LayoutReader::KeywordRow LayoutReader::keywords[] = {
    {"is", &LayoutReader::ReadType, true, true},
    {"like", &LayoutReader::ReadLike, true, true},
    {"across", &LayoutReader::ReadAcross, true, true},
    {"down", &LayoutReader::ReadDown, true, true},
    {"begins", &LayoutReader::ReadFirstState, true, true},
    {"at", &LayoutReader::ReadPlace, false, true},
    {"z", &LayoutReader::ReadDepth, false, true},
    {"states", &LayoutReader::ReadStates, true, false},
    {"look", &LayoutReader::ReadLook, true, false},
    {"frame", &LayoutReader::ReadFrame, true, false},
    {"children", &LayoutReader::ReadChildren, false, false},
    {"children_follow", &LayoutReader::ReadFollow, false, false},
    {"image", &LayoutReader::ReadImage, false, false},
    {"media", &LayoutReader::ReadMedia, false, false},
    {"enter", &LayoutReader::ReadTransitions, false, false},
    {"leave", &LayoutReader::ReadTransitions, false, false},
    {"yes", &LayoutReader::ReadProperties, false, false},
    {"no", &LayoutReader::ReadProperties, false, false},
    {"int", &LayoutReader::ReadProperties, false, false},
    {"float", &LayoutReader::ReadProperties, false, false},
    {"id", &LayoutReader::ReadProperties, false, false},
    {"token", &LayoutReader::ReadProperties, false, false},
    {"data", &LayoutReader::ReadProperties, false, false},
    {"text", &LayoutReader::ReadProperties, false, false},
};

void LayoutReader::Read(PFileNode& document, UILayout& layout) {
    maker.AddShared(document, "elements");
    for (const RefHandle<PFileNode>& node : document.Children()) {
        if (node->ValueIs("screen")) {
            layout.designWidth = NumberAt<uint16_t>(*node, 0);
            layout.designHeight = NumberAt<uint16_t>(*node, 1);
        } else if (node->ValueIs("texts")) {
            ReadTexts(*node, layout);
        } else if (node->ValueIs("looks")) {
            // The name is kept as well as the looks, because it becomes the first part of the name
            // of each picture made from them.
            looksName = node->GetChildString(0).AsView();
            looks = FindLooks(maker, looksName);
        } else if (node->ValueIs("with")) {
            continue;
        } else if (node->ValueIs("elements") && !described) {
            // Only noted for now, so that "screen", "texts" and "looks" may also stand below the
            // elements. A second "elements" node ends up in the report below.
            described = node.Get();
        } else {
            node->ReportError("\"%s\" has no meaning here", node->GetString());
        }
    }
    // A number that was missing or did not fit has become 0 and is caught here too.
    if (layout.designWidth == 0 || layout.designHeight == 0)
        document.ReportError("a layout tells for which screen it is made: screen [ 1024 768 ]");
    if (!described) return;
    // These names have to be complete before the first element is read, since TakeOver uses their
    // number to limit its steps.
    for (const RefHandle<PFileNode>& root : described->Children())
        roots.push_back(WordIn(*root));
    ReadElements(*described, layout.elements);
    CheckReferences(layout);
    TakePlaces(layout, layout.elements);
}

void LayoutReader::ReadTexts(PFileNode& node, UILayout& layout) {
    const PString name = node.GetChildString(0);
    if (node.ChildCount() > 0) layout.stringTable = IdOf(*node.GetChild(0));
    PFileNode table;
    // Without a string table or its document no tokens get known, and each token property is then
    // reported by ReadProperties.
    if (!layout.stringTable || !maker.ReadDocument(name.AsView(), table)) return;
    maker.AddShared(table, "texts");
    const PFileNode* const texts = table.FindChild("texts");
    if (!texts) return;
    // Only the names are kept, as copies, because the table itself is gone when this function
    // ends.
    for (const RefHandle<PFileNode>& each : texts->Children())
        tokens.push_back(WordIn(*each));
}

void LayoutReader::ReadElements(const PFileNode& block, std::vector<UIElementDesc>& out) {
    for (const RefHandle<PFileNode>& node : block.Children()) {
        const uint32_t id = NameIn(*node);
        // A name has to be unique among its siblings only; elements in other lists may share it.
        // The first one stays and the later one is skipped with everything in it.
        if (std::ranges::find(out, id, &UIElementDesc::id) != out.end()) {
            node->ReportError("there is a \"%s\" here already", node->GetString());
            continue;
        }
        AddWord(elements, WordIn(*node));
        // Has to come before ReadBlock, because it adds nodes to the element's block, which are
        // then read as if they had been written there.
        TakeOver(*node);
        // "field" remains the type of an element that has neither "is" nor "like".
        UIElementDesc made = NewElement(id, "field");
        ReadBlock(*node, {made, Stateless});
        out.push_back(std::move(made));
    }
}

// Where the other one lies, unless the element has a place of its own. The client knows what one other element is, and
// not what that one takes over from a third: that stands here then.
void LayoutReader::TakeOver(PFileNode& element) const {
    // Suppose A is like B, and B is like C. A first gets the place words that it lacks from B,
    // then everything else that B tells and A does not, and its "like" is changed to C. The next
    // step takes missing place words from C, and ends there because C is like no other.
    PFileNode* const like = element.FindChild("like");
    PFileNode* const name = like ? like->GetChild(0) : nullptr;
    // A chain without a circle cannot be longer than the number of root elements, so this limit
    // ends the walk when elements are like each other in a circle.
    for (size_t steps = 0; name && steps < roots.size(); steps++) {
        const PFileNode* const other = described->FindChild(WordIn(*name));
        // An unknown name is left alone here, as CheckReferences reports it later.
        if (!other || other == &element) return;
        // An element with its own "at" takes none of the place words. One without it may still
        // keep its own "across", "down" or "z" and get just the others.
        if (!element.FindChild("at")) {
            for (const char* const word : PlaceWords) {
                if (!element.FindChild(word)) AddCopy(element, other->FindChild(word));
            }
        }
        const PFileNode* const next = other->FindChild("like");
        if (!next) return;
        // A copy is cut down, as the other element still needs its own place and "like". Both must
        // go: place words were handled above under their own condition, and the "like" of A is
        // rewritten below.
        PFileNode rest = *other;
        // Runs backwards, because removing a child moves those behind it to a lower index.
        for (uint32_t i = rest.ChildCount(); i-- > 0;) {
            const bool isPlace =
                std::ranges::any_of(PlaceWords, [&](const char* each) { return rest.GetChild(i)->ValueIs(each); });
            if (isPlace || rest.GetChild(i)->ValueIs("like")) rest.RemoveChild(i);
        }
        AddMissing(element, rest);
        name->SetString(next->GetChildString(0));
    }
}

void LayoutReader::ReadBlock(const PFileNode& block, const Target& target) {
    // The first pass reads the keywords on which others depend, the second the rest. So the order
    // in which they stand in the text does not matter between the two groups.
    for (const bool isFirst : {true, false}) {
        for (const RefHandle<PFileNode>& node : block.Children()) {
            const std::string word = WordIn(*node);
            const auto row =
                std::ranges::find_if(keywords, [&](const KeywordRow& each) { return node->ValueIs(each.name); });
            if (row == std::end(keywords)) {
                LayoutWords::Words known;
                for (const KeywordRow& each : keywords)
                    known.emplace_back(each.name);
                // Both passes meet an unknown word, so only the first one reports it.
                if (isFirst) ReportWord(*node, "\"%s\" has no meaning here%s", LayoutWords::Advice(word, known));
            } else if (row->isFirst != isFirst) {
                continue;
            } else if (row->isOfElement && target.state != Stateless) {
                node->ReportError("\"%s\" speaks of the whole element, and not of one state", node->GetString());
            } else if (isFirst && block.FindChild(row->name) != node.Get()) {
                // A keyword of the first pass counts only where it stands first; any later one is
                // reported and not read. Keywords of the second pass may be repeated, which
                // TakeOver relies on when it adds a second block of properties or states.
                node->ReportError("\"%s\" is told twice", node->GetString());
            } else {
                (this->*row->read)(*node, target);
            }
        }
    }
}

// --- names ----------------------------------------------------------------------------------------------------------

// Who tells no place of his own has that of the one that he is like.
void LayoutReader::TakePlaces(const UILayout& layout, std::vector<UIElementDesc>& elements, uint32_t depth) {
    // Limits both the chain of references and the depth of nested children, so a circle of
    // references comes to an end.
    constexpr uint32_t LongestChain = 64;
    for (UIElementDesc& each : elements) {
        const UIElementDesc* other = &each;
        const auto hasPlace = [](const UIRectRecord& rect) {
            // A rect whose opposite edges coincide on both axes counts as no place.
            return rect.right != rect.left || rect.bottom != rect.top;
        };
        // Follows the referents until one has a place or is no reference itself. If a referent is
        // missing or the chain is too long, other becomes null and the element keeps the rect it
        // has.
        for (uint32_t steps = 0; other && !hasPlace(other->rect) && other->type == Reference; steps++) {
            const UIPropertyRecord* const like = other->states.front().FindProperty(UIName("referent"));
            other = like && steps < LongestChain ? layout.FindElement(like->value) : nullptr;
        }
        if (other && other != &each) {
            // A depth of 0 counts as not told. An element with z 5 and no place gets the edges of
            // the other one but stays at 5.
            const uint16_t ownZ = each.rect.z;
            each.rect = other->rect;
            if (ownZ) each.rect.z = ownZ;
            // Each axis is treated separately: an element that only tells "down [ bottom ]" keeps
            // that, and takes its horizontal anchors from the other one.
            if (each.left == UIAnchor::SameEdge && each.right == UIAnchor::OtherEdge)
                each.left = other->left, each.right = other->right;
            if (each.top == UIAnchor::SameEdge && each.bottom == UIAnchor::OtherEdge)
                each.top = other->top, each.bottom = other->bottom;
        }
        for (UIStateDesc& state : each.states) {
            if (depth < LongestChain) TakePlaces(layout, state.children, depth + 1);
        }
    }
}

// Keeps a pointer into the document for CheckReferences, so the document has to live until that
// has run. A null node, from a keyword without a value, is ignored.
void LayoutReader::Refer(PFileNode* node, LayoutWords::Referred referred) {
    if (node) references.push_back({node, referred});
}

void LayoutReader::CheckReferences(const UILayout& layout) const {
    using LayoutWords::Referred;
    for (const auto& [node, referred] : references) {
        // roots holds the top level alone, while elements and states hold the names from all
        // levels, without telling whose they are. A state therefore passes if any element of the
        // layout has it.
        const LayoutWords::Words& known = referred == Referred::Root    ? roots
                                          : referred == Referred::State ? states
                                                                        : elements;
        const std::string word = WordIn(*node);
        if (std::ranges::any_of(known, [&](const std::string& each) { return LayoutWords::AreAlike(each, word); }))
            continue;
        ReportWord(*node,
                   referred == Referred::Root    ? "there is no element \"%s\" on the top level of this layout%s"
                   : referred == Referred::State ? "no element of this layout has a state \"%s\"%s"
                                                 : "this layout has no element \"%s\"%s",
                   LayoutWords::Advice(word, known));
    }
    // A frame consists of children, which lie over a text, are items of a list, and are not seen over a scene.
    for (const auto& [node, ownType, like] : framed) {
        // An element that is like another has the type found at the end of the chain. This can be
        // told only now, since that element may stand further down; the number of elements again
        // limits the steps in a circle.
        uint32_t type = ownType;
        const UIElementDesc* other = layout.FindElement(like);
        for (size_t steps = 0; other && type == Reference && steps < layout.elements.size(); steps++) {
            type = other->type;
            const UIPropertyRecord* const next = other->states.front().FindProperty(UIName("referent"));
            other = next ? layout.FindElement(next->value) : nullptr;
        }
        for (const char* const each : {"text", "listbox", "listboxmsize", "tree", "viewport"}) {
            if (type == UIName(each))
                node->ReportError("a %s cannot have a frame: give it to an element around it", PString(each));
        }
    }
}

// --- the element ----------------------------------------------------------------------------------------------------

void LayoutReader::ReadType(PFileNode& node, const Target& target) {
    const LayoutWords::Words kinds = LayoutWords::Kinds();
    const std::string word(node.GetChildString(0).AsView());
    target.element.type = UIName(word);
    if (std::ranges::none_of(kinds, [&](const std::string& each) { return LayoutWords::AreAlike(each, word); }))
        node.ReportError("no element is a \"%s\"%s", PString(word), PString(LayoutWords::Advice(word, kinds)));
}

void LayoutReader::ReadLike(PFileNode& node, const Target& target) {
    if (node.Parent()->FindChild("is")) node.ReportError("what an element is, the one that it is like tells alone");
    Refer(node.GetChild(0), LayoutWords::Referred::Root);
    target.element.type = Reference;
    // Only if "begins" has not set one already. When "begins" comes later it replaces the 0, so
    // their order does not matter.
    if (target.element.initialState == Stateless) target.element.initialState = 0;  // that of the other one
    // "like" is refused inside a named state, so this is the Stateless state, where the chains of
    // references are followed.
    target.State().properties.push_back(
        {UIName("referent"), UIPropertyRecord::Kind::Id, UIName(node.GetChildString(0).AsView()), {}});
}

void LayoutReader::ReadPlace(PFileNode& node, const Target& target) {
    if (node.ChildCount() != 4) return node.ReportError("a place has a left and an upper edge, a width and a height");
    // Right and bottom are the last pixels inside: at [ 10 20 100 50 ] gives 10, 20, 109 and 69.
    // The sums are made in 32 bits, so that one too large for int16_t can be noticed below before
    // it is narrowed.
    const int32_t left = NumberAt<int16_t>(node, 0), top = NumberAt<int16_t>(node, 1),
                  right = left + NumberAt<int16_t>(node, 2) - 1, bottom = top + NumberAt<int16_t>(node, 3) - 1;
    if (right > INT16_MAX || bottom > INT16_MAX) return node.ReportError("it ends beyond every screen");
    UIRectRecord& rect = target.state == Stateless ? target.element.rect : target.State().rect;
    rect.left = static_cast<int16_t>(left);
    rect.top = static_cast<int16_t>(top);
    rect.right = static_cast<int16_t>(right);
    rect.bottom = static_cast<int16_t>(bottom);
    // A state that has not told a depth takes that of the element, which is known by now because
    // "states" is read in the second pass.
    if (target.state != Stateless && rect.z == Behind) rect.z = target.element.rect.z;
}

void LayoutReader::ReadDepth(PFileNode& node, const Target& target) {
    (target.state == Stateless ? target.element.rect : target.State().rect).z = NumberAt<uint16_t>(node, 0);
}

void LayoutReader::ReadAcross(PFileNode& node, const Target& target) {
    ReadAnchors(node, Across, target.element.left, target.element.right);
}

void LayoutReader::ReadDown(PFileNode& node, const Target& target) {
    ReadAnchors(node, Down, target.element.top, target.element.bottom);
}

void LayoutReader::ReadFirstState(PFileNode& node, const Target& target) {
    target.element.initialState = UIName(node.GetChildString(0).AsView());
    Refer(node.GetChild(0), LayoutWords::Referred::State);
}

void LayoutReader::ReadStates(PFileNode& node, const Target& target) {
    for (const RefHandle<PFileNode>& each : node.Children()) {
        AddWord(states, WordIn(*each));
        // Refers to the same element under another state id. The call below creates the state at
        // once, so it exists even if its block is empty.
        const Target state{target.element, NameIn(*each)};
        (void)state.State();
        ReadBlock(*each, state);
    }
}

// --- its states -----------------------------------------------------------------------------------------------------

void LayoutReader::ReadFollow(PFileNode&, const Target& target) {
    target.State().flags |= UIStateDesc::ChildrenFollow;
}

void LayoutReader::ReadChildren(PFileNode& node, const Target& target) {
    // Children that are there already, from another block or from a frame, are taken along. New
    // ones are added behind them, and ReadElements can see which names are in use.
    std::vector<UIElementDesc> children = std::move(target.State().children);
    ReadElements(node, children);
    target.State().children = std::move(children);
}

void LayoutReader::ReadProperties(PFileNode& node, const Target& target) {
    using enum UIPropertyRecord::Kind;
    for (const RefHandle<PFileNode>& each : node.Children()) {
        const std::string word = WordIn(*each);
        const LayoutWords::Property known = LayoutWords::FindProperty(word);
        const bool isFlag = node.ValueIs("yes") || node.ValueIs("no");
        PFileNode* const value = each->GetChild(0);
        if (!known.keyword) {
            ReportWord(*each, "no element knows the property \"%s\"%s",
                       LayoutWords::Advice(word, LayoutWords::Properties()));
            continue;
        }
        // A switch may stand under "yes" or "no", any other property only under the keyword of its
        // kind.
        if (known.kind == Bool ? !isFlag : !node.ValueIs(known.keyword)) {
            each->ReportError("\"%s\" is told with \"%s\"", each->GetString(), PString(known.keyword));
            continue;
        }
        // From here on, value is not null for any property but a switch; the branches below depend
        // on that.
        if (!isFlag && !value) {
            each->ReportError("\"%s\" has no value", each->GetString());
            continue;
        }
        // The value starts as 1 for "yes" and 0 otherwise. For a switch that is final; numbers,
        // ids and tokens overwrite it.
        UIPropertyRecord record{NameIn(*each), known.kind, node.ValueIs("yes"), {}};
        if (known.kind == Int) {
            int32_t number = 0;
            if (!value->GetInt(number)) value->ReportError("\"%s\" is no whole number", value->GetString());
            // The bits are kept, so -1 is stored as 0xFFFFFFFF. Unlike NumberAt, this takes the
            // full range of an int32_t; text that is no number is reported and stored as 0.
            record.value = static_cast<uint32_t>(number);
        } else if (known.kind == Float) {
            // Stores the bits of the float and not a rounded number: 1.0 becomes 0x3F800000.
            record.value = std::bit_cast<uint32_t>(NumberAt<float>(*each, 0));
        } else if (known.kind == Id) {
            record.value = NameIn(*value);
            Refer(value, known.referred);
        } else if (known.kind == Token) {
            record.value = StringHashOfPString(value->GetString());
            if (!std::ranges::count(tokens, WordIn(*value)))
                ReportWord(*value, "the layout's texts have no \"%s\"%s", LayoutWords::Advice(WordIn(*value), tokens));
        } else if (known.kind == DataId) {
            record.value = IdOf(*value);
        } else if (known.kind == Text) {
            record.text = value->GetString();
        }
        // The first value stays. Other blocks of the same state are seen here as well, not just
        // this one.
        if (target.State().FindProperty(record.name)) {
            each->ReportError("\"%s\" is told twice", each->GetString());
        } else {
            target.State().properties.push_back(std::move(record));
        }
    }
}

// --- pictures -------------------------------------------------------------------------------------------------------

void LayoutReader::ReadImage(PFileNode& node, const Target& target) {
    UIMedia media;
    // Here the keyword itself is the medium, so the node is passed on directly. In a "media" block
    // each child is one.
    if (ReadMedium(node, media)) target.State().media.push_back(std::move(media));
}

void LayoutReader::ReadLook(PFileNode& node, const Target& target) {
    if (!KnowsLook(node)) return;
    const PString name = node.GetChildString(0);
    const UIRectRecord& rect = target.element.rect;
    const Size size{rect.right - rect.left + 1, rect.bottom - rect.top + 1};
    uint32_t ownWidth, ownHeight;
    // The "at" node is looked for as well, because a rect with equal edges still gives a size of 1
    // x 1 and so does not prove that a place was told.
    const bool hasPlace = node.Parent()->FindChild("at") && size.width > 0 && size.height > 0;
    // A look that has a size of its own needs no place; the two numbers are not used beyond this
    // test.
    if (!hasPlace && !looks->SizeOf(name.AsView(), ownWidth, ownHeight))
        return node.ReportError("a look needs the element's place: at [ left top width height ]");
    for (const std::string& state : StatesOf(name.AsView())) {
        const Target shown{target.element, state.empty() ? Stateless : UIName(state)};
        const DataID picture = PictureOf(name.AsView(), state, size);
        std::vector<UIMedia>& media = shown.State().media;
        // Goes in front of the media that the state already has, wherever "look" stands in the
        // block. A picture whose id is 0 is left out.
        if (picture) media.insert(media.begin(), UIMediaImage{.image = picture, .imageMode = image_mode::Blend});
    }
    BeginInFirstStateOf(name.AsView(), target.element);
}

// A single one without a name for a look that is always the same.
std::vector<std::string> LayoutReader::StatesOf(std::string_view look) const {
    // The result is never empty, so callers may use front(). An empty name in it stands for the
    // Stateless state.
    std::vector<std::string> names = looks ? looks->StatesOf(look) : std::vector<std::string>();
    if (names.empty()) names.emplace_back();
    return names;
}

// False, after telling it, when there is no such look.
bool LayoutReader::KnowsLook(PFileNode& node) {
    const std::string look(node.GetChildString(0).AsView());
    if (looks && looks->Has(look)) {
        // The states of a look count as states of the layout, so that "begins", "with" and "state"
        // may refer to them although no "states" block names them.
        for (std::string& each : looks->StatesOf(look))
            AddWord(states, std::move(each));
        return true;
    }
    node.ReportError("there is no look \"%s\"%s", PString(look),
                     PString(looks ? LayoutWords::Advice(look, looks->Names()) : ": the layout names no looks"));
    return false;
}

void LayoutReader::BeginInFirstStateOf(std::string_view look, UIElementDesc& element) const {
    const std::string first = StatesOf(look).front();
    // A state chosen by "begins" stays, and so does the 0 set by "like", since both were read in
    // the first pass.
    if (!first.empty() && element.initialState == Stateless) element.initialState = UIName(first);
}

DataID LayoutReader::PictureOf(std::string_view look, std::string_view state, Size size) {
    uint32_t width = 0, height = 0;
    const std::string stateName = Suffix(state);
    // A look with its own size has one picture per state, such as ui/button-hover. Any other is
    // drawn for the size of the element, which then is part of the name: ui/button-120x30-hover.
    // Elements of equal size thus share a picture.
    if (looks->SizeOf(look, width, height)) return maker.IdOf(looksName + "/" + std::string(look) + stateName);
    const std::string name =
        platform::Format("%s/%s-%dx%d%s", looksName, std::string(look), size.width, size.height, stateName);
    return maker.StoreShared(name, data_type::LocalSurface, [&] {
        auto surface = MakeRef<Surface>(data_type::LocalSurface);
        FillSurface(looks->Draw(look, state, static_cast<uint32_t>(size.width), static_cast<uint32_t>(size.height)),
                    *surface);
        return surface;
    });
}

// A look that grows with its element: "frame [ window 12 ]" cuts it into corners of 12 pixels, and sides and a middle
// that are repeated. They lie behind everything else in the element.
void LayoutReader::ReadFrame(PFileNode& node, const Target& target) {
    const PString look = node.GetChildString(0);
    const int32_t corner = NumberAt<int32_t>(node, 1, 16);
    const UIElementDesc& element = target.element;
    const UIRectRecord& rect = element.rect;
    if (!KnowsLook(node)) return;
    // The edges are inclusive, so the middle keeps at least one pixel: corners of 12 need an
    // element at least 25 wide and 25 high.
    if (corner < 0 || rect.right - rect.left < 2 * corner || rect.bottom - rect.top < 2 * corner)
        return node.ReportError("its element has no place, or is smaller than the frame's corners");
    const UIPropertyRecord* const like = target.State().FindProperty(UIName("referent"));
    // Whether this type may have a frame is checked in CheckReferences, as the element that this
    // one is like may not have been read yet.
    framed.push_back({&node, element.type, like ? like->value : 0});
    const bool isResized = IsResized(*node.Parent());
    const Cuts across(rect.right - rect.left + 1, corner, element.left, element.right, isResized),
        down(rect.bottom - rect.top + 1, corner, element.top, element.bottom, isResized);
    // For an element of 200 x 40 with corners of 12 that grows only sideways, the picture is 152 x
    // 40 and is cut into pieces 12, 128 and 12 wide. In the element they cover the columns 0 to
    // 11, 12 to 187 and 188 to 199.
    const Size whole{across.InPicture(across.count), down.InPicture(down.count)};
    for (int32_t i = 0; i < across.count * down.count; i++) {
        // Pieces are counted row by row: with three columns, piece 5 is the right one of the
        // second row.
        const int32_t x = i % across.count, y = i / across.count;
        const PixelRect cut{across.InPicture(x), down.InPicture(y), across.InPicture(x + 1), down.InPicture(y + 1)};
        if (cut.IsEmpty()) continue;  // without corners there is a middle alone
        UIElementDesc piece = NewElement(UIName(platform::Format("frame_%d", i)), "field");
        piece.rect = {static_cast<int16_t>(across.InElement(x)), static_cast<int16_t>(down.InElement(y)),
                      static_cast<int16_t>(across.InElement(x + 1) - 1),
                      static_cast<int16_t>(down.InElement(y + 1) - 1), Behind};
        across.Anchor(x, piece.left, piece.right);
        down.Anchor(y, piece.top, piece.bottom);
        piece.states.front().properties.push_back({UIName("mouse_invisible"), UIPropertyRecord::Kind::Bool, 1, {}});
        // The pieces enter the states of their element.
        for (const std::string& state : StatesOf(look.AsView())) {
            const uint32_t id = state.empty() ? Stateless : UIName(state);
            const DataID picture = PieceOf(look.AsView(), state, whole, cut);
            Target{piece, id}.State().media.push_back(UIMediaImage{.image = picture, .imageMode = image_mode::Blend});
            // A named state has to pass on to the pieces, which have a state with the same id and
            // their own picture for it.
            if (id != Stateless) Target{target.element, id}.State().flags |= UIStateDesc::ChildrenFollow;
        }
        target.State().children.push_back(std::move(piece));
    }
    BeginInFirstStateOf(look.AsView(), target.element);
}

DataID LayoutReader::PieceOf(std::string_view look, std::string_view state, Size whole, const PixelRect& piece) {
    // The name holds the size of the whole picture and not that of the element. Frames that grow
    // both ways and have equal corners therefore share their pieces, however large their elements
    // are.
    const std::string name = platform::Format("%s/%s-%dx%d-%d-%d%s", looksName, std::string(look), whole.width,
                                              whole.height, piece.left, piece.top, Suffix(state));
    return maker.StoreShared(name, data_type::LocalSurface, [&] {
        LookCanvas cut(static_cast<uint32_t>(piece.Width()), static_cast<uint32_t>(piece.Height()));
        // The whole look is drawn and shifted so that the piece begins at 0: for a piece that
        // starts at column 140, that column lands on column 0 of the canvas.
        cut.Put(looks->Draw(look, state, static_cast<uint32_t>(whole.width), static_cast<uint32_t>(whole.height)),
                -piece.left, -piece.top);
        auto surface = MakeRef<Surface>(data_type::LocalSurface);
        FillSurface(cut, *surface);
        return surface;
    });
}

// --- what a state plays ---------------------------------------------------------------------------------------------

void LayoutReader::ReadMedia(PFileNode& node, const Target& target) {
    for (const RefHandle<PFileNode>& each : node.Children()) {
        UIMedia media;
        if (ReadMedium(*each, media)) target.State().media.push_back(std::move(media));
    }
}

// Returns 0 after reporting a missing name. ReadTexts stops at that, while properties and media
// are stored with the 0.
uint32_t LayoutReader::IdOf(PFileNode& node) {
    const uint32_t id = maker.IdOf(node.GetString().AsView());
    if (!id) node.ReportError("\"%s\" is missing", node.GetString());
    return id;
}

// Returns false only when there is no first child or the word is unknown. A wrong number or a
// missing id is reported, but the medium is still made, so that one mistake does not hide others.
bool LayoutReader::ReadMedium(PFileNode& node, UIMedia& out) {
    PFileNode* const first = node.GetChild(0);
    if (!first) return node.ReportError("\"%s\" needs to know what", node.GetString()), false;
    // "copy" wins over "scale_alpha" if both are given, and Blend applies without either.
    const auto modeOf = [&node] {
        if (node.FindChild("copy")) return image_mode::Copy;
        return node.FindChild("scale_alpha") ? image_mode::ScaleAlpha : image_mode::Blend;
    };
    if (node.ValueIs("image")) {
        out = UIMediaImage{.image = IdOf(*first), .imageMode = modeOf()};
    } else if (node.ValueIs("second_image")) {
        out = UIMediaSecondImage{.image = IdOf(*first)};
    } else if (node.ValueIs("frames")) {
        UIMediaAnimation animation;
        animation.duration = NumberAt<float>(node, 0);
        animation.imageMode = image_mode::Blend;
        // The first child is the duration, so the pictures start at index 1.
        for (uint32_t i = 1; i < node.ChildCount(); i++)
            animation.frames.push_back(IdOf(*node.GetChild(i)));
        out = std::move(animation);
    } else if (node.ValueIs("pause")) {
        const float shortest = NumberAt<float>(node, 0);
        // With one number both limits are equal: pause [ 2 ] gives 2 and 2.
        out = UIMediaPause{shortest, NumberAt<float>(node, 1, shortest)};
    } else if (node.ValueIs("sound")) {
        out = UIMediaSound{IdOf(*first)};
    } else if (node.ValueIs("jump")) {
        out = UIMediaJump{NumberAt<uint32_t>(node, 0), NumberAt<float>(node, 1, 1)};
    } else if (node.ValueIs("message")) {
        out = UIMediaMessage{NameIn(*first), NumberAt<float>(node, 1, 1)};
    } else if (node.ValueIs("state")) {
        out = UIMediaState{NameIn(*first)};
        Refer(first, LayoutWords::Referred::State);
    } else if (node.ValueIs("movie")) {
        out = UIMediaMovie{NumberAt<int32_t>(node, 1), NumberAt<int32_t>(node, 2), first->GetString()};
    } else if (node.ValueIs("cursor")) {
        out = UIMediaCursor{IdOf(*first), NumberAt<uint32_t>(node, 1), NumberAt<uint32_t>(node, 2)};
    } else {
        return node.ReportError("\"%s\" cannot be played", node.GetString()), false;
    }
    return true;
}

// "enter [ fade [ 1 from [ 0 ] seconds [ 0.5 ] ] ]", "leave [ turn [ 0 90 0 seconds [ 1 ] with [ closed ] ] ]"
void LayoutReader::ReadTransitions(PFileNode& node, const Target& target) {
    for (const RefHandle<PFileNode>& each : node.Children()) {
        UITransition transition;
        transition.trigger = node.ValueIs("enter") ? UITransition::Trigger::Enter : UITransition::Trigger::Leave;
        const PFileNode *const with = each->FindChild("with"), *const seconds = each->FindChild("seconds"),
                               *const from = each->FindChild("from");
        // Without "with" the transition is for all states. "no_state" and "all_states" are names
        // with a meaning of their own and not states of an element, so they are not noted as
        // references.
        const bool isOfAll = !with || with->FindChild("no_state") || with->FindChild("all_states");
        if (!isOfAll) Refer(with->GetChild(0), LayoutWords::Referred::State);
        transition.otherState = with ? UIName(with->GetChildString(0).AsView()) : UIName("all_states");
        transition.duration = seconds ? static_cast<double>(NumberAt<float>(*seconds, 0)) : 0;
        if (each->ValueIs("fade")) {
            transition.kind = UITransition::Kind::Fade;
            transition.values[0] = std::bit_cast<uint32_t>(NumberAt<float>(*each, 0));
            if (from) {
                // The flag is needed because a start of 0 has the bits 0, which values[1] alone
                // could not tell from no start at all. In the example above, values[0] becomes
                // 0x3F800000, values[1] 0 and the duration 0.5.
                transition.flags = UITransition::FromStartAlpha;
                transition.values[1] = std::bit_cast<uint32_t>(NumberAt<float>(*from, 0));
            }
        } else if (each->ValueIs("turn")) {
            transition.kind = UITransition::Kind::Rotation;
            // Angles are whole numbers, unlike the alpha of a fade, which is stored as float bits.
            // A negative one keeps its bits, so -90 becomes 0xFFFFFFA6, and one left out is 0.
            for (uint32_t i = 0; i < 3; i++)
                transition.values[i] = static_cast<uint32_t>(NumberAt<int32_t>(*each, i));
        } else {
            each->ReportError("an element can \"fade\" or \"turn\"");
            continue;
        }
        target.State().transitions.push_back(transition);
    }
}
