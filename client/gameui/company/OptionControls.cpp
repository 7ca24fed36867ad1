/*
 * Turns what the player does to a box, a slider or a menu into a shown value that waits beside the
 * stored one. A message from an element must first pass IsOwn; then TellShown puts the shown value
 * into an option of its own, and TellChange hands that to Preferences and to the page. The
 * control's option keeps its old value until Commit, and ShowValue and ShowDefault only move what
 * is on the screen. A section passes these calls on to its children, whose elements it puts into
 * its list when it opens and takes out when it shuts.
 */
#include "client/gameui/company/OptionControls.h"

#include <algorithm>
#include <cmath>

#include "client/ui/UITexts.h"
#include "client/ui/elements/UIScrollControls.h"
#include "core/ids/Layouts.h"

namespace {

constexpr UIName LabelText("OptionText"), CheckboxButton("CheckboxButton"), SliderBar("SliderBar"),
    SliderLeft("SliderLeft"), SliderRight("SliderRight"), DropDownMenu("DropDownMenu"), TreeHeader("TreeHeader"),
    TreeList("TreeList"), TreeTitle("TreeTitle");
constexpr uint32_t HighlightChange = UIName("highlight_state_change"), Highlight = UIName("highlight");

}  // namespace

// --- what all have in common ----------------------------------------------------------------------------------------

OptionControl::OptionControl(OptionsHost& page, UIName templateName)
    : UIPanelController(static_cast<UIController&>(page)),
      host(page),
      element(CreateElementFromLayout(layout::Toolbar, templateName)) {}

// The manager can be gone before the control is; then there is nobody left to destroy the element.
OptionControl::~OptionControl() {
    if (element && UIManager::Get()) UIManager::Get()->DestroyElement(element);
}

// The token is kept even if the template has no text part, so GetLabelToken still answers. A
// tooltip token of 0 sets an empty text and turns the tooltip off.
void OptionControl::SetLabel(uint32_t table, uint32_t token, uint32_t tooltipToken) {
    labelToken = token;
    UIElement* const text = Part(LabelText);
    if (!text) return;
    StringInfo label, tooltip;
    label.Set(token, table);
    text->SetText(label);
    if (tooltipToken) tooltip.Set(tooltipToken, table);
    element->SetTooltipText(tooltip);
    element->SetBoolProperty(ui_property::TooltipsOn, tooltipToken != 0);
}

// For "ID_Sound" the tooltip is looked up as "ID_Sound_Help". If there is no valid text of that
// name, 0 is passed on, and SetLabel turns the tooltip off.
void OptionControl::SetLabelToken(const char* name) {
    const PString help = PString::Concat(name, "_Help");
    StringInfo tooltip;
    tooltip.Set(StringHash(help.Text()), string_table::Interface);
    SetLabel(string_table::Interface, StringHash(name), tooltip.IsValid() ? tooltip.GetToken() : 0);
}

// Climbs from the sender through its parents until it meets this control's root. Controls from one
// template share their element names, so the id in a message cannot tell them apart. A null
// sender, or a control without an element, gives false.
bool OptionControl::IsOwn(const UIElement* sender) const {
    const UIElement* each = sender;
    while (each && each != element)
        each = each->GetParent();
    return each && each == element;
}

// An option with key 0 is not announced to Preferences, but the page hears of the change either
// way and can update its buttons.
void OptionControl::TellChange(const Option& changed) {
    Preferences* const preferences = Preferences::GetInstance();
    if (preferences && changed.Key()) preferences->AnnounceOption(changed);
    host.OnControlChanged();
}

// --- a box to tick --------------------------------------------------------------------------------------------------

OptionCheckbox::OptionCheckbox(OptionsHost& page)
    : TypedOptionControl(page, UIName("OptionCheckbox")), box(Part(CheckboxButton)) {
    ListenToElement(CheckboxButton, HighlightChange);
}

bool OptionCheckbox::GetShown() const {
    return box && box->GetProperty(ui_property::Highlighted);
}

void OptionCheckbox::Show(const bool& value) {
    if (box) box->SetBoolProperty(ui_property::Highlighted, value);
}

void OptionCheckbox::OnElementMessage(uint32_t, UIElement* sender, uint32_t, uintptr_t) {
    if (IsOwn(sender)) TellShown();
}

