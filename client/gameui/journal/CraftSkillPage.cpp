/*
 * Leads the player through three lists, one inside the other: crafts, the categories of a craft,
 * the recipes of a category. Clicks reach OnElementMessage with the id that SetId left on the
 * element, a Select method turns the id into a choice, and SetView fills the list that belongs to
 * the view. The choice lives in craft, category and recipe; choosing on one level clears the
 * levels below it. It has to be made before SetView, because the Show methods read it. A Select
 * method marks nothing itself: it asks for an examination, and OnExaminationAsked sets the mark.
 */
#include "client/gameui/journal/CraftSkillPage.h"

#include <algorithm>

#include "client/gameui/common/ShownName.h"
#include "client/gameui/journal/SkillTexts.h"
#include "client/glue/calls/CraftCalls.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/glue/calls/TaleCalls.h"
#include "core/GameClock.h"
#include "core/ids/Layouts.h"

namespace {

constexpr UIName CraftsPage("CraftPage"), CraftDragField("DragField"), CraftTemplate("EntryTemplate"),
    CategoryTemplate("CategoryTemplate"), RecipeTemplate("RecipeTemplate");
constexpr uint32_t CraftHeader = UIName("CraftSkillCategoryHeader"), RecipeHeader = UIName("RecipeHeader");
constexpr uint32_t CraftList = UIName("CraftSkillList"), CategoryList = UIName("CraftSkillCategoryList"),
                   RecipeList = UIName("RecipeList");
constexpr uint32_t ForwardButton = UIName("ForwardButton"), BackButton = UIName("BackButton"),
                   RecipeButton = UIName("RecipeButton"), RaiseCraftButton = UIName("RaiseCraftButton"),
                   CraftsTab = UIName("CraftTab");
constexpr uint32_t EntryName = UIName("Name"), EntryLevel = UIName("Level"), EntryIcon = UIName("RecipeIcon"),
                   EntryId = UIName("did");
constexpr uint32_t CraftName = UIName("SelectedName"), CraftLevel = UIName("SelectedLevel"),
                   CraftInfo = UIName("MiscText"), CraftIcon = UIName("SelectedIcon"),
                   CraftButtons = UIName("ButtonField");
constexpr uint32_t ChosenState = UIName("selected"), EnabledState = UIName("enabled"), NotYetState = UIName("disabled");
constexpr uint32_t DraggedType = UIName("Token_ShortcutType"), DraggedData = UIName("Token_ShortcutData"),
                   RecipeShortcut = 0x40000006;
// By the views.
constexpr uint32_t ViewStates[] = {UIName("craftskillview"), UIName("craftskillcategoryview"), UIName("recipeview")};

// What an examination is about. ExamineCraft sends these kinds, and OnExaminationAsked tells by
// them which list the id belongs to.
enum CraftRequest : uint32_t { RecipeSubject = 0x40000007, CraftSubject = 0x4000000B, CategorySubject = 0x4000000C };

// Id 0 means that nothing is chosen, so nothing is asked. Otherwise the selection is set to null
// before the request goes out, and the id travels as secondaryId, where OnExaminationAsked reads
// it again.
void ExamineCraft(uint32_t kind, uint32_t id) {
    if (!id) return;
    ExaminationRequest request;
    request.kind = kind;
    request.secondaryId = id;
    weenie_call::Select(PlayerWeenie(), InstanceID::Null);
    weenie_call::Examine(PlayerWeenie(), request);
}

// A click on a button inside an entry has the button as its sender, so the buttons carry the
// entry's id as well. The cast to a signed number and back in IdOf keeps the bits: 0x80000001
// comes back as it was.
void SetId(UIElement& element, uint32_t id) {
    element.SetIntProperty(EntryId, static_cast<int32_t>(id));
    for (const uint32_t each : {ForwardButton, BackButton, RecipeButton}) {
        if (UIElement* const button = element.FindDescendantById(each))
            button->SetIntProperty(EntryId, static_cast<int32_t>(id));
    }
}

// Null gives 0, the id that stands for no choice.
uint32_t IdOf(const UIElement* element) {
    return element ? static_cast<uint32_t>(element->GetIntProperty(EntryId)) : 0;
}

void ShowEntryName(const UIElement& element, const StringInfo& name, bool isEnabled) {
    UIElement* const text = element.FindDescendantById(EntryName);
    if (!text) return;
    text->SetState(isEnabled ? EnabledState : NotYetState);
    ShowName(text, name);
}

// A recipe without one has its craft's.
DataID IconOf(const RecipeAdaptor& recipe) {
    // The craft is looked up only when the recipe has no icon. If neither has one the result is
    // empty too, and ShowRecipe then takes the image away.
    CraftSkillAdaptor craft;
    if (!recipe.icon) weenie_call::GetCraft(PlayerWeenie(), recipe.craft, craft);
    return recipe.icon ? recipe.icon : craft.icon;
}

}  // namespace

