#include "tools/datamaker/kinds/uilayout/LayoutReader.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "client/ui/layout/UIName.h"
#include "platform/Format.h"

using platform::PixelRect;
using platform::Size;

namespace {

constexpr uint32_t Stateless = UIName("stateless");
constexpr uint16_t Behind = 0xFFFF;

uint32_t NameIn(PFileNode& node) {
    return UIName(node.GetString().AsView());
}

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
        isNumber = node->GetInt(whole) && std::in_range<T>(whole) && whole >= INT16_MIN && whole <= UINT16_MAX;
        if (isNumber) return static_cast<T>(whole);
    }
    node->ReportError("\"%s\" is no number that fits here", node->GetString());
    return absent;
}

// Of a picture's name.
std::string Suffix(std::string_view state) {
    return state.empty() ? "" : "-" + std::string(state);
}

// How an element goes with the sides of its parent, along one axis.
struct Anchors {
    const char* name;
    UIAnchor first, last;
};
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

void ReadAnchors(const PFileNode& node, std::span<const Anchors> known, UIAnchor& first, UIAnchor& last) {
    const PString wanted = node.GetChildString(0);
    const auto found = std::ranges::find_if(known, [&](const Anchors& each) { return wanted == each.name; });
    if (found == known.end()) return node.ReportError("\"%s\" is no side", wanted);
    first = found->first;
    last = found->last;
}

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

    Cuts(int32_t elementSize, int32_t cornerSize, UIAnchor first, UIAnchor last)
        : size(elementSize), corner(cornerSize), count(first == last && first != UIAnchor::Middle ? 3 : 1) {}

    int32_t InElement(int32_t cut) const { return At(cut, size); }
    int32_t InPicture(int32_t cut) const { return At(cut, count == 1 ? size : 2 * corner + Repeated); }
    void Anchor(int32_t piece, UIAnchor& first, UIAnchor& last) const {
        const bool isLast = count == 3 && piece == 2, isFirst = count == 3 && piece == 0;
        first = isLast ? UIAnchor::OtherEdge : UIAnchor::SameEdge;
        last = isFirst ? UIAnchor::OtherEdge : UIAnchor::SameEdge;
    }

    const int32_t size, corner, count;

private:
    int32_t At(int32_t cut, int32_t whole) const {
        if (cut == 0 || cut == count) return cut == 0 ? 0 : whole;
        return cut == 1 ? corner : whole - corner;
    }
};

}  // namespace

// Another state of the same element may make the list longer, so it is looked up for each use.
UIStateDesc& LayoutReader::Target::State() const {
    const auto found = std::ranges::find(element.states, state, &UIStateDesc::id);
    if (found != element.states.end()) return *found;
    UIStateDesc& made = element.states.emplace_back();
    made.id = state;
    return made;
}

const LayoutReader::KeywordRow LayoutReader::keywords[] = {
    {"is", &LayoutReader::ReadType, true},
    {"like", &LayoutReader::ReadLike, true},
    {"across", &LayoutReader::ReadAcross, true},
    {"down", &LayoutReader::ReadDown, true},
    {"begins", &LayoutReader::ReadFirstState, true},
    {"states", &LayoutReader::ReadStates, true},
    {"look", &LayoutReader::ReadLook, true},
    {"frame", &LayoutReader::ReadFrame, true},
    {"at", &LayoutReader::ReadPlace, false},
    {"z", &LayoutReader::ReadDepth, false},
    {"children", &LayoutReader::ReadChildren, false},
    {"children_follow", &LayoutReader::ReadFollow, false},
    {"image", &LayoutReader::ReadImage, false},
    {"media", &LayoutReader::ReadMedia, false},
    {"enter", &LayoutReader::ReadTransitions, false},
    {"leave", &LayoutReader::ReadTransitions, false},
    {"yes", &LayoutReader::ReadProperties, false},
    {"no", &LayoutReader::ReadProperties, false},
    {"int", &LayoutReader::ReadProperties, false},
    {"float", &LayoutReader::ReadProperties, false},
    {"id", &LayoutReader::ReadProperties, false},
    {"token", &LayoutReader::ReadProperties, false},
    {"data", &LayoutReader::ReadProperties, false},
    {"text", &LayoutReader::ReadProperties, false},
};

