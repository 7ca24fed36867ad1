/*
 * Ties each event's number to the operation of GameEventListener that hears it, with the types of
 * the arguments taken from that operation. Registries file listeners under the number alone, and
 * Fire calls the operation on those that may hear it, so whoever fires or registers names just the
 * constant. The number also decides whether dead listeners are among them. All of it is constant
 * data, and the order of the rows has no effect.
 */
#pragma once

// Every event of the game: the id by which scripts and registries know it, and the operation that hears it. A new one
// gets a row here, and its operation in GameEventListener.h.

#include "client/events/GameEventListener.h"

// The arguments are part of the type, so Fire takes their types from the event alone and converts
// what the caller passes; a wrong number of them does not compile.
template <class... Arguments>
struct GameEvent {
    // Key of the registry's map: two events with one number would share a list, and each would be
    // heard by the listeners of the other.
    uint32_t id;
    // A pointer to a virtual member still runs the override, even where the listener keeps that
    // private, as GameScreenManager does.
    void (GameEventListener::*operation)(Arguments...);

    // The server's own events reach listeners that are dead, too.
    constexpr bool ReachesDead() const { return id >= 0x10000; }
};

namespace game_event {

// Of a number that a second event takes, the compiler says that it is defined already.
template <uint32_t id>
struct Taken;
// From the row QuitWanted, 1093 come the type Taken<1093> and the constant QuitWanted{1093,
// &GameEventListener::OnQuitWanted}. The compiler deduces the arguments from that operation, so it
// must exist under exactly this name and have no overload. The last semicolon is left to the row,
// and inline makes it one and the same constant wherever the header is included.
#define GAME_EVENT(name, number)             \
    template <>                              \
    struct Taken<number> {};                 \
    inline constexpr GameEvent name {        \
        number, &GameEventListener::On##name \
    }

// 66587 is above 0x10000, which is 65536, so dead listeners hear this too; 1129 further down is
// below it, and there they are passed over.
GAME_EVENT(TextArrived, 66587);
GAME_EVENT(WorldLeft, 66565);
GAME_EVENT(CharacterAdded, 66564);
GAME_EVENT(CharacterDeleted, 66566);
// GameScreenManager looks the code up in its own table and drops one that it does not find there.
GAME_EVENT(CharacterError, 66563);
GAME_EVENT(CharacterSet, 66562);
GAME_EVENT(WorldEntered, 66561);
GAME_EVENT(ConnectionLost, 66573);
GAME_EVENT(PlayerNamed, 66582);
GAME_EVENT(PresenceConnected, 1129);
GAME_EVENT(PresenceLost, 1130);
GAME_EVENT(ReAuthenticationWanted, 1131);
GAME_EVENT(ReAuthenticationDone, 1132);
GAME_EVENT(LogOutWanted, 1092);
GAME_EVENT(QuitWanted, 1093);

GAME_EVENT(ObjectAppeared, 66571);
GAME_EVENT(PlayerObjectCreated, 66570);
GAME_EVENT(SceneDrawn, 66584);
GAME_EVENT(LandReady, 66579);
GAME_EVENT(PlayerRelocated, 66585);
GAME_EVENT(PlayerIdentified, 66569);
GAME_EVENT(RegionKnown, 66580);
GAME_EVENT(WorldHidden, 1097);
GAME_EVENT(StoryToggled, 1176);
GAME_EVENT(StoryEnded, 1090);

GAME_EVENT(PopupAnswered, 1078);
GAME_EVENT(ResurrectPressed, 1103);
GAME_EVENT(OkPressed, 1104);
GAME_EVENT(PopupsChanged, 1109);
// AmountQuestion tells this with a fresh number; AmountCancelled and the asker's check of
// AmountChosen go by the same number.
GAME_EVENT(AmountAsked, 1112);
GAME_EVENT(AmountCancelled, 1113);
GAME_EVENT(AmountChosen, 1114);
GAME_EVENT(ExaminationWanted, 1119);
GAME_EVENT(TopInsetChanged, 1122);
GAME_EVENT(BottomInsetChanged, 1123);
GAME_EVENT(SelectionWanted, 1124);
GAME_EVENT(LayoutChanged, 1127);
GAME_EVENT(IconDropped, 1171);
GAME_EVENT(SaleBegun, 1172);
GAME_EVENT(ShortcutRowsChanged, 1180);

GAME_EVENT(ObjectLeft, 66572);
GAME_EVENT(TargetProposed, 66578);
GAME_EVENT(LookChanged, 66574);
GAME_EVENT(WeenieChanged, 66575);
GAME_EVENT(NameChanged, 1091);
GAME_EVENT(ItemChanged, 1108);
GAME_EVENT(StateChanged, 1107);
GAME_EVENT(TextFloated, 1094);
GAME_EVENT(ContainerToggled, 1033);

// From here to the last row the numbers are all below 0x10000, so a listener that is dead but not
// yet gone misses these.
GAME_EVENT(VitalChanged, 1027);
GAME_EVENT(HeroChanged, 1143);
GAME_EVENT(EffectsChanged, 1040);
GAME_EVENT(EffectEnding, 1147);
GAME_EVENT(DeathChanged, 1041);
GAME_EVENT(ResurrectionOffered, 1144);
GAME_EVENT(PlayerKillerChanged, 1120);
GAME_EVENT(VitaeChanged, 1121);
GAME_EVENT(MountChanged, 1134);
GAME_EVENT(ExperienceChanged, 1037);
GAME_EVENT(ExperienceRefunded, 1187);
GAME_EVENT(SkillChanged, 1045);
GAME_EVENT(AbilityTimesChanged, 1046);
GAME_EVENT(OptionsLoaded, 1047);
GAME_EVENT(OptionsChanged, 1133);
GAME_EVENT(OptionSwitched, 1163);
GAME_EVENT(UsageCursorChanged, 1067);
GAME_EVENT(ConfirmationAsked, 1188);
GAME_EVENT(MessageShown, 1105);

GAME_EVENT(SelectionChanged, 1032);
GAME_EVENT(SelectionMeasured, 1101);
GAME_EVENT(ExaminationAsked, 1117);
GAME_EVENT(ExaminationAnswered, 1089);

GAME_EVENT(ShortcutsLoaded, 1039);
GAME_EVENT(RecipeRemoved, 1175);
GAME_EVENT(AttackToggled, 1031);
GAME_EVENT(AbilityAsked, 1125);
GAME_EVENT(AbilityBegun, 1126);
GAME_EVENT(AbilityEnded, 1043);
GAME_EVENT(AbilityToggled, 1148);

GAME_EVENT(EquipmentChanged, 1029);
GAME_EVENT(InventoryChanged, 1030);
GAME_EVENT(CapacityChanged, 1181);
GAME_EVENT(FirstAmountChanged, 1110);
GAME_EVENT(MoneyChanged, 1111);
GAME_EVENT(BookOpened, 1145);

GAME_EVENT(RecipesChanged, 1095);
GAME_EVENT(RecipeOpened, 1096);
GAME_EVENT(IngredientPlaced, 1098);
GAME_EVENT(CraftDone, 1099);
GAME_EVENT(CraftProgressed, 1118);
GAME_EVENT(CraftSkillChanged, 1146);

GAME_EVENT(ChatArrived, 1049);
GAME_EVENT(TellBegun, 1066);
GAME_EVENT(ChatSettingsChanged, 1128);
GAME_EVENT(QuestChanged, 1048);
GAME_EVENT(ActChanged, 1051);
GAME_EVENT(ScenesShown, 1052);
GAME_EVENT(MarkerAdded, 1177);
GAME_EVENT(MarkersCleared, 1178);
GAME_EVENT(MarkerRemoved, 1179);

GAME_EVENT(FellowshipChanged, 1054);
GAME_EVENT(FellowshipEnded, 1055);
GAME_EVENT(FellowChanged, 1056);
GAME_EVENT(FellowLeft, 1057);
GAME_EVENT(FellowLevelChanged, 1058);
GAME_EVENT(FellowshipOffered, 1059);
GAME_EVENT(FellowshipOfferWithdrawn, 1060);
GAME_EVENT(FellowHealthChanged, 1061);
GAME_EVENT(FellowHealthLimited, 1062);
GAME_EVENT(FellowVigorChanged, 1063);
GAME_EVENT(FellowVigorLimited, 1064);
GAME_EVENT(FellowshipLed, 1065);
GAME_EVENT(FellowCellChanged, 1164);

GAME_EVENT(AllegianceChanged, 1073);
GAME_EVENT(OathOffered, 1074);
GAME_EVENT(OathWithdrawn, 1076);
GAME_EVENT(OathAnswered, 1077);
GAME_EVENT(FriendsListed, 1138);
GAME_EVENT(FriendAdded, 1139);
GAME_EVENT(FriendRemoved, 1140);
GAME_EVENT(FriendChanged, 1141);
GAME_EVENT(OwnStatusChanged, 1142);

GAME_EVENT(TradeAsked, 1079);
GAME_EVENT(TradeOpened, 1080);
GAME_EVENT(TradeEnded, 1081);
GAME_EVENT(TradeAccepted, 1082);
GAME_EVENT(TradeDeclined, 1083);
GAME_EVENT(TradeEmptied, 1084);
GAME_EVENT(TradeReset, 1085);
GAME_EVENT(TradeItemAdded, 1086);
GAME_EVENT(TradeItemRemoved, 1087);

GAME_EVENT(CatalogOpened, 1166);
GAME_EVENT(CatalogClosed, 1167);
GAME_EVENT(ShopOpened, 1158);
GAME_EVENT(SalesChanged, 1154);
GAME_EVENT(StockChanged, 1155);
GAME_EVENT(SalesPaged, 1165);
GAME_EVENT(ShopClosed, 1156);
GAME_EVENT(PurchaseAsked, 1157);
GAME_EVENT(ConsignmentsOpened, 1168);
GAME_EVENT(ConsignmentsChanged, 1169);
GAME_EVENT(ConsignmentsClosed, 1170);
GAME_EVENT(ConsignmentsAllowed, 1174);

GAME_EVENT(PetAdded, 1182);
GAME_EVENT(PetRemoved, 1183);
GAME_EVENT(PetNamed, 1184);
GAME_EVENT(PetModeChanged, 1185);
GAME_EVENT(PetEndangered, 1186);

#undef GAME_EVENT

}  // namespace game_event