CraftSkillPage::CraftSkillPage(UIController& parent)
    : UIPanelController(parent),
      page(UIManager::Get()->FindElement(CraftsPage)),
      dragged(page ? page->NeedDescendant(CraftDragField) : nullptr) {
    // Part() goes through page unchecked, so without a page no listener is set.
    if (!page) return;
    for (const uint32_t each : {ForwardButton, BackButton, RaiseCraftButton, RecipeButton})
        ListenToElement(each, ui_message::MouseReleaseOn);
    ListenToElement(CraftsTab, ui_message::MousePress);
    for (const uint32_t each :
         {uint32_t{CraftTemplate}, uint32_t{CategoryTemplate}, uint32_t{RecipeTemplate}, CraftHeader, RecipeHeader})
        ListenToElement(each, ui_message::MousePressTop);
    ListenToElement(RecipeTemplate, ui_message::NotDragable);
    ListenToPlayer(game_event::ExaminationAsked, game_event::RecipesChanged);
}

// --- what he does ---------------------------------------------------------------------------------------------------

void CraftSkillPage::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) {
    const uint32_t id = IdOf(sender);
    // NotDragable is the message that begins a drag here. It is dealt with before the wheel and
    // click tests, so its data is not read as an action.
    if (message == ui_message::NotDragable) return DragRecipe(id);
    if (ui_action::IsWheel(data)) return;
    switch (elementId) {
        case ForwardButton: return GoForward(id);
        case BackButton: return GoBack();
        case RecipeButton:
            SelectRecipe(id);
            weenie_call::OpenRecipe(PlayerWeenie(), id);
            return;
        case RaiseCraftButton: weenie_call::RaiseCraft(PlayerWeenie(), craft); return;
        // Craft 0 clears the whole choice, empties recipes and categories and asks for no
        // examination, so the crafts come up with none marked.
        case CraftsTab: SelectCraft(0); return SetView(View::Crafts);
        default: break;
    }
    // Only the left double click counts as double; the right one does the same as a single click.
    // Other actions do nothing.
    const bool isDouble = data == action::DOUBLE_CLICK_LEFT;
    if (isDouble || data == action::CLICK_LEFT || data == action::CLICK_RIGHT || data == action::DOUBLE_CLICK_RIGHT)
        Press(elementId, id, isDouble);
}

// Chooses first and changes the view afterwards. Behind the recipes there is no further view, so
// there the recipe is opened instead.
void CraftSkillPage::GoForward(uint32_t id) {
    switch (view) {
        case View::Crafts: SelectCraft(id); return SetView(View::Categories);
        case View::Categories: SelectCategory(id); return SetView(View::Recipes);
        case View::Recipes:
            SelectRecipe(id);
            weenie_call::OpenRecipe(PlayerWeenie(), id);
            return;
    }
}

