/*
 * Shows one skill tree at a time, and the selected skill with what can be done about it. Clicks on
 * nodes and category buttons only send an examination request; OnExaminationAsked then shows the
 * tree or selects the skill, so that requests from elsewhere take the same path. Changes of
 * experience and skills show nodes anew, and the selected node brings its details along. Scripts
 * that are asked on the way may lead to another tree or selection, so state is set before such
 * calls and compared after them. Some deeds need a confirmed question first, and the answer acts
 * on the selected skill.
 */
#include "client/gameui/journal/SkillTreePage.h"

#include <algorithm>

#include "client/gameui/common/ShownName.h"
#include "client/gameui/journal/SkillTexts.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/glue/calls/SkillCalls.h"
#include "client/glue/calls/SystemCalls.h"
#include "client/glue/calls/TaleCalls.h"
#include "client/ui/UIScreenManager.h"
#include "core/ids/Layouts.h"

namespace {

constexpr UIName SkillTree("SkillTree"), NodeTemplate("SkillNodeTemplate");
constexpr uint32_t NodeIcon = UIName("SkillNodeIcon"), NodeLevel = UIName("SkillNodeLevelText"),
                   NodeIconArea = UIName("IconArea"), NodeBackground = UIName("Background");
constexpr uint32_t SkillName = UIName("SelectedName"), SkillInfo = UIName("MiscText"),
                   SkillIcon = UIName("SelectedIcon"), ModifyField = UIName("ModifyField");
constexpr uint32_t TrainButton = UIName("TrainButton"), UntrainButton = UIName("UntrainButton"),
                   RaiseButton = UIName("RaiseButton"), CancelUntrainButton = UIName("CancelUntrainButton"),
                   CraftTab = UIName("CraftTab"), OwnWindow = UIName("SkillField"),
                   WindowBeside = UIName("ExaminationField");
constexpr uint32_t ShortcutType = UIName("Token_ShortcutType"), ShortcutData = UIName("Token_ShortcutData"),
                   AbilityShortcut = 0x40000001;
constexpr uint32_t SelectedState = UIName("selected"), CanRaise = UIName("canraise"), CannotTrain = UIName("greyed"),
                   NotTrained = UIName("cantrain");

// The order counts: FirstCategory stops at the first entry that the player has.
constexpr struct {
    uint32_t button, disabled, category;
} Categories[] = {
    {UIName("MeleeButton"), UIName("MeleeButton_disabled"), 0x80000000},
    {UIName("MissileButton"), UIName("MissileButton_disabled"), 0x80000001},
    {UIName("MagicButton"), UIName("MagicButton_disabled"), 0x80000002},
    {UIName("NoncombatButton"), UIName("NoncombatButton_disabled"), 0x80000003},
};

constexpr uint32_t BackNode = 0x8000004B;  // leads to the category that he came from
constexpr uint32_t NeverTrained = 30040;   // an answer of CheckTrain: he cannot learn it at all
constexpr uint32_t SkillRequest = 0x40000003, CategoryRequest = 0x40000004;  // kinds of examinations

bool IsSkill(const SkillUINode& node) {
    return node.kind == SkillUINode::Skill;
}

// How its element looks: as a skill, or as the way into another tree and back.
uint32_t StateOf(const SkillUINode& node) {
    return IsSkill(node) ? UIName("skill") : node.kind == SkillUINode::Plus ? UIName("plus") : UIName("minus");
}

// Only asks. The page itself changes when OnExaminationAsked is called with the request.
void Examine(uint32_t kind, uint32_t subject) {
    ExaminationRequest request;
    request.kind = kind;
    request.subjectId = subject;
    weenie_call::Examine(PlayerWeenie(), request);
}

// On a low screen the window would take the place of this one, where a skill is learned. There it is opened by its own
// button.
bool HasWindowBeside() {
    const UIElement* const own = UIManager::Get()->FindElement(OwnWindow);
    const UIElement* const other = UIManager::Get()->FindElement(WindowBeside);
    // False only when both windows are found and report the same place. ExamineInWindow then still
    // sends the request, but does not call for the other window.
    return !own || !other || own->GetScreenPlace() != other->GetScreenPlace();
}

void ExamineInWindow(uint32_t kind, uint32_t subject) {
    weenie_call::Select(PlayerWeenie(), InstanceID::Null);
    Examine(kind, subject);
    if (HasWindowBeside()) GameEventRegistry::Tell(game_event::ExaminationWanted);
}

StringInfo LevelText(const skill_text::Level& level, bool tellsChange) {
    return level.ToText("ID_Skill_LevelNormal", "ID_Skill_LevelBuffed", "ID_Skill_LevelDebuffed", tellsChange);
}

skill_text::Level LevelOf(const WeenieObject* player, uint32_t skill) {
    skill_text::Level level;
    weenie_call::GetSkillLevel(player, skill, level.base, level.current);
    return level;
}

// With a base of 50 and a current level of 45, the level is written with the text for a lower one,
// with 45 as level and 5 as value. With 50 and 50 it is the usual text, without a value.
StringInfo NameAndLevel(const SkillUINode& node, const skill_text::Level& level) {
    StringInfo text = InterfaceText("ID_Skill_NameLevel");
    text.SetVariableStringInfo(StringHash("value"), node.name);
    text.SetVariableStringInfo(StringHash("level"), LevelText(level, true));
    return text;
}

// Takes null, so that callers can pass on what a search for an element gave them.
void Ghost(UIElement* button, bool on) {
    if (button) button->SetBoolProperty(ui_property::Ghosted, on);
}

}  // namespace

