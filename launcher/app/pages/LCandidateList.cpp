#include "launcher/app/pages/LCandidateList.h"

#include "launcher/app/pages/LauncherHost.h"

namespace launcher {

LCandidateList::LCandidateList(TWin* parent, int32_t id) : TListView(parent, id) {
    namespace list_view = platform::list_view;
    params.style |= platform::style::Border | list_view::SingleSelection | list_view::ShowSelectionAlways;
}

void LCandidateList::TellSelection() const {
    const int32_t row = SelectedRow();
    const LWorldCandidate* const world = WorldOf(row);
    Tell(world && world->isOpen ? launcher_message::EnableNext : launcher_message::DisableNext);
    Tell(row != NoRow ? list_message::HasSelection : list_message::HasNone);
}

void LCandidateList::OnItemChanged(int32_t, uint32_t newState, uint32_t oldState) {
    if (!isFilling && (newState ^ oldState) & platform::list_view::Selected) TellSelection();
}

void LCandidateList::OnItemActivated(int32_t row) {
    const LWorldCandidate* const world = WorldOf(row);
    if (world && world->isOpen) Tell(launcher_message::Next);
}

}  // namespace launcher