// Keeps craft and category, so that the list he returns to marks the entry he came from. From the
// crafts there is no way further back.
void CraftSkillPage::GoBack() {
    if (view != View::Crafts) SetView(view == View::Recipes ? View::Categories : View::Crafts);
}

// A click chooses, and a second one goes on: into an entry of the list, or back from its heading.
void CraftSkillPage::Press(uint32_t elementId, uint32_t id, bool isDouble) {
    const bool isHeader = elementId == CraftHeader || elementId == RecipeHeader;
    if (isDouble) return isHeader ? GoBack() : GoForward(id);
    // One press on a heading chooses its craft or category afresh, which clears the level below
    // but leaves the view as it is: with category 3 and recipe 9 chosen, a press on the recipes'
    // heading leaves category 3 and recipe 0.
    switch (elementId) {
        case CraftHeader:
        case uint32_t{CraftTemplate}: return SelectCraft(id);
        case RecipeHeader:
        case uint32_t{CategoryTemplate}: return SelectCategory(id);
        default: return SelectRecipe(id);
    }
}

void CraftSkillPage::DragRecipe(uint32_t id) const {
    RecipeAdaptor record;
    if (!dragged || !weenie_call::GetRecipe(PlayerWeenie(), id, record)) return;
    // Type, id and image are set before BeginDrag, as the one element serves for each drag and
    // would otherwise still carry the recipe of the last one.
    dragged->SetIntProperty(DraggedType, RecipeShortcut);
    dragged->SetIntProperty(DraggedData, static_cast<int32_t>(id));
    dragged->SetImage(IconOf(record), image_mode::BlendTiles);
    UIManager::Get()->BeginDrag(dragged, {});
}

// --- what he has chosen ---------------------------------------------------------------------------------------------

void CraftSkillPage::SelectCraft(uint32_t id) {
    // The craft is set before ReadRecipes, which asks by it. Category and recipe go back to 0,
    // since they belonged to the craft before.
    craft = id;
    category = recipe = 0;
    ReadRecipes();
    ExamineCraft(CraftSubject, id);
}

void CraftSkillPage::SelectCategory(uint32_t id) {
    category = id;
    recipe = 0;
    ExamineCraft(CategorySubject, id);
}

void CraftSkillPage::SelectRecipe(uint32_t id) {
    recipe = id;
    ExamineCraft(RecipeSubject, id);
}

// All that scripts know of them, so that nobody need be asked while they are shown. A script may tell at once that
// there are others: so they are kept only when the last answer is there.
void CraftSkillPage::ReadRecipes() {
    std::vector<RecipeAdaptor> found;
    std::vector<Recipe> read;
    std::vector<IdAndText> theirs;
    // With craft 0 nothing is asked, and both lists end up empty.
    if (craft) weenie_call::GetRecipes(PlayerWeenie(), craft, found);
    for (RecipeAdaptor& each : found) {
        IdAndText its;
        // The call returns the category's id and fills in its text. Id 0 makes no category, though
        // the recipe is kept, and equal ones go in once: recipes of the categories 5, 3, 0 and 5
        // give the list 3, 5 after sorting.
        its.id = weenie_call::GetRecipeCategory(PlayerWeenie(), each.id, its.text);
        if (its.id && std::ranges::find(theirs, its) == theirs.end()) theirs.push_back(its);
        // The craft's icon is put into the record now, so that ShowRecipe can draw without asking.
        // It has to be done before the record is moved away.
        each.icon = IconOf(each);
        read.push_back({std::move(each), its.id});
    }
    std::ranges::sort(theirs, {}, &IdAndText::id);
    recipes = std::move(read);
    categories = std::move(theirs);
}