SkillTreePage::SkillTreePage(UIController& parent, UIElement* host) : UIPanelController(parent) {
    UIElement* const element = host ? host->NeedDescendant(SkillTree) : nullptr;
    tree = dynamic_cast<UITree*>(element);
    // Without a tree nothing is listened to. SetActive and ShowCategory ask for the tree again
    // before they use it.
    if (!tree) return;
    page = tree->GetParent();
    FindCategories();
    for (const uint32_t each : {TrainButton, UntrainButton, RaiseButton, CancelUntrainButton})
        ListenToElement(each, ui_message::MouseReleaseOn);
    // The icons of all nodes share this name; the sender of the message tells which one was
    // clicked.
    ListenToElement(NodeIcon, ui_message::MousePressTop);
    ListenToElement(CraftTab, ui_message::Opened);
    GameEventRegistry::Listen(*this, game_event::PopupAnswered);
    ListenToPlayer(game_event::ExaminationAsked, game_event::ExperienceChanged, game_event::ExperienceRefunded,
                   game_event::SkillChanged);
    // The first values must be fetched here, since OnExperienceChanged brings them only when they
    // change.
    const WeenieObject* const player = PlayerWeenie();
    experience = weenie_call::Experience(player);
    skillPoints = weenie_call::SkillPoints(player);
    heritagePoints = weenie_call::HeritagePoints(player);
}

// Who opens the window for the first time finds a tree in it.
void SkillTreePage::SetActive(bool on) {
    UIPanelController::SetActive(on);
    // Done on opening as well as on closing, so that no question outlives the view in which it was
    // asked.
    DropQuestion();
    if (!IsShown() || !tree || !nodes->IsEmpty()) return;
    // Asked with Examine alone: opening the page neither drops the player's selection nor calls
    // for the window beside it. A tree from an earlier opening is kept, and nothing is asked.
    if (const uint32_t first = FirstCategory()) Examine(CategoryRequest, first);
}

