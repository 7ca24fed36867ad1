// Scripts tell what happens in the game (client/events/GameEvents.h): whom it concerns, and what the event brings. All
// answer 1, also when nobody listens.

#include "client/events/GameEventRegistry.h"
#include "client/glue/containers/Collections.h"
#include "client/glue/natives/WeenieNatives.h"
#include "client/qualities/records/Adaptors.h"
#include "client/qualities/records/ExaminationProfile.h"
#include "client/qualities/records/InterfaceRecords.h"
#include "client/qualities/records/gmActInfo.h"
#include "client/qualities/records/gmQuestInfo.h"

namespace {

// What a script gives for an argument of an event. A list becomes the event's own, as long as it is told.
template <class Argument>
struct EventArgument {
    using Given = Argument;
    // The argument is taken just as the event declares it, so a reference passes through as that
    // same reference, and only what is declared as a value is copied.
    static Argument Read(Given given) { return given; }
};
// Matches const references to vectors alone. A vector taken by value, or by a reference that is
// not const, would fall to the general form above and be asked of the script as it is.
template <class Record>
struct EventArgument<const std::vector<Record>&> {
    using Given = const RList&;
    // Returned by value, so the vector is a temporary of the call that tells the event. It lives
    // until that whole call is over, which lets listeners use the reference they get, but one that
    // wants the records later has to copy them.
    static std::vector<Record> Read(Given list) {
        std::vector<Record> records;
        ScriptCollection<std::vector<Record>>::Read(list, records);
        return records;
    }
};

// The event itself is the template argument, as a reference to one object, and Event is its type
// without const and reference, so that the forms below can match GameEvent<...>. This general form
// has no body: naming something that is no GameEvent fails to compile.
template <const auto& event, class Event = std::remove_cvref_t<decltype(event)>>
struct Teller;

// Events whose first argument is a WeenieObject& fit both forms, and the compiler takes this one
// because it is the narrower. GameEvent<WeenieObject&, uint32_t> lands here with uint32_t left in
// Arguments; GameEvent<uint32_t> lands in the form below.
template <const auto& event, class... Arguments>
struct Teller<event, GameEvent<WeenieObject&, Arguments...>> {
    static bool Tell(StaticReceiver, WeenieObject& source, typename EventArgument<Arguments>::Given... given) {
        // The event is fired on this one object's own events, and the object is passed again as
        // the first argument, as the event's type demands. Arguments and given are unrolled
        // together, so each value is read by the EventArgument of its own position.
        source.Events().Fire(event, source, EventArgument<Arguments>::Read(given)...);
        return true;
    }
};
// With no object in front to fire on, the event goes through the registry. An event that has a
// WeenieObject& only further back comes this way too.
template <const auto& event, class... Arguments>
struct Teller<event, GameEvent<Arguments...>> {
    static bool Tell(StaticReceiver, typename EventArgument<Arguments>::Given... given) {
        GameEventRegistry::Tell(event, EventArgument<Arguments>::Read(given)...);
        return true;
    }
};

// One native function for each event. The arguments a script must give are worked out from the
// event's type, so the tables below name none, and a change to an event's declared arguments
// changes what scripts have to pass.
template <const auto& event>
constexpr NativeFunction Tell = Plain<Teller<event>::Tell>;

// The text and the event are written separately and the compiler does not compare them, so an
// entry made by copying another needs both changed, and its number.
constexpr NativeMethod AllegianceEvents[] = {
    {1, "AllegianceChanged", Tell<game_event::AllegianceChanged>},
    {2, "OathOffered", Tell<game_event::OathOffered>},
    {3, "OathWithdrawn", Tell<game_event::OathWithdrawn>},
    {4, "OathAnswered", Tell<game_event::OathAnswered>},
};
// A NativeType names no class, unlike the GlueType of the records: the tellers use nothing of
// their StaticReceiver, and an object that an event concerns arrives as an ordinary argument.
const NativeType allegianceEvents(132, "AllegianceEvents", AllegianceEvents);

// The table does not show which of these go to an object and which to the registry; the type of
// each event settles that in Teller.
constexpr NativeMethod PlayerEvents[] = {
    {1, "VitalChanged", Tell<game_event::VitalChanged>},
    {2, "EffectsChanged", Tell<game_event::EffectsChanged>},
    {3, "SelectionChanged", Tell<game_event::SelectionChanged>},
    {4, "StateChanged", Tell<game_event::StateChanged>},
    {5, "ExperienceChanged", Tell<game_event::ExperienceChanged>},
    {6, "SkillChanged", Tell<game_event::SkillChanged>},
    {7, "AbilityTimesChanged", Tell<game_event::AbilityTimesChanged>},
    {8, "DeathChanged", Tell<game_event::DeathChanged>},
    {9, "OptionsLoaded", Tell<game_event::OptionsLoaded>},
    {10, "NameChanged", Tell<game_event::NameChanged>},
    {11, "SelectionMeasured", Tell<game_event::SelectionMeasured>},
    {12, "MessageShown", Tell<game_event::MessageShown>},
    {13, "PlayerKillerChanged", Tell<game_event::PlayerKillerChanged>},
    {14, "VitaeChanged", Tell<game_event::VitaeChanged>},
    {15, "ExperienceRefunded", Tell<game_event::ExperienceRefunded>},
    {16, "ResurrectionOffered", Tell<game_event::ResurrectionOffered>},
    {17, "MountChanged", Tell<game_event::MountChanged>},
    {18, "HeroChanged", Tell<game_event::HeroChanged>},
    {19, "EffectEnding", Tell<game_event::EffectEnding>},
    {20, "MarkerAdded", Tell<game_event::MarkerAdded>},
    {21, "MarkersCleared", Tell<game_event::MarkersCleared>},
    {22, "MarkerRemoved", Tell<game_event::MarkerRemoved>},
    {23, "PetAdded", Tell<game_event::PetAdded>},
    {24, "PetRemoved", Tell<game_event::PetRemoved>},
    {25, "PetNamed", Tell<game_event::PetNamed>},
    {26, "PetModeChanged", Tell<game_event::PetModeChanged>},
    {27, "PetEndangered", Tell<game_event::PetEndangered>},
};
const NativeType playerEvents(133, "PlayerEvents", PlayerEvents);

constexpr NativeMethod CombatEvents[] = {
    {1, "AttackToggled", Tell<game_event::AttackToggled>},   {2, "AbilityAsked", Tell<game_event::AbilityAsked>},
    {3, "AbilityBegun", Tell<game_event::AbilityBegun>},     {4, "AbilityEnded", Tell<game_event::AbilityEnded>},
    {5, "AbilityToggled", Tell<game_event::AbilityToggled>},
};
const NativeType combatEvents(134, "CombatEvents", CombatEvents);

// The number 3 is left out, so the number of a new entry can't be found by counting rows.
constexpr NativeMethod ChatEvents[] = {
    {1, "ChatArrived", Tell<game_event::ChatArrived>},
    {2, "TellBegun", Tell<game_event::TellBegun>},
    {4, "ChatSettingsChanged", Tell<game_event::ChatSettingsChanged>},
};
const NativeType chatEvents(135, "ChatEvents", ChatEvents);

constexpr NativeMethod CraftEvents[] = {
    {1, "RecipesChanged", Tell<game_event::RecipesChanged>},
    {2, "IngredientPlaced", Tell<game_event::IngredientPlaced>},
    {3, "CraftDone", Tell<game_event::CraftDone>},
    {4, "CraftProgressed", Tell<game_event::CraftProgressed>},
    {5, "RecipeOpened", Tell<game_event::RecipeOpened>},
    {6, "CraftSkillChanged", Tell<game_event::CraftSkillChanged>},
};
const NativeType craftEvents(136, "CraftEvents", CraftEvents);

constexpr NativeMethod ExaminationEvents[] = {
    {1, "ExaminationAnswered", Tell<game_event::ExaminationAnswered>},
    {2, "ExaminationAsked", Tell<game_event::ExaminationAsked>},
};
const NativeType examinationEvents(137, "ExaminationEvents", ExaminationEvents);

// Health and vigor have two events each, one for a change and one for a limit, with numbers of
// their own: 8 and 9, then 10 and 11.
constexpr NativeMethod FellowshipEvents[] = {
    {1, "FellowshipChanged", Tell<game_event::FellowshipChanged>},
    {2, "FellowshipEnded", Tell<game_event::FellowshipEnded>},
    {3, "FellowChanged", Tell<game_event::FellowChanged>},
    {4, "FellowLeft", Tell<game_event::FellowLeft>},
    {5, "FellowLevelChanged", Tell<game_event::FellowLevelChanged>},
    {6, "FellowshipOffered", Tell<game_event::FellowshipOffered>},
    {7, "FellowshipOfferWithdrawn", Tell<game_event::FellowshipOfferWithdrawn>},
    {8, "FellowHealthChanged", Tell<game_event::FellowHealthChanged>},
    {9, "FellowHealthLimited", Tell<game_event::FellowHealthLimited>},
    {10, "FellowVigorChanged", Tell<game_event::FellowVigorChanged>},
    {11, "FellowVigorLimited", Tell<game_event::FellowVigorLimited>},
    {12, "FellowshipLed", Tell<game_event::FellowshipLed>},
    {13, "FellowCellChanged", Tell<game_event::FellowCellChanged>},
};
const NativeType fellowshipEvents(138, "FellowshipEvents", FellowshipEvents);

constexpr NativeMethod InventoryEvents[] = {
    {1, "EquipmentChanged", Tell<game_event::EquipmentChanged>},
    {2, "InventoryChanged", Tell<game_event::InventoryChanged>},
    {3, "ContainerToggled", Tell<game_event::ContainerToggled>},
    {4, "ItemChanged", Tell<game_event::ItemChanged>},
    {5, "CapacityChanged", Tell<game_event::CapacityChanged>},
};
const NativeType inventoryEvents(139, "InventoryEvents", InventoryEvents);

constexpr NativeMethod MoneyEvents[] = {
    {1, "FirstAmountChanged", Tell<game_event::FirstAmountChanged>},
    {2, "MoneyChanged", Tell<game_event::MoneyChanged>},
};
const NativeType moneyEvents(140, "MoneyEvents", MoneyEvents);

constexpr NativeMethod DamageEvents[] = {
    {1, "TextFloated", Tell<game_event::TextFloated>},
};
const NativeType damageEvents(141, "DamageEvents", DamageEvents);

constexpr NativeMethod TaleEvents[] = {
    {1, "QuestChanged", Tell<game_event::QuestChanged>},
    {2, "ActChanged", Tell<game_event::ActChanged>},
    {3, "ScenesShown", Tell<game_event::ScenesShown>},
};
const NativeType taleEvents(142, "TaleEvents", TaleEvents);

// RecipeRemoved is told from here, while RecipesChanged and RecipeOpened stand in CraftEvents.
constexpr NativeMethod ShortcutEvents[] = {
    {1, "ShortcutsLoaded", Tell<game_event::ShortcutsLoaded>},
    {2, "RecipeRemoved", Tell<game_event::RecipeRemoved>},
};
const NativeType shortcutEvents(143, "ShortcutEvents", ShortcutEvents);

constexpr NativeMethod TradeEvents[] = {
    {1, "TradeAsked", Tell<game_event::TradeAsked>},
    {2, "TradeOpened", Tell<game_event::TradeOpened>},
    {3, "TradeEnded", Tell<game_event::TradeEnded>},
    {4, "TradeAccepted", Tell<game_event::TradeAccepted>},
    {5, "TradeDeclined", Tell<game_event::TradeDeclined>},
    {6, "TradeEmptied", Tell<game_event::TradeEmptied>},
    {7, "TradeReset", Tell<game_event::TradeReset>},
    {8, "TradeItemAdded", Tell<game_event::TradeItemAdded>},
    {9, "TradeItemRemoved", Tell<game_event::TradeItemRemoved>},
};
const NativeType tradeEvents(144, "TradeEvents", TradeEvents);

// ExaminationWanted is told from here, while ExaminationAsked and ExaminationAnswered stand in
// ExaminationEvents.
constexpr NativeMethod GameEvents[] = {
    {1, "WorldHidden", Tell<game_event::WorldHidden>},
    {2, "ExaminationWanted", Tell<game_event::ExaminationWanted>},
    {3, "StoryToggled", Tell<game_event::StoryToggled>},
};
const NativeType gameEvents(145, "GameEvents", GameEvents);

constexpr NativeMethod QuestionEvents[] = {
    {1, "UsageCursorChanged", Tell<game_event::UsageCursorChanged>},
    {2, "BookOpened", Tell<game_event::BookOpened>},
    {3, "ConfirmationAsked", Tell<game_event::ConfirmationAsked>},
};
const NativeType questionEvents(146, "QuestionEvents", QuestionEvents);

constexpr NativeMethod FriendEvents[] = {
    {1, "FriendsListed", Tell<game_event::FriendsListed>},       {2, "FriendAdded", Tell<game_event::FriendAdded>},
    {3, "FriendRemoved", Tell<game_event::FriendRemoved>},       {4, "FriendChanged", Tell<game_event::FriendChanged>},
    {5, "OwnStatusChanged", Tell<game_event::OwnStatusChanged>},
};
// The types above are numbered 132 to 146 without a gap, but this one and ShopEvents have 6866 and
// 6867, so the order in the file does not tell the next number.
const NativeType friendEvents(6866, "FriendEvents", FriendEvents);

// Catalogs, shops and consignments share this one type, and each of the three has its own events
// for opening and closing.
constexpr NativeMethod ShopEvents[] = {
    {1, "CatalogOpened", Tell<game_event::CatalogOpened>},
    {2, "CatalogClosed", Tell<game_event::CatalogClosed>},
    {3, "ShopOpened", Tell<game_event::ShopOpened>},
    {4, "SalesChanged", Tell<game_event::SalesChanged>},
    {5, "StockChanged", Tell<game_event::StockChanged>},
    {6, "ShopClosed", Tell<game_event::ShopClosed>},
    {7, "PurchaseAsked", Tell<game_event::PurchaseAsked>},
    {8, "ConsignmentsOpened", Tell<game_event::ConsignmentsOpened>},
    {9, "ConsignmentsChanged", Tell<game_event::ConsignmentsChanged>},
    {10, "ConsignmentsClosed", Tell<game_event::ConsignmentsClosed>},
    {11, "ConsignmentsAllowed", Tell<game_event::ConsignmentsAllowed>},
};
const NativeType shopEvents(6867, "ShopEvents", ShopEvents);

}  // namespace