void CraftSkillPage::OnExaminationAsked(WeenieObject&, const ExaminationRequest& request) {
    // The mark goes only into the list of the open view. A request about another level, or about
    // something else entirely, hands Mark a null list, which just takes the old mark off.
    const auto mark = [&](View ofView, uint32_t list) {
        UIElement* const element = view == ofView ? Part(list) : nullptr;
        Mark(element ? element->AsListBox() : nullptr, request.secondaryId);
    };
    switch (request.kind) {
        case CraftSubject: return mark(View::Crafts, CraftList);
        case CategorySubject: return mark(View::Categories, CategoryList);
        case RecipeSubject: return mark(View::Recipes, RecipeList);
        default: return Mark(nullptr, 0);
    }
}

// Takes the old mark off first, so that at most one entry is marked. A null list or id 0 leaves
// none; should two entries have the id, the last one gets the mark.
void CraftSkillPage::Mark(UIListBox* list, uint32_t id) {
    if (marked) marked->SetState(ui_state::Normal);
    marked = {};
    for (int32_t i = 0; list && id && i < list->Count(); i++) {
        if (IdOf(list->GetItem(i)) == id) marked = list->GetItem(i);
    }
    if (marked) marked->SetState(ChosenState);
}

// --- the three views ------------------------------------------------------------------------------------------------

void CraftSkillPage::OnRecipesChanged(WeenieObject&) {
    // Read first, since the view is filled from what is read. The choice stays, and its entry is
    // marked again if it is still in the list.
    ReadRecipes();
    SetView(view);
}

void CraftSkillPage::SetView(View newView) {
    view = newView;
    // The view's number is the index into ViewStates, so the two must keep the same order: Recipes
    // is 2 and takes the third state.
    page->SetState(ViewStates[static_cast<size_t>(view)]);
    switch (view) {
        case View::Crafts: return ShowCrafts();
        case View::Categories: return ShowCategories();
        case View::Recipes: return ShowRecipes();
    }
}

// Null when the element is missing or is no list box; the callers then leave without filling
// anything.
UIListBox* CraftSkillPage::EmptyList(uint32_t name) const {
    UIElement* const element = Part(name);
    UIListBox* const list = element ? element->AsListBox() : nullptr;
    if (list) list->Flush();
    return list;
}

void CraftSkillPage::ShowCrafts() {
    UIListBox* const list = EmptyList(CraftList);
    if (!list) return;
    std::vector<CraftSkillAdaptor> crafts;
    weenie_call::GetCrafts(PlayerWeenie(), crafts);
    for (const CraftSkillAdaptor& each : crafts) {
        UIElement* const element = CreateElementFromLayout(layout::Toolbar, CraftTemplate);
        if (!element) return;
        ShowCraft(each, *element);
        list->AddItemNoLayout(element);
    }
    // The batch is closed before the mark is set. The mark has to be set anew, because EmptyList
    // has thrown out the entry that had it.
    list->EndBatch();
    Mark(list, craft);
}

void CraftSkillPage::ShowCategories() {
    CraftSkillAdaptor record;
    // The test itself fills the record from which the heading is drawn. With no craft chosen, or
    // none found, heading and list stay as they are.
    if (!craft || !weenie_call::GetCraft(PlayerWeenie(), craft, record)) return;
    if (UIElement* const header = Part(CraftHeader)) ShowCraft(record, *header);
    ShowSelected();
    UIListBox* const list = EmptyList(CategoryList);
    if (!list) return;
    for (const IdAndText& each : categories) {
        UIElement* const element = CreateElementFromLayout(layout::Toolbar, CategoryTemplate);
        if (!element) return;
        ShowCategory(each, *element);
        list->AddItemNoLayout(element);
    }
    list->EndBatch();
    Mark(list, category);
}