void SkillTreePage::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t, uintptr_t data) {
    const WeenieObject* const player = PlayerWeenie();
    const auto node = Find(selected);
    switch (elementId) {
        case NodeIcon:
            if (sender && (data == action::CLICK_LEFT || data == action::CLICK_RIGHT)) ClickNode(*sender);
            return;
        case TrainButton: return Train();
        case RaiseButton:
            if (selected) weenie_call::Raise(player, selected);
            return;
        case UntrainButton: {
            if (!node) return;
            StringInfo text = InterfaceText(node->isPerk ? "ID_Skill_Perk_UntrainText" : "ID_Skill_UntrainText");
            text.SetVariableStringInfo(StringHash("value"), node->name);
            // The deed holds no skill of its own. OnPopupAnswered gives it the one that is
            // selected when the answer comes.
            return Ask(text, [](const WeenieObject* who, uint32_t skill) { weenie_call::Untrain(who, skill); });
        }
        case CancelUntrainButton:
            return Ask(InterfaceText("ID_Skill_UntrainCancelConfirm"), [](const WeenieObject* who, uint32_t skill) {
                // Asked again with the answer, because the untraining may have ended while the
                // question was open.
                if (weenie_call::IsBeingUntrained(who, skill)) weenie_call::CancelUntraining(who);
            });
        default:
            // Category buttons and the craft tab end up here. Turning the wheel over a button is
            // no press and must not clear the history.
            if (ui_action::IsWheel(data)) return;
            // A category button begins a new way through the trees, so the steps of the old one
            // are forgotten before the new tree is asked for.
            history.clear();
            PressCategory(elementId);
    }
}

// --- categories -----------------------------------------------------------------------------------------------------

void SkillTreePage::FindCategories() {
    for (const auto& each : Categories) {
        uint32_t root;
        const bool isThere = weenie_call::HasCategory(PlayerWeenie(), each.category, root);
        if (isThere) {
            // Only buttons of categories that the player has are listened to and remembered.
            // MarkCategory goes through the remembered ones, so the others are never highlighted.
            ListenToElement(each.button, ui_message::MousePress);
            categoryButtons.push_back(each.button);
        }
        if (UIElement* const button = Part(each.button)) button->SetVisible(isThere);
        if (UIElement* const disabled = Part(each.disabled)) disabled->SetVisible(!isThere);
    }
}

uint32_t SkillTreePage::FirstCategory() const {
    uint32_t root = 0;
    for (const auto& each : Categories) {
        if (weenie_call::HasCategory(PlayerWeenie(), each.category, root)) break;
    }
    return root;
}

// Any other element than a category's button: none of them is down.
void SkillTreePage::PressCategory(uint32_t pressed) {
    for (const auto& each : Categories) {
        uint32_t root;
        const bool isIt = each.button == pressed;
        if (isIt && weenie_call::HasCategory(PlayerWeenie(), each.category, root))
            ExamineInWindow(CategoryRequest, root);
    }
    // Needed here although ShowCategory marks too: if the pressed category is still the shown one,
    // as after a visit to the craft tab, OnExaminationAsked does nothing and no mark would come
    // from there.
    MarkCategory(pressed);
}

void SkillTreePage::MarkCategory(uint32_t marked) const {
    for (const uint32_t name : categoryButtons) {
        UIElement* const button = Part(name);
        if (!button) continue;
        // A name that is not among the buttons, such as the craft tab's, releases them all.
        button->SetBoolProperty(ui_property::Highlighted, name == marked);
        Ghost(button, name == marked);
    }
}

void SkillTreePage::ClickNode(const UIElement& icon) const {
    const auto node = Find(static_cast<uint32_t>(icon.GetIntProperty(ShortcutData)));
    // The node that leads back has no target of its own. It takes the last entry of the history,
    // so with an empty history the click has no effect.
    if (!node || (node->id == BackNode && history.empty())) return;
    ExamineInWindow(IsSkill(*node) ? SkillRequest : CategoryRequest, node->id == BackNode ? history.back() : node->id);
}

