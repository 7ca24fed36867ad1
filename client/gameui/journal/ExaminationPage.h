#pragma once

// A page on which entries follow each other as words do: along a line as long as there is room, then on the next one.
// Lines can be indented; what does not fit goes on below the line's beginning.

#include <memory>
#include <vector>

#include "client/gameui/common/DurationText.h"
#include "client/qualities/records/ExaminationProfile.h"

class ExaminationPage {
public:
    // Of the toolbar's layout, by which the entry's text looks as it does.
    static uint32_t TemplateOf(const ExaminationProperty& entry);

    // Into the element, which is as wide as the page, and becomes as high.
    explicit ExaminationPage(UIElement& pageElement) : page(pageElement) {}
    ExaminationPage(const ExaminationPage&) = delete;
    ExaminationPage& operator=(const ExaminationPage&) = delete;

    // False where a text is still on its way: the element will tell when it has come, and all must be laid out anew.
    bool Add(const ExaminationProperty& entry);
    // After the last entry.
    void End();

private:
    static constexpr int32_t Indent = 16, LineHeight = 16;

    bool AddText(const ExaminationProperty& entry);
    void AddPicture(const ExaminationProperty& entry);
    void AddTimer(const ExaminationProperty& entry);
    void BreakFor(int32_t width);
    void NewLine(bool keepsIndent);
    void Put(UIElement& element, int32_t width, int32_t height);
    int32_t Room() const { return page.GetWidth() - x; }

    UIElement& page;
    int32_t x = 0, top = 0, bottom = 0;  // where the next entry begins, and where the line ends so far
    int32_t indent = 0;                  // steps
    std::vector<std::unique_ptr<DurationText>> countdowns;
};