void CraftSkillPage::ShowRecipes() {
    // The chosen category may be gone after OnRecipesChanged, so it is looked for again. Id 0 is
    // never among the categories, so this also covers the case that none is chosen.
    const auto shown = std::ranges::find(categories, category, &IdAndText::id);
    if (!craft || shown == categories.end()) return;
    if (UIElement* const header = Part(RecipeHeader)) ShowCategory(*shown, *header);
    ShowSelected();
    UIListBox* const list = EmptyList(RecipeList);
    if (!list) return;
    for (const auto& [each, itsCategory] : recipes) {
        // ReadRecipes keeps the recipes of the whole craft, unlisted ones too, so both are sorted
        // out here.
        if (!each.isListed || itsCategory != category) continue;
        UIElement* const element = CreateElementFromLayout(layout::Toolbar, RecipeTemplate);
        if (!element) return;
        ShowRecipe(each, *element);
        list->AddItemNoLayout(element);
    }
    list->EndBatch();
    Mark(list, recipe);
}

void CraftSkillPage::ShowCraft(const CraftSkillAdaptor& shown, UIElement& element) const {
    SetId(element, shown.id);
    // A share of 1 or more gives the name its enabled look, anything less the disabled one.
    ShowEntryName(element, shown.name, shown.share >= 1);
    UIElement* const level = element.FindDescendantById(EntryLevel);
    if (!level) return;
    StringInfo rating = InterfaceText("ID_Craft_Rating");
    rating.SetVariableUInt(StringHash("value"), shown.rating);
    // The state is found from the base rating and the current one together, while the text names
    // only the current one.
    level->SetState(skill_text::Level{shown.baseRating, shown.rating}.State());
    level->SetText(rating);
}

void CraftSkillPage::ShowCategory(const IdAndText& shown, UIElement& element) const {
    SetId(element, shown.id);
    ShowEntryName(element, shown.text, true);
}

void CraftSkillPage::ShowRecipe(const RecipeAdaptor& shown, UIElement& element) const {
    SetId(element, shown.id);
    // A recipe that is ready at game time 120 looks disabled at 100 and enabled from 120 on. This
    // is judged when the entry is filled, not while it stands there.
    ShowEntryName(element, shown.name, shown.readyTime <= GameClock::GameTime());
    if (UIElement* const icon = element.FindDescendantById(EntryIcon))
        shown.icon ? icon->SetImage(shown.icon, image_mode::BlendTiles) : icon->ReleaseImage();
}

// The craft itself, and what it costs to be better at it.
void CraftSkillPage::ShowSelected() const {
    // Fills the fields beside the lists of categories and recipes. Both callers have made sure
    // that a craft is chosen.
    const WeenieObject* const player = PlayerWeenie();
    CraftSkillAdaptor record;
    skill_text::Level level;
    weenie_call::GetCraft(player, craft, record);
    weenie_call::GetCraftLevel(player, craft, level.base, level.current);
    if (UIElement* const icon = Part(CraftIcon)) icon->SetImage(record.icon, image_mode::BlendTiles);
    ShowName(Part(CraftName), record.name);
    if (UIElement* const text = Part(CraftLevel)) {
        text->SetState(level.State());
        text->SetText(level.ToText("ID_Craft_SkillLevelNormal", "ID_Craft_SkillLevelBuffed",
                                   "ID_Craft_SkillLevelDebuffed", true));
    }
    if (UIElement* const buttons = Part(CraftButtons)) buttons->SetState(ChosenState);
    UIElement* const raise = Part(RaiseCraftButton);
    UIElement* const text = Part(CraftInfo);
    if (!raise || !text) return;
    // The text depends on whether he can pay, the button on whether he may raise the craft. These
    // are two separate questions, so the text can speak of a raise while the button is ghosted.
    const bool isAffordable = weenie_call::CanAffordCraft(player, craft);
    StringInfo info = InterfaceText(isAffordable ? "ID_Craft_AvailableXPRaise" : "ID_Craft_CantRaise");
    info.SetVariableUInt64(StringHash("xp"), weenie_call::CraftExperience(player));
    info.SetVariableUInt64(StringHash("cost"), record.raiseCost);
    text->SetText(info);
    raise->SetBoolProperty(ui_property::Ghosted, !weenie_call::MayRaiseCraft(player, craft));
}