void SkillTreePage::OnExaminationAsked(WeenieObject&, const ExaminationRequest& request) {
    if (request.kind == CategoryRequest) {
        // A request for the tree that is shown is ignored. Otherwise the category would be pushed
        // onto the history as its own predecessor.
        if (request.subjectId != category) ShowCategory(request.subjectId);
    } else if (request.kind == SkillRequest) {
        if (request.subjectId != selected) Select(request.subjectId);
    } else {
        ClearSelection();
    }
}

// Whoever goes where he came from, goes back.
void SkillTreePage::ShowCategory(uint32_t newCategory) {
    if (!tree) return;
    // From A to B the history becomes [A], and on to C it becomes [A, B]. Going to B now matches
    // the last entry, which is taken off, leaving [A]. The very first tree pushes nothing, because
    // category is still 0.
    if (category && !history.empty() && history.back() == newCategory) {
        history.pop_back();
    } else if (category) {
        history.push_back(category);
    }
    // Set before the scripts are asked, so that a call that comes in meanwhile sees the new
    // category, and the comparison below can tell whether it was replaced. The question must go
    // along with the selection, since its answer would act on whatever is selected.
    category = newCategory;
    selected = 0;
    DropQuestion();

    OrnInterpreter* const machine = ScriptHost::Machine();
    // Filled apart from the shown nodes, which stay whole for loops that still run over them and
    // remain in place if this call gives up below.
    const auto found = std::make_shared<Nodes>(32);
    StringInfo name;
    DataID icon = 0;
    uint32_t itsButton = 0;
    system_call::GetSkillTree(machine, category, *found);
    system_call::GetSkillName(machine, category, name);
    system_call::GetSkillIcon(machine, category, icon);
    for (const auto& each : Categories) {
        uint32_t root = 0;
        if (weenie_call::HasCategory(PlayerWeenie(), each.category, root) && root == newCategory)
            itsButton = each.button;
    }
    if (category != newCategory) return;  // another one is shown already
    // A tree that is no category's root, such as one reached through a plus node, has no button.
    // The mark then stays where it was.
    if (itsButton) MarkCategory(itsButton);
    ShowName(Part(SkillName), name);
    if (UIElement* const info = Part(SkillInfo)) info->SetText(LiteralText());
    if (UIElement* const picture = Part(SkillIcon)) picture->SetImage(icon, image_mode::BlendTiles);
    if (UIElement* const modify = Part(ModifyField)) modify->SetState(UIName("panel"));

    // Must come before the elements are made, because AddNode looks up children in nodes.
    nodes = found;
    tree->BeginBatch();
    tree->Clear();
    ForEachNode([this](const Node& node) { AddNode(node); });
    tree->EndBatch();
    // A second pass, after the batch is closed: ShowNode asks scripts, and these may replace the
    // tree. By now all elements are placed and linked.
    ForEachNode([this](const Node& node) { ShowNode(node); });
}

// --- nodes ----------------------------------------------------------------------------------------------------------

UIElement* SkillTreePage::ElementOf(const Node& node) const {
    return tree->GetElementAt(static_cast<int32_t>(node.column), static_cast<int32_t>(node.row));
}

// With all below it. Each place in the tree has room for one.
void SkillTreePage::AddNode(const Node& node) {
    const auto hasPlace = [](const Node& each) { return each.row < 100 && each.column < 100; };
    // Rows and columns from 0 to 99 are accepted; a node at row 100 is left out. A taken place
    // also ends the descent, so a node that was already added through its parent is not made
    // twice.
    if (!hasPlace(node) || ElementOf(node)) return;
    UIElement* const element = CreateElementFromLayout(layout::Toolbar, NodeTemplate);
    if (!element) return;
    const auto row = static_cast<int32_t>(node.row), column = static_cast<int32_t>(node.column);
    tree->AddNode(element, column, row);
    element->SetState(StateOf(node));
    if (UIElement* const icon = element->FindDescendantById(NodeIcon)) {
        icon->SetIntProperty(ShortcutType, AbilityShortcut);
        // ClickNode and ShowNode read the node's id from here. An id with the highest bit set
        // survives the cast: 0x8000004B is stored as -2147483573 and becomes the same id again
        // when cast back.
        icon->SetIntProperty(ShortcutData, static_cast<int32_t>(node.id));
    }
    for (const uint32_t id : node.children) {
        const Node* const child = nodes->Find(id);
        if (!child || !hasPlace(*child)) continue;
        // Does nothing for a child that was placed earlier, but the link to this parent is still
        // made. The child's element has to exist before it can be linked.
        AddNode(*child);
        tree->LinkToParent(ElementOf(*child), column, row);
    }
}

