#pragma once

// A list of places where the player can go on. The page is told of the selection by messages:
// launcher_message::EnableNext for a row whose world is open, Next when it is activated, and those below.

#include "launcher/app/agent/LAgent.h"
#include "launcher/winlib/TListView.h"
#include "platform/Shortcut.h"

namespace launcher {

namespace list_message {
constexpr uint32_t HasSelection = 0x806D, HasNone = 0x806E;
}

class LCandidateList : public TListView {
public:
    LCandidateList(TWin* parent, int32_t id);

    // Tells the agent what is selected, from which a later start finds it again. False without a selection.
    virtual bool ApplySelection(LAgent& agent) const = 0;
    // Tells the page of the selection as it is, also when nothing has changed.
    void TellSelection() const;
    // A shortcut's name, behind that of the product, and the options that lead to what is selected. Without a selection
    // it has no name.
    virtual platform::Shortcut DescribeShortcut() const = 0;

    void OnItemChanged(int32_t row, uint32_t newState, uint32_t oldState) override;
    void OnItemActivated(int32_t row) override;

protected:
    // Null when there is no such row.
    virtual const LWorldCandidate* WorldOf(int32_t row) const = 0;
    // A row's data is its place among the candidates, whatever the user sorts by.
    template <class Candidate>
    const Candidate* Find(const std::vector<Candidate>& candidates, int32_t row) const {
        const TListRow* const found = hwnd && row >= 0 ? Row(row) : nullptr;
        return found && found->data < candidates.size() ? &candidates[found->data] : nullptr;
    }
    // Selects the first row that fits, and answers it, or NoRow.
    template <class Fits>
    int32_t SelectWhere(Fits fits) {
        for (int32_t row = 0; row < Count(); ++row)
            if (fits(row)) return SelectRow(row), row;
        return NoRow;
    }
    // Rows come and go without a word; afterwards `reselect` finds again what was selected.
    template <class Add, class Reselect>
    void Refill(Add add, Reselect reselect) {
        isFilling = true;
        DeleteAllItems();
        add();
        isFilling = false;
        if (!reselect()) TellSelection();
    }

private:
    void Tell(uint32_t message) const { Parent()->Hwnd().Post(message); }

    bool isFilling = false;
};

}  // namespace launcher