// --- a slider -------------------------------------------------------------------------------------------------------

OptionSlider::OptionSlider(OptionsHost& page) : TypedOptionControl(page, UIName("OptionSlider")), bar(Part(SliderBar)) {
    ListenToElement(SliderBar, ui_scroll::NewPosition);
    for (const UIName arrow : {SliderLeft, SliderRight}) {
        ListenToElement(arrow, ui_message::MousePressTop);
        ListenToElement(arrow, ui_message::MousePress);
    }
}

// The bar's position is a fraction of the range: from 20 to 60, a position of 0.25 gives 20 + 40 *
// 0.25 = 30. Without a bar the stored value comes back, so the slider never counts as modified.
float OptionSlider::GetShown() const {
    float least = 0, most = 0;
    option.GetRange(least, most);
    return bar ? least + (most - least) * bar->GetFloatProperty(ui_scroll::Position[0]) : option.GetValue();
}

// The bar has only so many places.
bool OptionSlider::IsModified() const {
    // A stored 0.5 that reads back from the bar as 0.504 is no change. Commit asks this too, and
    // so leaves the exact stored value alone. The limit is in the option's own units, not in parts
    // of the bar.
    return std::abs(GetShown() - option.GetValue()) >= 0.01f;
}

// Whoever followed the slider goes back with it.
void OptionSlider::ShowValue() {
    // Has to be asked before the bar moves back, for afterwards shown and stored agree.
    const bool wasModified = IsModified();
    TypedOptionControl::ShowValue();
    if (wasModified) TellChange(option);
}

// The reverse of GetShown: in a range from 10 to 50, 20 puts the bar at 0.25, and 60 is cut to 50
// and puts it at 1. A range without width is left out, as it would divide by zero.
void OptionSlider::Show(const float& value) {
    float least = 0, most = 0;
    option.GetRange(least, most);
    if (bar && least < most)
        bar->SetFloatProperty(ui_scroll::Position[0], (std::clamp(value, least, most) - least) / (most - least));
}

void OptionSlider::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) {
    constexpr float Step = 0.1f;
    if (!IsOwn(sender) || ui_action::IsWheel(data)) return;
    if (message == ui_message::MousePress && data) return;  // a button says so twice of a click, once of a key
    if (elementId != SliderBar) {
        float least = 0, most = 0;
        option.GetRange(least, most);
        // An arrow moves by a tenth of the range: from 0 to 50, the right one takes 25 to 30. Show
        // stops it at the ends. The bar itself needs no such step, since it has already moved when
        // its message comes.
        Show(GetShown() + (most - least) * (elementId == SliderLeft ? -Step : Step));
    }
    TellShown();
}

// --- a choice -------------------------------------------------------------------------------------------------------

OptionDropDown::OptionDropDown(OptionsHost& page)
    : TypedOptionControl(page, UIName("OptionDropDown")), menu(dynamic_cast<UIMenu*>(Part(DropDownMenu))) {
    for (const uint32_t message : {ui_list::NewSelection, ui_message::Opened, ui_message::Closed})
        ListenToElement(DropDownMenu, message);
}

// Keys stay sorted, and the entry at an index of the menu belongs to the key at the same index.
// With 1, 3 and 5 there, a 4 goes to place 2 in both. GetShown and Show rely on this.
void OptionDropDown::AddEntry(uint32_t key, const StringInfo& text) {
    const auto place = std::ranges::upper_bound(keys, key);
    if (menu) menu->AddTextItem(text, static_cast<int32_t>(place - keys.begin()));
    keys.insert(place, key);
}

void OptionDropDown::AddChoice(uint32_t key, const char* token) {
    option.AddChoiceText(key, {string_table::Interface, StringHash(token), {}});
    AddEntry(key, InterfaceText(token));
}

bool OptionDropDown::ApplyOption(const Option& registered) {
    // Checked before anything is cleared, so an option of another type leaves the entries as they
    // were, and the cast below holds.
    if (registered.GetTypeId() != option.GetTypeId()) return false;
    if (menu) menu->Clear();
    keys.clear();
    HashTable<uint32_t, TextReference> texts(32);
    static_cast<const ChoiceOption&>(registered).CopyChoiceTexts(texts);
    for (const auto& each : texts)
        AddEntry(each.key, StringInfo(each.value));
    // Comes last because it ends in ShowValue, which can select only a key that already has an
    // entry. The order in which the table gave the texts does not matter, as AddEntry sorts them.
    return TypedOptionControl::ApplyOption(registered);
}