template <class Call>
void SkillTreePage::ForEachNode(Call call) {
    // Holds on to the nodes, as a call may put others in their place. The remaining old ones are
    // then passed over, since their elements are gone from the tree.
    const auto shown = nodes;
    for (const auto& each : *shown) {
        if (nodes == shown) call(each.value);
    }
}

void SkillTreePage::ShowNode(const Node& node) {
    UIElement* const element = ElementOf(node);
    UIElement* const icon = element ? element->FindDescendantById(NodeIcon) : nullptr;
    if (!icon || icon->GetIntProperty(ShortcutData) != static_cast<int32_t>(node.id)) return;  // another one lies there
    StringInfo hint = node.name;
    DataID picture = node.icon;
    // The way back borrows the name and picture of the category it leads to. With an empty history
    // it keeps its own.
    if (node.id == BackNode && !history.empty()) {
        system_call::GetSkillName(ScriptHost::Machine(), history.back(), hint);
        system_call::GetSkillIcon(ScriptHost::Machine(), history.back(), picture);
    }
    icon->SetImage(picture, image_mode::BlendTiles);

    bool isDragable = false;
    uint32_t state = ui_state::Stateless;
    if (IsSkill(node)) {
        const WeenieObject* const player = PlayerWeenie();
        const bool isTrained = weenie_call::IsTrained(player, node.id);
        // An untrained skill gets a level of 0 and 0, which counts as unchanged, so that a colour
        // left from an earlier level is taken back along with the text.
        const skill_text::Level level = isTrained ? LevelOf(player, node.id) : skill_text::Level();
        if (UIElement* const text = element->FindDescendantById(NodeLevel)) {
            text->SetState(level.State());
            text->SetText(isTrained ? LevelText(level, false) : LiteralText());
        }
        if (isTrained) {
            hint = NameAndLevel(node, level);
            isDragable = !node.isFixed;
            // Zero from CheckRaise, CheckTrain and CheckUntrain means that nothing stands in the
            // way; other values are obstacles.
            if (weenie_call::CheckRaise(player, node.id) == 0) state = CanRaise;
        } else {
            // Despite its name, the "cantrain" state goes to a skill that can be learned now; one
            // with an obstacle is greyed.
            state = weenie_call::CheckTrain(player, node.id) ? CannotTrain : NotTrained;
        }
    }
    icon->SetBoolProperty(ui_property::Dragable, isDragable);
    if (UIElement* const area = element->FindDescendantById(NodeIconArea)) area->SetState(state);
    element->SetTooltipText(hint);
    // This is how changed points and levels reach the details of the selected skill.
    if (node.id == selected) ShowSelection(node);
}

void SkillTreePage::OnExperienceChanged(WeenieObject&, uint64_t newExperience, uint32_t newSkillPoints,
                                        uint32_t newHeritagePoints) {
    // Stored before the nodes are shown, because the details of the selected one are written from
    // these fields.
    experience = newExperience;
    skillPoints = newSkillPoints;
    heritagePoints = newHeritagePoints;
    ForEachNode([this](const Node& node) { ShowNode(node); });
}

