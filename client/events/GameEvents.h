#pragma once

// Every event of the game: the id by which scripts and registries know it, and the operation that hears it. A new one
// gets a row here, and its operation in GameEventListener.h.

#include "client/events/GameEventListener.h"

template <class... Arguments>
struct GameEvent {
    uint32_t id;
    void (GameEventListener::*operation)(Arguments...);

    // The server's own events reach listeners that are dead, too.
    constexpr bool ReachesDead() const { return id >= 0x10000; }
};

namespace game_event {

inline constexpr GameEvent TextArrived{66587, &GameEventListener::OnTextArrived};
inline constexpr GameEvent WorldLeft{66565, &GameEventListener::OnWorldLeft};
inline constexpr GameEvent CharacterAdded{66564, &GameEventListener::OnCharacterAdded};
inline constexpr GameEvent CharacterDeleted{66566, &GameEventListener::OnCharacterDeleted};
inline constexpr GameEvent CharacterError{66563, &GameEventListener::OnCharacterError};
inline constexpr GameEvent CharacterSet{66562, &GameEventListener::OnCharacterSet};
inline constexpr GameEvent WorldEntered{66561, &GameEventListener::OnWorldEntered};
inline constexpr GameEvent ConnectionLost{66573, &GameEventListener::OnConnectionLost};
inline constexpr GameEvent PlayerNamed{66582, &GameEventListener::OnPlayerNamed};
inline constexpr GameEvent PresenceConnected{1129, &GameEventListener::OnPresenceConnected};
inline constexpr GameEvent PresenceLost{1130, &GameEventListener::OnPresenceLost};
inline constexpr GameEvent ReAuthenticationWanted{1131, &GameEventListener::OnReAuthenticationWanted};
inline constexpr GameEvent ReAuthenticationDone{1132, &GameEventListener::OnReAuthenticationDone};
inline constexpr GameEvent LogOutWanted{1092, &GameEventListener::OnLogOutWanted};
inline constexpr GameEvent QuitWanted{1093, &GameEventListener::OnQuitWanted};

inline constexpr GameEvent ObjectAppeared{66571, &GameEventListener::OnObjectAppeared};
inline constexpr GameEvent PlayerObjectCreated{66570, &GameEventListener::OnPlayerObjectCreated};
inline constexpr GameEvent SceneDrawn{66584, &GameEventListener::OnSceneDrawn};
inline constexpr GameEvent LandReady{66579, &GameEventListener::OnLandReady};
inline constexpr GameEvent PlayerRelocated{66585, &GameEventListener::OnPlayerRelocated};
inline constexpr GameEvent PlayerIdentified{66569, &GameEventListener::OnPlayerIdentified};
inline constexpr GameEvent RegionKnown{66580, &GameEventListener::OnRegionKnown};
inline constexpr GameEvent WorldHidden{1097, &GameEventListener::OnWorldHidden};
inline constexpr GameEvent StoryToggled{1176, &GameEventListener::OnStoryToggled};
inline constexpr GameEvent StoryEnded{1090, &GameEventListener::OnStoryEnded};

inline constexpr GameEvent PopupAnswered{1078, &GameEventListener::OnPopupAnswered};
inline constexpr GameEvent ResurrectPressed{1103, &GameEventListener::OnResurrectPressed};
inline constexpr GameEvent OkPressed{1104, &GameEventListener::OnOkPressed};
inline constexpr GameEvent PopupsChanged{1109, &GameEventListener::OnPopupsChanged};
inline constexpr GameEvent AmountAsked{1112, &GameEventListener::OnAmountAsked};
inline constexpr GameEvent AmountCancelled{1113, &GameEventListener::OnAmountCancelled};
inline constexpr GameEvent AmountChosen{1114, &GameEventListener::OnAmountChosen};
inline constexpr GameEvent ExaminationWanted{1119, &GameEventListener::OnExaminationWanted};
inline constexpr GameEvent TopInsetChanged{1122, &GameEventListener::OnTopInsetChanged};
inline constexpr GameEvent BottomInsetChanged{1123, &GameEventListener::OnBottomInsetChanged};
inline constexpr GameEvent SelectionWanted{1124, &GameEventListener::OnSelectionWanted};
inline constexpr GameEvent LayoutChanged{1127, &GameEventListener::OnLayoutChanged};
inline constexpr GameEvent IconDropped{1171, &GameEventListener::OnIconDropped};
inline constexpr GameEvent SaleBegun{1172, &GameEventListener::OnSaleBegun};
inline constexpr GameEvent ShortcutRowsChanged{1180, &GameEventListener::OnShortcutRowsChanged};

inline constexpr GameEvent ObjectLeft{66572, &GameEventListener::OnObjectLeft};
inline constexpr GameEvent TargetProposed{66578, &GameEventListener::OnTargetProposed};
inline constexpr GameEvent LookChanged{66574, &GameEventListener::OnLookChanged};
inline constexpr GameEvent WeenieChanged{66575, &GameEventListener::OnWeenieChanged};
inline constexpr GameEvent NameChanged{1091, &GameEventListener::OnNameChanged};
inline constexpr GameEvent ItemChanged{1108, &GameEventListener::OnItemChanged};
inline constexpr GameEvent StateChanged{1107, &GameEventListener::OnStateChanged};
inline constexpr GameEvent TextFloated{1094, &GameEventListener::OnTextFloated};
inline constexpr GameEvent ContainerToggled{1033, &GameEventListener::OnContainerToggled};

inline constexpr GameEvent VitalChanged{1027, &GameEventListener::OnVitalChanged};
inline constexpr GameEvent HeroChanged{1143, &GameEventListener::OnHeroChanged};
inline constexpr GameEvent EffectsChanged{1040, &GameEventListener::OnEffectsChanged};
inline constexpr GameEvent EffectEnding{1147, &GameEventListener::OnEffectEnding};
inline constexpr GameEvent DeathChanged{1041, &GameEventListener::OnDeathChanged};
inline constexpr GameEvent ResurrectionOffered{1144, &GameEventListener::OnResurrectionOffered};
inline constexpr GameEvent PlayerKillerChanged{1120, &GameEventListener::OnPlayerKillerChanged};
inline constexpr GameEvent VitaeChanged{1121, &GameEventListener::OnVitaeChanged};
inline constexpr GameEvent MountChanged{1134, &GameEventListener::OnMountChanged};
inline constexpr GameEvent ExperienceChanged{1037, &GameEventListener::OnExperienceChanged};
inline constexpr GameEvent ExperienceRefunded{1187, &GameEventListener::OnExperienceRefunded};
inline constexpr GameEvent SkillChanged{1045, &GameEventListener::OnSkillChanged};
inline constexpr GameEvent AbilityTimesChanged{1046, &GameEventListener::OnAbilityTimesChanged};
inline constexpr GameEvent OptionsLoaded{1047, &GameEventListener::OnOptionsLoaded};
inline constexpr GameEvent OptionsChanged{1133, &GameEventListener::OnOptionsChanged};
inline constexpr GameEvent OptionSwitched{1163, &GameEventListener::OnOptionSwitched};
inline constexpr GameEvent UsageCursorChanged{1067, &GameEventListener::OnUsageCursorChanged};
inline constexpr GameEvent ConfirmationAsked{1188, &GameEventListener::OnConfirmationAsked};
inline constexpr GameEvent MessageShown{1105, &GameEventListener::OnMessageShown};

inline constexpr GameEvent SelectionChanged{1032, &GameEventListener::OnSelectionChanged};
inline constexpr GameEvent SelectionMeasured{1101, &GameEventListener::OnSelectionMeasured};
inline constexpr GameEvent ExaminationAsked{1117, &GameEventListener::OnExaminationAsked};
inline constexpr GameEvent ExaminationAnswered{1089, &GameEventListener::OnExaminationAnswered};

inline constexpr GameEvent ShortcutsLoaded{1039, &GameEventListener::OnShortcutsLoaded};
inline constexpr GameEvent RecipeRemoved{1175, &GameEventListener::OnRecipeRemoved};
inline constexpr GameEvent AttackToggled{1031, &GameEventListener::OnAttackToggled};
inline constexpr GameEvent AbilityAsked{1125, &GameEventListener::OnAbilityAsked};
inline constexpr GameEvent AbilityBegun{1126, &GameEventListener::OnAbilityBegun};
inline constexpr GameEvent AbilityEnded{1043, &GameEventListener::OnAbilityEnded};
inline constexpr GameEvent AbilityToggled{1148, &GameEventListener::OnAbilityToggled};

inline constexpr GameEvent EquipmentChanged{1029, &GameEventListener::OnEquipmentChanged};
inline constexpr GameEvent InventoryChanged{1030, &GameEventListener::OnInventoryChanged};
inline constexpr GameEvent CapacityChanged{1181, &GameEventListener::OnCapacityChanged};
inline constexpr GameEvent FirstAmountChanged{1110, &GameEventListener::OnFirstAmountChanged};
inline constexpr GameEvent MoneyChanged{1111, &GameEventListener::OnMoneyChanged};
inline constexpr GameEvent BookOpened{1145, &GameEventListener::OnBookOpened};

inline constexpr GameEvent RecipesChanged{1095, &GameEventListener::OnRecipesChanged};
inline constexpr GameEvent RecipeOpened{1096, &GameEventListener::OnRecipeOpened};
inline constexpr GameEvent IngredientPlaced{1098, &GameEventListener::OnIngredientPlaced};
inline constexpr GameEvent CraftDone{1099, &GameEventListener::OnCraftDone};
inline constexpr GameEvent CraftProgressed{1118, &GameEventListener::OnCraftProgressed};
inline constexpr GameEvent CraftSkillChanged{1146, &GameEventListener::OnCraftSkillChanged};

inline constexpr GameEvent ChatArrived{1049, &GameEventListener::OnChatArrived};
inline constexpr GameEvent TellBegun{1066, &GameEventListener::OnTellBegun};
inline constexpr GameEvent ChatSettingsChanged{1128, &GameEventListener::OnChatSettingsChanged};
inline constexpr GameEvent QuestChanged{1048, &GameEventListener::OnQuestChanged};
inline constexpr GameEvent ActChanged{1051, &GameEventListener::OnActChanged};
inline constexpr GameEvent ScenesShown{1052, &GameEventListener::OnScenesShown};
inline constexpr GameEvent MarkerAdded{1177, &GameEventListener::OnMarkerAdded};
inline constexpr GameEvent MarkersCleared{1178, &GameEventListener::OnMarkersCleared};
inline constexpr GameEvent MarkerRemoved{1179, &GameEventListener::OnMarkerRemoved};

inline constexpr GameEvent FellowshipChanged{1054, &GameEventListener::OnFellowshipChanged};
inline constexpr GameEvent FellowshipEnded{1055, &GameEventListener::OnFellowshipEnded};
inline constexpr GameEvent FellowChanged{1056, &GameEventListener::OnFellowChanged};
inline constexpr GameEvent FellowLeft{1057, &GameEventListener::OnFellowLeft};
inline constexpr GameEvent FellowLevelChanged{1058, &GameEventListener::OnFellowLevelChanged};
inline constexpr GameEvent FellowshipOffered{1059, &GameEventListener::OnFellowshipOffered};
inline constexpr GameEvent FellowshipOfferWithdrawn{1060, &GameEventListener::OnFellowshipOfferWithdrawn};
inline constexpr GameEvent FellowHealthChanged{1061, &GameEventListener::OnFellowHealthChanged};
inline constexpr GameEvent FellowHealthLimited{1062, &GameEventListener::OnFellowHealthLimited};
inline constexpr GameEvent FellowVigorChanged{1063, &GameEventListener::OnFellowVigorChanged};
inline constexpr GameEvent FellowVigorLimited{1064, &GameEventListener::OnFellowVigorLimited};
inline constexpr GameEvent FellowshipLed{1065, &GameEventListener::OnFellowshipLed};
inline constexpr GameEvent FellowCellChanged{1164, &GameEventListener::OnFellowCellChanged};

inline constexpr GameEvent AllegianceChanged{1073, &GameEventListener::OnAllegianceChanged};
inline constexpr GameEvent OathOffered{1074, &GameEventListener::OnOathOffered};
inline constexpr GameEvent OathWithdrawn{1076, &GameEventListener::OnOathWithdrawn};
inline constexpr GameEvent OathAnswered{1077, &GameEventListener::OnOathAnswered};
inline constexpr GameEvent FriendsListed{1138, &GameEventListener::OnFriendsListed};
inline constexpr GameEvent FriendAdded{1139, &GameEventListener::OnFriendAdded};
inline constexpr GameEvent FriendRemoved{1140, &GameEventListener::OnFriendRemoved};
inline constexpr GameEvent FriendChanged{1141, &GameEventListener::OnFriendChanged};
inline constexpr GameEvent OwnStatusChanged{1142, &GameEventListener::OnOwnStatusChanged};

inline constexpr GameEvent TradeAsked{1079, &GameEventListener::OnTradeAsked};
inline constexpr GameEvent TradeOpened{1080, &GameEventListener::OnTradeOpened};
inline constexpr GameEvent TradeEnded{1081, &GameEventListener::OnTradeEnded};
inline constexpr GameEvent TradeAccepted{1082, &GameEventListener::OnTradeAccepted};
inline constexpr GameEvent TradeDeclined{1083, &GameEventListener::OnTradeDeclined};
inline constexpr GameEvent TradeEmptied{1084, &GameEventListener::OnTradeEmptied};
inline constexpr GameEvent TradeReset{1085, &GameEventListener::OnTradeReset};
inline constexpr GameEvent TradeItemAdded{1086, &GameEventListener::OnTradeItemAdded};
inline constexpr GameEvent TradeItemRemoved{1087, &GameEventListener::OnTradeItemRemoved};

inline constexpr GameEvent CatalogOpened{1166, &GameEventListener::OnCatalogOpened};
inline constexpr GameEvent CatalogClosed{1167, &GameEventListener::OnCatalogClosed};
inline constexpr GameEvent ShopOpened{1158, &GameEventListener::OnShopOpened};
inline constexpr GameEvent SalesChanged{1154, &GameEventListener::OnSalesChanged};
inline constexpr GameEvent StockChanged{1155, &GameEventListener::OnStockChanged};
inline constexpr GameEvent SalesPaged{1165, &GameEventListener::OnSalesPaged};
inline constexpr GameEvent ShopClosed{1156, &GameEventListener::OnShopClosed};
inline constexpr GameEvent PurchaseAsked{1157, &GameEventListener::OnPurchaseAsked};
inline constexpr GameEvent ConsignmentsOpened{1168, &GameEventListener::OnConsignmentsOpened};
inline constexpr GameEvent ConsignmentsChanged{1169, &GameEventListener::OnConsignmentsChanged};
inline constexpr GameEvent ConsignmentsClosed{1170, &GameEventListener::OnConsignmentsClosed};
inline constexpr GameEvent ConsignmentsAllowed{1174, &GameEventListener::OnConsignmentsAllowed};

inline constexpr GameEvent PetAdded{1182, &GameEventListener::OnPetAdded};
inline constexpr GameEvent PetRemoved{1183, &GameEventListener::OnPetRemoved};
inline constexpr GameEvent PetNamed{1184, &GameEventListener::OnPetNamed};
inline constexpr GameEvent PetModeChanged{1185, &GameEventListener::OnPetModeChanged};
inline constexpr GameEvent PetEndangered{1186, &GameEventListener::OnPetEndangered};

}  // namespace game_event
