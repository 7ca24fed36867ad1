/*
 * Lets the player rebind keys in a working copy, rows, and writes it to his key maps on request. A
 * click in the list sets selected; the next key told by OnKeyCapture goes into that slot through
 * ApplyKey, after a question if another slot has it already. Buttons come through OnElementMessage
 * to Press. Steps that need a yes are stored by Ask as onYes and run from OnPopupAnswered, and
 * while question is not 0 both keys and buttons are held off. FillList reads rows anew from the
 * input manager; isModified tells whether there is something to save or undo.
 */
#include "client/gameui/shell/KeyboardScreen.h"

#include <algorithm>
#include <set>
#include <utility>

#include "client/data/FetchData.h"
#include "client/events/GameEventRegistry.h"
#include "client/gameui/common/KeyName.h"
#include "client/gameui/shell/ShellNames.h"
#include "client/input/DirectInputManager.h"
#include "client/input/InputActionDispatcher.h"
#include "client/input/InputCodes.h"
#include "client/input/PlayerKeyMaps.h"
#include "client/ui/UIScreenManager.h"
#include "client/ui/elements/UIListBox.h"
#include "core/ids/KeyMaps.h"
#include "core/ids/Layouts.h"
#include "core/ids/Maps.h"

namespace {

constexpr UIName KeyboardField("KeyboardField"), KeyList("list_box"), ActionItem("action_box_item"),
    KeyItem("key_box_item");
constexpr uint32_t KeyboardErrorText = UIName("ErrorText"), SaveButton = UIName("save_button"),
                   ClearButton = UIName("clear_button"), ClearAllButton = UIName("clear_all_button"),
                   UndoButton = UIName("undo_button"), KeyboardQuitButton = UIName("quit_button");
constexpr int32_t ItemsOfRow = 3;

// The sets of keys that one can choose, each of three key maps.
struct Preset {
    uint32_t button;
    uint32_t maps[KeyMapKinds];
};
// KindOf serves as the index into maps, so the three IDs of a preset stand in the order plain,
// Shift, Control. The first preset has to stay first: IsReserved and Save take Presets[0] for the
// usual keys.
constexpr Preset Presets[] = {
    {UIName("restore_button"), {key_map::Main, key_map::Shift, key_map::Control}},
    {UIName("restore_zib_button"), {0x4100000D, 0x4100000F, 0x4100000E}},
    {UIName("restore_qd_button"), {0x4100000A, 0x4100000C, 0x4100000B}},
    {UIName("restore_vy_button"), {0x41000004, 0x41000006, 0x41000005}},
    {UIName("restore_murk_button"), {0x41000007, 0x41000009, 0x41000008}},
};

// Left and right are the same.
KeyMapKind KindOf(const KeyBinding& key) {
    switch (key.modifierCode) {
        case input_code::LeftShift:
        case input_code::RightShift: return KeyMapKind::Shift;
        case input_code::LeftControl:
        case input_code::RightControl: return KeyMapKind::Control;
        default: return KeyMapKind::Plain;
    }
}

// Compares kinds, not modifier codes: F with left Shift is the same as F with right Shift, but not
// the same as F alone.
bool IsSameKey(const KeyBinding& a, const KeyBinding& b) {
    return a.inputCode == b.inputCode && KindOf(a) == KindOf(b);
}

StringInfo KeyText(const KeyBinding& key) {
    const wpstring name = NameOfKey(key.inputCode);
    if (name.IsEmpty()) return LiteralText();
    StringInfo text = InterfaceText(key.modifierCode ? "ID_Keyboard_key_meta" : "ID_Keyboard_key");
    text.SetVariableLiteral(StringHash("key"), name);
    if (key.modifierCode) text.SetVariableLiteral(StringHash("key2"), NameOfKey(key.modifierCode));
    return text;
}

// Empty for reserved ones.
wpstring NameOfAction(uint32_t action) {
    wpstring first, second;
    const InputActionDispatcher* const input = InputActionDispatcher::Get();
    return input && input->GetActionNames(action, first, second) ? first : wpstring();
}

DynArray<KeyBinding> BindingsOf(uint32_t action) {
    DynArray<KeyBinding> bindings;
    if (const DirectInputManager* const input = GetInputManager()) (void)input->GetBindings(action, bindings);
    return bindings;
}

}  // namespace