// With nothing selected the stored value counts as shown, so an empty menu is not taken for a
// change.
uint32_t OptionDropDown::GetShown() const {
    const int32_t index = menu ? menu->GetSelectedIndex() : -1;
    return index >= 0 && static_cast<size_t>(index) < keys.size() ? keys[static_cast<size_t>(index)]
                                                                  : option.GetValue();
}

// One that no entry has changes nothing.
void OptionDropDown::Show(const uint32_t& key) {
    const auto found = std::ranges::find(keys, key);
    if (menu && found != keys.end()) menu->SelectIndex(static_cast<int32_t>(found - keys.begin()));
}

void OptionDropDown::OnElementMessage(uint32_t, UIElement* sender, uint32_t message, uintptr_t) {
    if (!IsOwn(sender)) return;
    if (message == ui_list::NewSelection) return TellShown();
    // While the menu is open, its entries lie where the tooltip would.
    const bool isClosed = message == ui_message::Closed;
    // Opening turns the tooltip off; closing turns it on again only if SetLabel gave it a text.
    GetElement()->SetBoolProperty(ui_property::TooltipsOn, isClosed && GetElement()->GetTooltipText().IsValid());
}

// --- a section ------------------------------------------------------------------------------------------------------

OptionTree::OptionTree(OptionsHost& page, const char* title)
    : OptionControl(page, UIName("OptionTree")), header(Part(TreeHeader)) {
    UIElement* const found = Part(TreeList);
    list = found ? found->AsListBox() : nullptr;
    if (UIElement* const text = Part(TreeTitle)) text->SetText(InterfaceText(title));
    ListenToElement(TreeHeader, ui_message::MouseReleaseOn);
}

// The children's elements must leave the list first, because each control destroys its element
// when it goes.
void OptionTree::ClearChildren() {
    Expand(false);
    children.clear();
}

// Asking for the state it already has does nothing, so no element is added twice. Add controls
// while the section is shut, since only opening it puts their elements into the list. A header of
// 20 with three children of 18 makes a list of 54 and a section of 74; shut, the list has 0 and
// the section 20.
void OptionTree::Expand(bool on) {
    if (!list || !header || !GetElement() || on == isExpanded) return;
    isExpanded = on;
    header->SetBoolProperty(ui_property::Highlighted, on);
    int32_t height = 0;
    for (const auto& each : children) {
        UIElement* const item = each->GetElement();
        if (!item) continue;
        if (on) {
            list->AddItemNoLayout(item);
            height += item->GetHeight();
        } else {
            list->RemoveItem(item);
        }
    }
    GetElement()->SetSize(GetElement()->GetWidth(), header->GetHeight() + height);  // puts the list where it began
    list->SetSize(list->GetWidth(), height);
    list->EndBatch();
}

// Only a click tells the page. Code that calls Expand itself has to see to the page's layout.
void OptionTree::OnElementMessage(uint32_t, UIElement* sender, uint32_t, uintptr_t) {
    if (!IsOwn(sender)) return;
    Expand(!isExpanded);
    host.OnSectionToggled();
}

// Goes to all children, as each compares the key and type with its own option and ignores what is
// not meant for it.
void OptionTree::SetElementFromOption(const Option& announced) {
    for (const auto& each : children)
        each->SetElementFromOption(announced);
}
// One changed child is enough; a section without children is never modified.
bool OptionTree::IsModified() const {
    return std::ranges::any_of(children, [](const auto& each) { return each->IsModified(); });
}
void OptionTree::Commit() {
    for (const auto& each : children)
        each->Commit();
}
// A slider that was modified also announces its stored value here, so the page can hear of changes
// while this loop runs.
void OptionTree::ShowValue() {
    for (const auto& each : children)
        each->ShowValue();
}
// Nothing is stored yet: a default that differs from the stored value counts as a change until
// Commit.
void OptionTree::ShowDefault() {
    for (const auto& each : children)
        each->ShowDefault();
}