void LayoutReader::Read(const PFileNode& document, UILayout& layout) {
    for (const RefHandle<PFileNode>& node : document.Children()) {
        if (node->ValueIs("screen")) {
            layout.designWidth = NumberAt<uint16_t>(*node, 0);
            layout.designHeight = NumberAt<uint16_t>(*node, 1);
        } else if (node->ValueIs("texts")) {
            layout.stringTable = maker.IdOf(node->GetChildString(0).AsView());
        } else if (node->ValueIs("looks")) {
            looksName = node->GetChildString(0).AsView();
            looks = FindLooks(maker, looksName);
        } else if (node->ValueIs("elements")) {
            ReadElements(*node, layout.elements);
        } else {
            node->ReportError("\"%s\" has no meaning here", node->GetString());
        }
    }
    if (layout.designWidth == 0 || layout.designHeight == 0)
        document.ReportError("a layout tells for which screen it is made: screen [ 1024 768 ]");
}

void LayoutReader::ReadElements(const PFileNode& block, std::vector<UIElementDesc>& out) {
    for (const RefHandle<PFileNode>& node : block.Children()) {
        const uint32_t id = NameIn(*node);
        if (std::ranges::find(out, id, &UIElementDesc::id) != out.end()) {
            node->ReportError("there is a \"%s\" here already", node->GetString());
            continue;
        }
        UIElementDesc made = NewElement(id, "field");
        ReadBlock(*node, {made, Stateless});
        out.push_back(std::move(made));
    }
}

void LayoutReader::ReadBlock(const PFileNode& block, const Target& target) {
    for (const RefHandle<PFileNode>& node : block.Children()) {
        const auto row =
            std::ranges::find_if(keywords, [&](const KeywordRow& each) { return node->ValueIs(each.name); });
        if (row == std::end(keywords) || (row->isOfElement && target.state != Stateless)) {
            node->ReportError("\"%s\" has no meaning here", node->GetString());
        } else {
            (this->*row->read)(*node, target);
        }
    }
}

// --- the element ----------------------------------------------------------------------------------------------------

void LayoutReader::ReadType(PFileNode& node, const Target& target) {
    target.element.type = UIName(node.GetChildString(0).AsView());
}

void LayoutReader::ReadLike(PFileNode& node, const Target& target) {
    target.element.type = UIName("reference");
    target.element.initialState = 0;  // that of the other one
    target.State().properties.push_back(
        {UIName("referent"), UIPropertyRecord::Kind::Id, UIName(node.GetChildString(0).AsView()), {}});
}

void LayoutReader::ReadPlace(PFileNode& node, const Target& target) {
    if (node.ChildCount() != 4) return node.ReportError("a place has a left and an upper edge, a width and a height");
    const int32_t left = NumberAt<int16_t>(node, 0), top = NumberAt<int16_t>(node, 1),
                  right = left + NumberAt<int16_t>(node, 2) - 1, bottom = top + NumberAt<int16_t>(node, 3) - 1;
    if (right > INT16_MAX || bottom > INT16_MAX) return node.ReportError("it ends beyond every screen");
    UIRectRecord& rect = target.state == Stateless ? target.element.rect : target.State().rect;
    rect.left = static_cast<int16_t>(left);
    rect.top = static_cast<int16_t>(top);
    rect.right = static_cast<int16_t>(right);
    rect.bottom = static_cast<int16_t>(bottom);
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
}