KeyboardScreen::KeyboardScreen(UIScreenManager& screens) : UIScreen(screens) {
    field = FindElement(layout::Keyboard, KeyboardField);
    UIElement* const listed = field ? field->NeedDescendant(KeyList) : nullptr;
    list = listed ? listed->AsListBox() : nullptr;
    ListenToElement(KeyList, ui_list::NewSelection);
    for (const uint32_t each : {SaveButton, ClearButton, ClearAllButton, UndoButton, KeyboardQuitButton})
        ListenToElement(each, MouseReleaseOn);
    for (const Preset& each : Presets)
        ListenToElement(each.button, MouseReleaseOn);
    ListenToMessage(ui_notice::ActionPressed);
    GameEventRegistry::Listen(*this, game_event::PopupAnswered);
    // The destructor has to take the listener away again, or the manager would keep calling a
    // screen that is gone.
    if (DirectInputManager* const input = GetInputManager()) input->AddListener(*this, input_interest::Capture);
    FillList();
}

KeyboardScreen::~KeyboardScreen() {
    if (DirectInputManager* const input = GetInputManager()) input->RemoveListener(*this, input_interest::Capture);
}

// --- the list -------------------------------------------------------------------------------------------------------

void KeyboardScreen::FillList() {
    rows.clear();
    selected = -1;
    replaced = nullptr;
    if (const RefHandle<EnumMapper> actions = FetchActionNames()) {
        std::set<uint32_t> seen;
        actions->ForEach([&](uint32_t action, const PString&) {
            const wpstring name = NameOfAction(action);
            if (name.IsEmpty() || !seen.insert(action).second) return;
            Row& row = rows.emplace_back(Row{action, name, {}});
            const DynArray<KeyBinding> bindings = BindingsOf(action);
            // Two keys at most; a third binding is not shown here, but Save looks for it among the
            // live bindings. Slots without one keep code 0.
            std::copy_n(bindings.begin(), std::min<size_t>(bindings.Count(), KeysOfAction), row.keys);
        });
    }
    if (list) {
        list->Flush();
        for (size_t i = 0; i < rows.size(); i++) {
            for (const UIName& each : {ActionItem, KeyItem, KeyItem})
                (void)list->AddItemNoLayout(CreateElementFromLayout(layout::Keyboard, each));
            if (UIElement* const item = list->GetItem(static_cast<int32_t>(i) * ItemsOfRow))
                item->SetText(LiteralText(rows[i].name));
            for (uint32_t key = 0; key < KeysOfAction; key++)
                ShowKey(i, key);
        }
        list->EndBatch();
    }
    // Also clears the message and sets the buttons by isModified, so callers have to set that
    // before.
    Select(-1);
}

void KeyboardScreen::ShowKey(size_t row, uint32_t key) const {
    // Row 2, key 1 gives 2 * 3 + 1 + 1 = 8; the first 1 steps over the item with the action's
    // name.
    const int32_t index = static_cast<int32_t>(row) * ItemsOfRow + 1 + static_cast<int32_t>(key);
    const KeyBinding& binding = rows[row].keys[key];
    if (UIElement* const item = list ? list->GetItem(index) : nullptr) item->SetText(KeyText(binding));
}

void KeyboardScreen::ShowButtons() const {
    const auto ghost = [this](uint32_t name, bool on) {
        UIElement* const button = field ? field->FindDescendantById(name) : nullptr;
        if (button) button->SetBoolProperty(ui_property::Ghosted, on);
    };
    ghost(ClearButton, selected < 0);
    ghost(SaveButton, !isModified);
    ghost(UndoButton, !isModified);
}

void KeyboardScreen::Say(const char* token) const {
    UIElement* const paper = field ? field->FindDescendantById(KeyboardErrorText) : nullptr;
    if (paper) paper->SetText(token ? InterfaceText(token) : LiteralText());
}

// Whoever chooses an action means its first key.
void KeyboardScreen::Select(int32_t item) {
    if (item >= 0 && item % ItemsOfRow == 0) item++;
    selected = item;
    // Touched only if it disagrees, so that a choice that came from the list is not handed back to
    // it. Item -1 takes the selection away.
    if (list && list->GetSelectedIndex() != item) list->SelectIndex(item, false);
    Say(item >= 0 ? "ID_Keyboard_PressKey" : nullptr);
    ShowButtons();
}

KeyBinding* KeyboardScreen::SelectedKey() {
    // Item 8 gives row 2 and key 8 % 3 - 1 = 1. Select has moved on from an action's item, so the
    // remainder is 1 or 2. For -1 the division yields row 0, so the sign has to be tested on its
    // own.
    const auto row = static_cast<size_t>(selected / ItemsOfRow);
    return selected < 0 || row >= rows.size() ? nullptr : &rows[row].keys[selected % ItemsOfRow - 1];
}

// --- a key is pressed -----------------------------------------------------------------------------------------------

