/*
 * Lays out the entries of an examination one after another in a single element. Add sorts them by
 * kind; texts, pictures and timers are made as elements of their own and set down by Put, which
 * moves x along the line and lets bottom grow with the highest entry. NewLine begins the next line
 * below that. End has to come last, since only then is the height known.
 */
#include "client/gameui/journal/ExaminationPage.h"

#include <algorithm>

#include "client/ui/UIManager.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIText.h"
#include "core/GameClock.h"
#include "core/ids/Layouts.h"

namespace {

constexpr UIName TextTemplate("ExaminationTextTemplate"), ImageTemplate("ExaminationImageTemplate");

// Numbers are set into a common text, floats with two digits after the point; true and false have
// texts of their own. Anything else brings its text along.
StringInfo TextOf(const ExaminationProperty& entry) {
    StringInfo number = InterfaceText("ID_Examination_Number");
    constexpr uint32_t Value = StringHash("value");
    switch (entry.kind) {
        case KindInt: number.SetVariableInt(Value, static_cast<int32_t>(entry.GetInt())); return number;
        case KindInt64: number.SetVariableInt64(Value, static_cast<int64_t>(entry.GetInt64())); return number;
        case KindFloat: number.SetVariableFloat(Value, static_cast<double>(entry.GetFloat()), 2); return number;
        case KindBool: return InterfaceText(entry.GetBool() ? "ID_Examination_True" : "ID_Examination_False");
        default: return entry.text;
    }
}

UIElement* MakeText(const ExaminationProperty& entry) {
    return UIManager::Get()->CreateLayoutByName(layout::Toolbar, UIName(ExaminationPage::TemplateOf(entry)));
}

}  // namespace

// The usual one is not named as elements are.
uint32_t ExaminationPage::TemplateOf(const ExaminationProperty& entry) {
    return entry.elementId == ExaminationProperty::UsualElement ? uint32_t{TextTemplate} : entry.elementId;
}

bool ExaminationPage::Add(const ExaminationProperty& entry) {
    switch (entry.kind) {
        case KindInt:
        case KindInt64:
        case KindFloat:
        case KindBool:
        case KindText: return AddText(entry);
        case KindImage:
        case KindIcon: AddPicture(entry); break;
        case KindTimer: AddTimer(entry); break;
        case KindBreak: NewLine(false); break;
        case KindSpace: {
            // At least one step and at most 100: 0 counts as 1, and 3 moves x by 48 and the indent
            // by 3. The indent lasts until a break sets it back to 0.
            const auto steps = static_cast<int32_t>(std::clamp(entry.GetInt(), 1u, 100u));
            x += steps * Indent;
            indent += steps;
            break;
        }
        default: break;
    }
    return true;
}

void ExaminationPage::End() {
    page.SetSize(page.GetWidth(), std::max(page.GetHeight(), bottom));
}

void ExaminationPage::NewLine(bool keepsIndent) {
    // An empty line still takes 16: from top 32 with bottom 32 the next line begins at 48, and
    // with bottom 60 it begins at 60.
    top = bottom = std::max(bottom, top + LineHeight);
    if (!keepsIndent) indent = 0;
    x = indent * Indent;
}

// Unless it begins a line.
void ExaminationPage::BreakFor(int32_t width) {
    // Beyond the indent means at least one whole step: with indent 2, an x of 40 still counts as
    // the beginning (40 / 16 = 2), while 48 breaks the line.
    if (width >= Room() && indent < x / Indent) NewLine(true);
}

void ExaminationPage::Put(UIElement& element, int32_t width, int32_t height) {
    element.SetParent(&page);
    element.SetSize(width, height);
    element.MoveTo(x, top);
    x += width;
    bottom = std::max(bottom, top + height);
}

bool ExaminationPage::AddText(const ExaminationProperty& entry) {
    UIElement* const element = MakeText(entry);
    UIText* const text = element ? element->AsText() : nullptr;
    // True, because there is no text here that could come later.
    if (!text) return UIManager::Get()->DestroyElement(element), true;
    const StringInfo words = TextOf(entry);
    const int32_t width = element->MeasureText(words).width;
    BreakFor(width);
    // The width is set before the text is laid out, since the height follows from where its lines
    // wrap. It is at least 1, even when there is no room.
    element->SetSize(std::max(std::min(width, Room()), 1), element->GetHeight());
    text->Clear();
    const bool isThere = text->AppendText(words);
    text->LayOutText();
    Put(*element, element->GetWidth(), std::max(text->GetContentSize().height, LineHeight));
    return isThere;
}

void ExaminationPage::AddPicture(const ExaminationProperty& entry) {
    // A picture changes lines only when no room at all is left, and then stands one step further
    // in, as does what follows. Otherwise Put gets its width cut to the room.
    if (Room() <= 0) {
        NewLine(true);
        x += Indent;
        indent++;
    }
    UIElement* const element = UIManager::Get()->CreateLayoutByName(layout::Toolbar, ImageTemplate);
    if (!element) return;
    if (entry.kind == KindImage) {
        element->SetImage(entry.GetImage(), image_mode::BlendTiles);
    } else {
        element->SetCompositeImage(entry.GetIcon());
    }
    const UIImage& image = element->GetImage();
    Put(*element, image ? std::min(image.Width(), std::max(Room(), 0)) : 0, image.Height());
}

// As wide as it will ever be.
void ExaminationPage::AddTimer(const ExaminationProperty& entry) {
    UIElement* const element = MakeText(entry);
    if (!element) return;
    const int32_t width = element->MeasureText(LiteralText(wpstring(u"(XXX XXX XX)"))).width;
    BreakFor(width);
    Put(*element, std::max(std::min(width, Room()), 1), element->GetHeight());
    // The page owns the countdowns, so they last as long as it does. They run towards a fixed game
    // time, not a number of seconds left.
    countdowns.push_back(std::make_unique<DurationText>());
    countdowns.back()->Start(*element, GameClock::GameTime() + entry.GetSeconds(),
                             {.months = 1, .days = 1, .minutes = 60});
}
