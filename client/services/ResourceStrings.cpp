/*
 * A message text is found by walking the table that textbank.dll exports, from its start at each
 * lookup. The functions build on one another: ShowErrorMessage fills in a text, and ShowMessageBox
 * adds caption and icon, counts the box and holds a StepAsideGuard while it is up. A failed lookup
 * gives a text too, so callers have no error to test.
 */
#include "client/services/ResourceStrings.h"

#include <atomic>

#include "client/services/StepAsideHooks.h"
#include "platform/Process.h"
#include "resources/textbank/TextBank.h"

namespace {

std::atomic<uint32_t> boxes = 0;

const TextBankEntry* FindEntries() {
    static const platform::Library library("textbank.dll");
    return static_cast<const TextBankEntry*>(library.Find(TEXT_BANK_EXPORT));
}

}  // namespace

wpstring LoadResourceString(uint16_t id) {
    const TextBankEntry* entry = FindEntries();
    const char16_t* missing =
        entry ? u"<textbank.dll is missing string ID %d>" : u"<textbank.dll not found. Tried to print stringID %d>";
    // An entry with a null text ends the table. Of two entries with the same ID, the first wins.
    for (; entry && entry->text; entry++) {
        if (entry->id == id) return PString(entry->text).ToWide(1252);
    }
    wpstring text;
    text.Format(missing, id);
    return text;
}

wpstring FormatResourceString(uint16_t id, const wpstring& p1, const wpstring& p2, const wpstring& p3) {
    wpstring text = LoadResourceString(id);
    // With p1 "%2" and p2 "x", a "%1" in the text ends up as "x".
    text.Replace(u"%1", p1);
    text.Replace(u"%2", p2);
    text.Replace(u"%3", p3);
    return text;
}

platform::BoxAnswer ShowMessageBox(const wpstring& text, BoxKind kind, BoxButtons buttons) {
    namespace box = platform::message_box;
    // Indexed by the value of BoxKind, so the rows must keep its order: Warning is 1 and takes
    // caption string 12.
    static constexpr struct {
        uint16_t caption;
        uint32_t icon;
    } kinds[] = {{11, box::IconError}, {12, box::IconWarning}, {13, box::IconInformation}};

    // Counted before the box opens, so another thread sees the count while the box is still up.
    boxes++;
    const auto& [caption, icon] = kinds[static_cast<size_t>(kind)];
    const StepAsideGuard stepAside(StepAsideGuard::Pair::Threaded);
    return platform::ShowMessageBox(
        text.AsView(), LoadResourceString(caption).AsView(),
        box::SetForeground | box::TopMost | icon | (buttons == BoxButtons::OkCancel ? box::OkCancel : box::Ok));
}

uint32_t CountMessageBoxes() {
    return boxes;
}

platform::BoxAnswer ShowErrorMessage(uint16_t id, const wpstring& p1, const wpstring& p2, const wpstring& p3,
                                     BoxKind kind, BoxButtons buttons) {
    return ShowMessageBox(FormatResourceString(id, p1, p2, p3), kind, buttons);
}