// Both its press and its release are told.
void KeyboardScreen::OnKeyCapture(uint32_t inputCode, uint32_t modifierCode, const wpstring&) {
    using namespace input_code;
    KeyBinding* const target = SelectedKey();
    // With no slot to fill, or a question open, the code is merely noted: the first telling stores
    // it, the second forgets it. If a key press picks a slot, held still has its code when the
    // release arrives, and the test below drops that release instead of binding it.
    if (!target || question) {
        held = held == inputCode ? 0 : inputCode;
        return;
    }
    if (std::exchange(held, 0) == inputCode) return;
    if (inputCode == MouseButton || inputCode == MouseX || inputCode == MouseY || inputCode == MouseWheel) return;
    // Shift alone binds nothing: the screen waits for the key that comes with it, and that one
    // brings modifierCode.
    if (DirectInputManager::IsModifierKey(inputCode)) return;
    if (InputNameByCode(inputCode).IsEmpty()) return Say("ID_Keyboard_Error_Unknown");  // no file could keep it
    // Kept in a member, as ApplyKey may run later, from the answer; until then the test of
    // question above keeps other keys from overwriting it.
    pressed = {inputCode, modifierCode};
    for (Row& row : rows) {
        for (KeyBinding& key : row.keys) {
            // The slot's own key is no conflict, so pressing it again asks nothing.
            if (&key == target || !IsSameKey(key, pressed)) continue;
            replaced = &key;
            StringInfo text = InterfaceText("ID_Keyboard_ReplaceKeyConfirm");
            text.SetVariableStringInfo(StringHash("key"), KeyText(pressed));
            text.SetVariableLiteral(StringHash("action"), row.name);
            Say("ID_Keyboard_PressKey");  // which holds again after a no
            return Ask(text, &KeyboardScreen::ApplyKey);
        }
    }
    replaced = nullptr;
    if (IsReserved(pressed)) return Say("ID_Keyboard_Error_Reserved");
    ApplyKey();
}

// Not what the usual keys give the player although the game has a use for it, too.
bool KeyboardScreen::IsReserved(const KeyBinding& key) const {
    const uint32_t usualMap = Presets[0].maps[static_cast<size_t>(KindOf(key))];
    const RefHandle<KeyMap> usual = FetchData<KeyMap>(MapDataID(usualMap, id_map::KeyMaps));
    if (usual && usual->FindMapping(key.inputCode)) return false;
    bool isReserved = false;
    if (const RefHandle<EnumMapper> actions = FetchActionNames()) {
        actions->ForEach([&](uint32_t action, const PString&) {
            // ForEach runs on to the end, so a hit makes the remaining calls return at once.
            // Actions with a name are passed over: OnKeyCapture has looked for those in rows.
            if (isReserved || !NameOfAction(action).IsEmpty()) return;
            const DynArray<KeyBinding> bindings = BindingsOf(action);
            isReserved = std::ranges::any_of(bindings, [&](const KeyBinding& each) { return IsSameKey(each, key); });
        });
    }
    return isReserved;
}

void KeyboardScreen::ApplyKey() {
    KeyBinding* const target = SelectedKey();
    if (!target) return;
    // The old owner loses the key first; it is never the target, as OnKeyCapture skips that one.
    if (replaced) *std::exchange(replaced, nullptr) = {};
    *target = pressed;
    isModified = true;
    for (size_t i = 0; i < rows.size(); i++) {
        for (uint32_t key = 0; key < KeysOfAction; key++)
            ShowKey(i, key);
    }
    Select(-1);
}

// --- buttons --------------------------------------------------------------------------------------------------------

void KeyboardScreen::OnElementMessage(uint32_t elementId, UIElement*, uint32_t message, uintptr_t data) {
    // Were a new selection let through, the yes would put the key into a slot he was not asked
    // about.
    if (question) {
        if (message == ui_list::NewSelection && list)
            list->SelectIndex(selected, false);  // the answer is about that one
        return;
    }
    message == ui_list::NewSelection ? Select(static_cast<int32_t>(data)) : Press(elementId);
}

// Who was about to press a new key, keeps the old one; else he leaves.
void KeyboardScreen::OnMessage(uint32_t, uintptr_t action) {
    if (action != action::CANCEL || question) return;
    if (selected < 0) return Press(KeyboardQuitButton);
    Select(-1);
}

void KeyboardScreen::Press(uint32_t button) {
    switch (button) {
        case SaveButton: return Save();
        case ClearButton: return ClearKey();
        case ClearAllButton: return Ask("ID_Keyboard_ClearAllConfirm", &KeyboardScreen::ClearAll);
        case UndoButton:
            if (isModified) Ask("ID_Keyboard_UndoConfirm", &KeyboardScreen::Undo);
            return;
        case KeyboardQuitButton: return isModified ? Ask("ID_Keyboard_ExitConfirm", &KeyboardScreen::Exit) : Exit();
        // Apart from the buttons above, the constructor listens to presets alone, so this is one
        // of those. Its name is kept for UsePreset, as a Handler takes no arguments.
        default: preset = button; return Ask("ID_Keyboard_RestoreConfirm", &KeyboardScreen::UsePreset);
    }
}

