#pragma once

// A book, a letter or a sign that is read: its title, its text page by page, and a picture behind which one turns the
// pages.
//
// The text is laid out once, when it is opened. Each paragraph begins on a page of its own, so all pages but the last
// of each are full; turning a page only scrolls the text by its own height. The headers of the pages stand in a text of
// their own, which has one line for each page and scrolls along.

#include "client/gameui/common/PlayerListener.h"
#include "client/ui/UIController.h"
#include "client/ui/elements/UIText.h"

class BookPanel final : public UIPanelController, private PlayerListener {
public:
    explicit BookPanel(UIController& parent);
    ~BookPanel() override { SetActive(false); }

    // The window is there only while it is open.
    void SetActive(bool on) override;

private:
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnBookOpened(WeenieObject& source, bool hasPages, uint32_t state, const StringInfo& itsTitle,
                      const StringInfo& itsText, uint32_t picture) override;

    bool FindParts();
    void LayOut(std::u16string_view marked, uint32_t linesOnPage);
    std::u16string FitHeader(std::u16string_view words) const;
    void GoTo(uint32_t newPage);
    void Copy() const;

    UIElement* window = nullptr;
    UILink<> slider, pageNumber;
    UILink<UIText> title, body, header;
    uint32_t page = 1, pageCount = 1;
    bool isPaged = false;
    wpstring text;  // with its marks
};
