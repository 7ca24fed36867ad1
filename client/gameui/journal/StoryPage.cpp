/*
 * Lists the acts of the story with an icon for each scene that is not hidden, and under an opened
 * act a row for each of them, which a double click plays again if it is playable. Events and
 * clicks do not touch the list themselves: they alter the state kept by act id and set isDue, and
 * the next frame message builds the whole list anew. While current is not 0, each rebuild opens
 * that act and scrolls to it.
 */
#include "client/gameui/journal/StoryPage.h"

#include "client/gameui/journal/QuestPanel.h"
#include "client/glue/calls/TaleCalls.h"
#include "core/ids/Layouts.h"

namespace {

constexpr UIName ActList("ActListBox"), ActTemplate("ActTemplate"), SceneTemplate("SceneTemplate"),
    SceneIconTemplate("SceneIconTemplate");
constexpr uint32_t ActName = UIName("ActName"), SceneName = UIName("SceneName"),
                   SceneIcons = UIName("SceneIconListBox"), StoryTab = UIName("StoryTab"), ActId = UIName("actid"),
                   SceneId = UIName("sceneid");
constexpr uint32_t ChangedAct = UIName("changed"), SeenScene = UIName("completed"),
                   UnseenScene = UIName("notcompleted");
// Of changes: the acts are told anew, and nothing has happened.
constexpr uint32_t ActsListed = 0x40000002;

}  // namespace

StoryPage::StoryPage(UIController& parent) : UIPanelController(parent) {
    UIElement* const element = UIManager::Get()->FindElement(ActList);
    list = element ? element->AsListBox() : nullptr;
    // Without the list nothing is listened to, so what runs on a frame message can use it
    // untested.
    if (!list) return;
    ListenToElement(ActTemplate, ui_message::MouseReleaseOn);
    ListenToElement(SceneTemplate, ui_message::MousePress);
    ListenToMessage(ui_notice::Frame);
    ListenToPlayer(game_event::ActChanged);
}

// What was open and new when he shuts the journal, is not when he opens it again.
void StoryPage::SetActive(bool on) {
    UIPanelController::SetActive(on);
    const bool wasSeen = std::exchange(isSeen, IsShown());
    if (isSeen || !wasSeen || !current) return;
    // Acts other than the current one stay as they are. After a click on an act, which sets
    // current to 0, nothing is reset until an event names an act again.
    states[current] = {};
    current = 0;
    isDue = true;
}

void StoryPage::OnActChanged(WeenieObject&, uint32_t kind, uint32_t act) {
    states[current].isOpen = false;
    current = act;
    isDue = true;
    // A mere listing ends here: the act becomes the current one, but it gets no mark and the
    // journal is not called.
    if (kind == ActsListed) return;
    states[act].isChanged = true;
    if (IsShown()) return;
    quest_journal::Mark();
    quest_journal::OpenTab(StoryTab);
}

void StoryPage::OnMessage(uint32_t, uintptr_t) {
    // However many changes came since the last frame, the list is built once. Waiting also keeps a
    // click from flushing the row whose message is still being handled.
    if (std::exchange(isDue, false)) ShowActs();
}

void StoryPage::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t, uintptr_t data) {
    if (!sender) return;
    const auto actId = static_cast<uint32_t>(sender->GetIntProperty(ActId));
    if (elementId == ActTemplate) {
        Act& act = states[actId];
        // The new value has isChanged false, so a click takes off the mark as well as opening or
        // closing. After it current must go to 0, or ShowActs would open again the act that he has
        // just closed.
        act = {.isOpen = !act.isOpen};
        current = 0;
        isDue = true;
    } else if (data == action::DOUBLE_CLICK_LEFT) {
        PlayAgain(actId, static_cast<uint32_t>(sender->GetIntProperty(SceneId)));
    }
}

void StoryPage::PlayAgain(uint32_t actId, uint32_t sceneId) const {
    WeenieObject* const player = PlayerWeenie();
    for (const gmActInfo& act : acts) {
        for (const gmSceneInfo& scene : act.scenes) {
            if (!player || act.actId != actId || scene.sceneId != sceneId || !scene.playable) continue;
            gmSceneInfoList scenes;
            scenes.Append(scene);
            return player->Events().Fire(game_event::ScenesShown, *player, scenes);
        }
    }
}

// --- the list -------------------------------------------------------------------------------------------------------

void StoryPage::ShowActs() {
    const WeenieObject* const player = PlayerWeenie();
    if (!player) return;
    // Flush empties the list, so the place it was scrolled to is kept and put back when the new
    // rows are in. The current act is brought into view after that, or the old place would win.
    const int32_t view = list->GetIntProperty(ui_list::View[static_cast<int>(UIAxis::Vertical)]);
    acts.Clear();
    list->Flush();
    weenie_call::GetActs(player, acts);
    if (current) states[current].isOpen = true;
    int32_t currentPlace = -1;
    for (const gmActInfo& act : acts) {
        if (!act.visible) continue;
        // The count before the act is added is the place of its own row. If the first act is open
        // and shows three scenes, they fill places 0 to 3 together, and the next act stands at 4.
        if (current && act.actId == current) currentPlace = list->Count();
        ShowAct(act);
    }
    list->EndBatch();
    list->SetIntProperty(ui_list::View[static_cast<int>(UIAxis::Vertical)], view);
    if (currentPlace >= 0) list->EnsureVisible(currentPlace, true);
}

void StoryPage::ShowAct(const gmActInfo& act) {
    UIElement* const item = CreateElementFromLayout(layout::Toolbar, ActTemplate);
    if (!item) return;
    const Act& state = states[act.actId];
    item->SetIntProperty(ActId, static_cast<int32_t>(act.actId));
    item->SetBoolProperty(ui_property::Highlighted, state.isOpen);
    if (UIElement* const name = item->FindDescendantById(ActName)) {
        if (state.isChanged) name->SetState(ChangedAct);
        name->SetText(act.name);
    }
    // The act's row goes in before those of its scenes, so that they stand below it.
    list->AddItemNoLayout(item);

    UIElement* const icons = item->FindDescendantById(SceneIcons);
    UIListBox* const iconList = icons ? icons->AsListBox() : nullptr;
    for (const gmSceneInfo& scene : act.scenes) {
        if (scene.hidden) continue;
        const uint32_t seen = scene.playable ? SeenScene : UnseenScene;
        UIElement* const icon = iconList ? CreateElementFromLayout(layout::Toolbar, SceneIconTemplate) : nullptr;
        if (icon) {
            icon->SetState(seen);
            iconList->AddItemNoLayout(icon);
        }
        UIElement* const row = state.isOpen ? CreateElementFromLayout(layout::Toolbar, SceneTemplate) : nullptr;
        if (!row) continue;
        row->SetState(seen);
        row->SetIntProperty(SceneId, static_cast<int32_t>(scene.sceneId));
        row->SetIntProperty(ActId, static_cast<int32_t>(act.actId));
        if (UIElement* const name = row->FindDescendantById(SceneName)) name->SetText(scene.name);
        list->AddItemNoLayout(row);
    }
    if (iconList) iconList->EndBatch();
}