void KeyboardScreen::Ask(const char* token, Handler handler) {
    Ask(InterfaceText(token), handler);
}

void KeyboardScreen::Ask(const StringInfo& text, Handler handler) {
    onYes = handler;
    question = GetScreenManager()->Popups().ShowPopup(*this, text, PopupKind::Confirmation);
}

void KeyboardScreen::OnPopupAnswered(uint32_t popup, bool isYes) {
    if (popup != question || question == 0) return;
    question = 0;
    // ApplyKey needs replaced, so that is reset only after the handler has run. After a no the
    // slot stays selected, and he can press another key.
    if (isYes) (this->*onYes)();
    replaced = nullptr;
}

void KeyboardScreen::ClearKey() {
    KeyBinding* const key = SelectedKey();
    if (!key) return;
    *key = {};
    // Before Select(-1), since the place is taken from selected: item 5 is row 1, key 1.
    ShowKey(static_cast<size_t>(selected / ItemsOfRow), static_cast<uint32_t>(selected % ItemsOfRow - 1));
    isModified = true;
    Select(-1);
}

void KeyboardScreen::ClearAll() {
    isModified = true;
    for (size_t i = 0; i < rows.size(); i++) {
        for (uint32_t key = 0; key < KeysOfAction; key++) {
            rows[i].keys[key] = {};
            ShowKey(i, key);
        }
    }
    Select(-1);
}

void KeyboardScreen::UsePreset() {
    const auto chosen = std::ranges::find(Presets, preset, &Preset::button);
    if (chosen == std::end(Presets)) return;
    (void)LoadPresetKeyMaps(chosen->maps);
    // The preset is in force now, though not stored; with this mark Exit loads the stored maps
    // again if he leaves without saving.
    isModified = true;
    FillList();
}

void KeyboardScreen::Undo() {
    isModified = false;
    (void)LoadKeyMaps();
    FillList();
}

void KeyboardScreen::Exit() {
    // Reached with changes only after a yes, and then a preset may be in force, which the stored
    // maps replace.
    if (isModified) (void)LoadKeyMaps();
    UIScreenManager& screens = *GetScreenManager();
    screens.Popups().ShowPopup(*this, InterfaceText("ID_Wait_PleaseWait"), PopupKind::Wait);
    screens.RequestScreen(screen_name::Characters);
}

// Beside the keys of the list, the player's maps keep what it does not show: reserved actions, and further keys of
// others. What the default key map says anyway need not stand there.
void KeyboardScreen::Save() {
    constexpr const char* Names[KeyMapKinds] = {"mydefault", "mydefaults", "mydefaultc"};
    const RefHandle<EnumMapper> actions = FetchActionNames();
    if (!actions) return;
    KeyMap maps[KeyMapKinds];
    for (uint32_t i = 0; i < KeyMapKinds; i++) {
        maps[i].SetName(Names[i]);
        const RefHandle<KeyMap> stored = FetchData<KeyMap>(MapDataID(Presets[0].maps[i], id_map::KeyMaps));
        if (stored) maps[i].SetGuid(stored->GetGuid());
    }
    const auto add = [&](uint32_t action, const KeyBinding& key) {
        KeyMap& map = maps[static_cast<size_t>(KindOf(key))];
        PString name;
        // Within a map the first action to claim a key keeps it, so the order of the calls
        // decides: the list goes in first, and what follows cannot take a key from it. Code 0, an
        // empty slot, is left out.
        if (key.inputCode && !map.FindMapping(key.inputCode) && actions->ValueToName(action, name))
            map.AddMapping(action, key.inputCode, name);
    };
    for (const Row& row : rows) {
        for (const KeyBinding& key : row.keys)
            add(row.action, key);
    }
    const RefHandle<KeyMap> always = FetchData<KeyMap>(MapDataID(key_map::Default, id_map::KeyMaps));
    actions->ForEach([&](uint32_t action, const PString&) {
        const DynArray<KeyBinding> bindings = BindingsOf(action);
        // Reserved actions have no row, so their bindings count from the first. For the others the
        // first two are in rows, perhaps changed, and only those from index 2 on are added: of A,
        // B, C that is C.
        const size_t shown = NameOfAction(action).IsEmpty() ? 0 : KeysOfAction;
        for (size_t i = shown; i < bindings.Count(); i++) {
            const KeyMapping* const known = always ? always->FindMapping(bindings[i].inputCode) : nullptr;
            if (!known || known->action != action) add(action, bindings[i]);
        }
    });
    // After a failure isModified stays set, so Save can be pressed again and leaving still asks.
    if (!SaveKeyMaps(maps)) return Say("ID_Keyboard_Error_Save");
    isModified = false;
    Say("ID_Keyboard_Saved");
    ShowButtons();
}