void SkillTreePage::OnSkillChanged(WeenieObject&, uint32_t skill) {
    const auto changed = Find(skill);
    if (!changed) return;
    // The changed skill's own node tells which nodes to show anew. If the skill is not in the
    // shown tree, nothing is done.
    for (const uint32_t id : changed->dependents) {
        if (const auto node = Find(id)) ShowNode(*node);
    }
}

// --- the selected skill ---------------------------------------------------------------------------------------------

void SkillTreePage::Select(uint32_t skill) {
    // First of all, or a confirmed question about the old skill would act on the new one.
    DropQuestion();
    const auto mark = [this](uint32_t id, uint32_t state) {
        auto node = Find(id);
        UIElement* const element = node ? ElementOf(*node) : nullptr;
        UIElement* const background = element ? element->FindDescendantById(NodeBackground) : nullptr;
        if (background) background->SetState(state);
        return node;
    };
    mark(selected, ui_state::Stateless);
    const auto node = mark(skill, SelectedState);
    // Zero, or a skill that is not in this tree, leaves nothing selected. The field must be set
    // before ShowSelection, which gives up on a node that is not the selected one.
    selected = node ? skill : 0;
    if (node) ShowSelection(*node);
}

void SkillTreePage::ClearSelection() {
    Select(0);
    // The tree stays in sight, but the next request for a category builds it anew, even for the
    // same one, and adds nothing to the history.
    category = 0;
    for (const uint32_t each : {SkillName, SkillInfo}) {
        if (UIElement* const text = Part(each)) text->SetText(LiteralText());
    }
    if (UIElement* const icon = Part(SkillIcon)) icon->ReleaseImage();
    if (UIElement* const modify = Part(ModifyField)) modify->SetState(ui_state::Stateless);
}

// Scripts are asked first. One of them may have led on to something else, which is shown then.
void SkillTreePage::ShowSelection(const Node& node) {
    const WeenieObject* const player = PlayerWeenie();
    weenie_call::IsTrained(player, node.id) ? ShowLearned(player, node) : ShowUnlearned(player, node);
}

void SkillTreePage::ShowLearned(const WeenieObject* player, const Node& node) {
    const bool isLeaving = weenie_call::IsBeingUntrained(player, node.id);
    const bool isBlocked = !isLeaving && weenie_call::CheckRaise(player, node.id) != 0;
    const bool isNeeded = !isLeaving && weenie_call::CheckUntrain(player, node.id) != 0;
    // What ending the untraining would cost or what raising costs is one number for the text: the
    // state decides which of the two is asked.
    const uint64_t cost =
        isLeaving ? weenie_call::UntrainCost(player, node.id) : weenie_call::RaiseCost(player, node.id);
    const skill_text::Level level = LevelOf(player, node.id);
    // One of the calls above may have changed the selection. Writing on would put this skill's
    // details over those of the newer one.
    if (node.id != selected) return;

    if (UIElement* const icon = Part(SkillIcon)) icon->SetImage(node.icon, image_mode::BlendTiles);
    if (UIElement* const modify = Part(ModifyField))
        modify->SetState(isLeaving ? UIName("untraining") : UIName("trained"));
    StringInfo info = InterfaceText(isLeaving   ? "ID_Skill_AvailableXPUntrain"
                                    : isBlocked ? "ID_Skill_CantRaise"
                                                : "ID_Skill_AvailableXPRaise");
    info.SetVariableUInt64(StringHash("value"), experience);
    info.SetVariableUInt64(StringHash("cost"), cost);
    if (UIElement* const text = Part(SkillInfo)) text->SetText(info);
    ShowName(Part(SkillName), NameAndLevel(node, level));
    // The buttons for raising and untraining are only brought up to date for a skill that is not
    // being untrained.
    if (isLeaving) return;

    Ghost(Part(UntrainButton), isNeeded);
    UIElement* const raise = Part(RaiseButton);
    if (!raise) return;
    Ghost(raise, isBlocked);
    StringInfo hint = InterfaceText(isBlocked ? "ID_Skill_CantRaise" : "ID_Skill_TT_ClickToRaise");
    // In this hint "value" is the cost, while in the text above it is the experience that the
    // player has.
    hint.SetVariableUInt64(StringHash("value"), cost);
    raise->SetTooltipText(hint);
}