void LayoutReader::ReadStates(PFileNode& node, const Target& target) {
    for (const RefHandle<PFileNode>& each : node.Children()) {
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
    std::vector<UIElementDesc> children = std::move(target.State().children);
    ReadElements(node, children);
    target.State().children = std::move(children);
}

void LayoutReader::ReadProperties(PFileNode& node, const Target& target) {
    using enum UIPropertyRecord::Kind;
    for (const RefHandle<PFileNode>& each : node.Children()) {
        UIPropertyRecord record{NameIn(*each), Bool, 0, {}};
        PFileNode* const value = each->GetChild(0);
        if (node.ValueIs("yes") || node.ValueIs("no")) {
            record.value = node.ValueIs("yes");
        } else if (!value) {
            each->ReportError("\"%s\" has no value", each->GetString());
        } else if (node.ValueIs("int")) {
            int32_t number = 0;
            if (!value->GetInt(number)) value->ReportError("\"%s\" is no whole number", value->GetString());
            record.kind = Int;
            record.value = static_cast<uint32_t>(number);
        } else if (node.ValueIs("float")) {
            record.kind = Float;
            record.value = std::bit_cast<uint32_t>(NumberAt<float>(*each, 0));
        } else if (node.ValueIs("id")) {
            record.kind = Id;
            record.value = NameIn(*value);
        } else if (node.ValueIs("token")) {
            record.kind = Token;
            record.value = StringHashOfPString(value->GetString());
        } else if (node.ValueIs("data")) {
            record.kind = DataId;
            record.value = IdOf(*value);
        } else {
            record.kind = Text;
            record.text = value->GetString();
        }
        target.State().properties.push_back(std::move(record));
    }
}

// --- pictures -------------------------------------------------------------------------------------------------------

void LayoutReader::ReadImage(PFileNode& node, const Target& target) {
    UIMedia media;
    if (ReadMedium(node, media)) target.State().media.push_back(std::move(media));
}

void LayoutReader::ReadLook(PFileNode& node, const Target& target) {
    const PString name = node.GetChildString(0);
    const UIRectRecord& rect = target.element.rect;
    const Size size{rect.right - rect.left + 1, rect.bottom - rect.top + 1};
    for (const std::string& state : StatesOf(name.AsView())) {
        const Target shown{target.element, state.empty() ? Stateless : UIName(state)};
        const DataID picture = PictureOf(node, name.AsView(), state, size);
        std::vector<UIMedia>& media = shown.State().media;
        if (picture) media.insert(media.begin(), UIMediaImage{.image = picture, .imageMode = image_mode::Blend});
    }
    BeginInFirstStateOf(name.AsView(), target.element);
}

// A single one without a name for a look that is always the same.
std::vector<std::string> LayoutReader::StatesOf(std::string_view look) const {
    std::vector<std::string> states = looks ? looks->StatesOf(look) : std::vector<std::string>();
    if (states.empty()) states.emplace_back();
    return states;
}

void LayoutReader::BeginInFirstStateOf(std::string_view look, UIElementDesc& element) const {
    const std::string first = StatesOf(look).front();
    if (!first.empty() && element.initialState == Stateless) element.initialState = UIName(first);
}

DataID LayoutReader::PictureOf(PFileNode& node, std::string_view look, std::string_view state, Size size) {
    uint32_t width = 0, height = 0;
    if (!looks || !looks->Has(look)) return node.ReportError("there is no look \"%s\"", PString(look)), 0;
    const std::string stateName = Suffix(state);
    if (looks->SizeOf(look, width, height)) return maker.IdOf(looksName + "/" + std::string(look) + stateName);
    if (size.width <= 0 || size.height <= 0) return node.ReportError("a look needs the element's place before it"), 0;
    const std::string name =
        platform::Format("%s/%s-%dx%d%s", looksName, std::string(look), size.width, size.height, stateName);
    return maker.StoreShared(name, data_type::LocalSurface, [&] {
        auto surface = MakeRef<Surface>(data_type::LocalSurface);
        FillSurface(looks->Draw(look, state, static_cast<uint32_t>(size.width), static_cast<uint32_t>(size.height)),
                    *surface);
        return surface;
    });
}

// A look that grows with its element: "frame [ window 12 ]" cuts it into corners of 12 pixels, and sides and a middle that
// are repeated. They lie behind everything else in the element.
void LayoutReader::ReadFrame(PFileNode& node, const Target& target) {
    const PString look = node.GetChildString(0);
    const int32_t corner = NumberAt<int32_t>(node, 1, 16);
    const UIElementDesc& element = target.element;
    const UIRectRecord& rect = element.rect;
    if (!looks || !looks->Has(look.AsView())) return node.ReportError("there is no look \"%s\"", look);
    if (rect.right - rect.left < 2 * corner || rect.bottom - rect.top < 2 * corner)
        return node.ReportError("its element has no place yet, or is too small");
    const Cuts across(rect.right - rect.left + 1, corner, element.left, element.right),
        down(rect.bottom - rect.top + 1, corner, element.top, element.bottom);
    const Size whole{across.InPicture(across.count), down.InPicture(down.count)};
    for (int32_t i = 0; i < across.count * down.count; i++) {
        const int32_t x = i % across.count, y = i / across.count;
        UIElementDesc piece = NewElement(UIName(platform::Format("frame_%d", i)), "field");
        piece.rect = {static_cast<int16_t>(across.InElement(x)), static_cast<int16_t>(down.InElement(y)),
                      static_cast<int16_t>(across.InElement(x + 1) - 1),
                      static_cast<int16_t>(down.InElement(y + 1) - 1), Behind};
        across.Anchor(x, piece.left, piece.right);
        down.Anchor(y, piece.top, piece.bottom);
        piece.states.front().properties.push_back({UIName("mouse_invisible"), UIPropertyRecord::Kind::Bool, 1, {}});
        const PixelRect cut{across.InPicture(x), down.InPicture(y), across.InPicture(x + 1), down.InPicture(y + 1)};
        // The pieces enter the states of their element.
        for (const std::string& state : StatesOf(look.AsView())) {
            const uint32_t id = state.empty() ? Stateless : UIName(state);
            const DataID picture = PieceOf(look.AsView(), state, whole, cut);
            Target{piece, id}.State().media.push_back(UIMediaImage{.image = picture, .imageMode = image_mode::Blend});
            if (id != Stateless) Target{target.element, id}.State().flags |= UIStateDesc::ChildrenFollow;
        }
        target.State().children.push_back(std::move(piece));
    }
    BeginInFirstStateOf(look.AsView(), target.element);
}

DataID LayoutReader::PieceOf(std::string_view look, std::string_view state, Size whole, const PixelRect& piece) {
    const std::string name = platform::Format("%s/%s-%dx%d-%d-%d%s", looksName, std::string(look), whole.width,
                                              whole.height, piece.left, piece.top, Suffix(state));
    return maker.StoreShared(name, data_type::LocalSurface, [&] {
        LookCanvas cut(static_cast<uint32_t>(piece.Width()), static_cast<uint32_t>(piece.Height()));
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

bool LayoutReader::ReadMedium(PFileNode& node, UIMedia& out) {
    PFileNode* const first = node.GetChild(0);
    if (!first) return node.ReportError("\"%s\" needs to know what", node.GetString()), false;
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
        for (uint32_t i = 1; i < node.ChildCount(); i++)
            animation.frames.push_back(IdOf(*node.GetChild(i)));
        out = std::move(animation);
    } else if (node.ValueIs("pause")) {
        const float shortest = NumberAt<float>(node, 0);
        out = UIMediaPause{shortest, NumberAt<float>(node, 1, shortest)};
    } else if (node.ValueIs("sound")) {
        out = UIMediaSound{IdOf(*first)};
    } else if (node.ValueIs("jump")) {
        out = UIMediaJump{NumberAt<uint32_t>(node, 0), NumberAt<float>(node, 1, 1)};
    } else if (node.ValueIs("message")) {
        out = UIMediaMessage{NameIn(*first), NumberAt<float>(node, 1, 1)};
    } else if (node.ValueIs("state")) {
        out = UIMediaState{NameIn(*first)};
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
        transition.otherState = with ? UIName(with->GetChildString(0).AsView()) : UIName("all_states");
        transition.duration = seconds ? static_cast<double>(NumberAt<float>(*seconds, 0)) : 0;
        if (each->ValueIs("fade")) {
            transition.kind = UITransition::Kind::Fade;
            transition.values[0] = std::bit_cast<uint32_t>(NumberAt<float>(*each, 0));
            if (from) {
                transition.flags = UITransition::FromStartAlpha;
                transition.values[1] = std::bit_cast<uint32_t>(NumberAt<float>(*from, 0));
            }
        } else if (each->ValueIs("turn")) {
            transition.kind = UITransition::Kind::Rotation;
            for (uint32_t i = 0; i < 3; i++)
                transition.values[i] = static_cast<uint32_t>(NumberAt<int32_t>(*each, i));
        } else {
            each->ReportError("an element can \"fade\" or \"turn\"");
            continue;
        }
        target.State().transitions.push_back(transition);
    }
}