void SkillTreePage::ShowUnlearned(const WeenieObject* player, const Node& node) {
    const uint32_t obstacle = weenie_call::CheckTrain(player, node.id), cost = weenie_call::TrainCost(player, node.id);
    const bool isHeritage = weenie_call::IsHeritageSkill(player, node.id);
    if (node.id != selected) return;

    if (UIElement* const icon = Part(SkillIcon)) icon->SetImage(node.icon, image_mode::BlendTiles);
    if (UIElement* const modify = Part(ModifyField)) modify->SetState(UIName("untrained"));
    // Only NeverTrained changes the text. With any other obstacle, the points he has and the cost
    // are still told, and just the button is ghosted. Heritage skills are set against heritage
    // points, all others against skill points.
    StringInfo info = InterfaceText(obstacle == NeverTrained ? "ID_Skill_CantTrain"
                                    : isHeritage             ? "ID_Skill_AvailableHSPTrain"
                                                             : "ID_Skill_AvailableSPTrain");
    info.SetVariableUInt(StringHash("value"), isHeritage ? heritagePoints : skillPoints);
    info.SetVariableUInt(StringHash("cost"), cost);
    if (UIElement* const text = Part(SkillInfo)) text->SetText(info);
    ShowName(Part(SkillName), node.name);

    UIElement* const train = Part(TrainButton);
    if (!train) return;
    Ghost(train, obstacle != 0);
    StringInfo hint = InterfaceText("ID_Skill_TT_ClickToTrain");
    hint.SetVariableUInt(StringHash("value"), cost);
    // A ghosted button gets an empty hint, which also removes the one left by a skill selected
    // before.
    train->SetTooltipText(obstacle ? StringInfo() : hint);
}

// --- deeds ----------------------------------------------------------------------------------------------------------

void SkillTreePage::Train() {
    const WeenieObject* const player = PlayerWeenie();
    const auto node = Find(selected);
    // Asked anew at the press, since the button shows only what was true when the details were
    // last written.
    if (!node || weenie_call::CheckTrain(player, selected)) return;
    if (node->isSimple) {
        weenie_call::Train(player, selected);
    } else {
        Ask(InterfaceText("ID_Skill_TrainConfirm"),
            [](const WeenieObject* who, uint32_t skill) { weenie_call::Train(who, skill); });
    }
}

// One question at a time.
void SkillTreePage::Ask(const StringInfo& text, Deed deed) {
    UIScreenManager* const screens = GetScreenManager();
    // A second question is ignored while one is open. Without a selection there would be nothing
    // for the deed to act on.
    if (!screens || question || !selected) return;
    question = {screens->Popups().ShowPopup(*this, text, PopupKind::Confirmation), deed};
}

void SkillTreePage::DropQuestion() {
    UIScreenManager* const screens = question ? GetScreenManager() : nullptr;
    if (screens) screens->Popups().DismissPopup(question->popup);
    // Forgotten even when there is no screen manager to dismiss the popup, so that a late answer
    // finds no deed.
    question.reset();
}

void SkillTreePage::OnPopupAnswered(uint32_t popup, bool isYes) {
    // Answers to other popups may arrive here too; only the one that was asked last by this page
    // counts.
    if (!question || question->popup != popup) return;
    const Deed deed = question->deed;
    // Forgotten before the deed is done: whatever the deed sets off may then ask a new question,
    // and DropQuestion will not dismiss a popup that is already answered. The deed is copied first
    // because the reset destroys it.
    question.reset();
    if (isYes) deed(PlayerWeenie(), selected);
}
