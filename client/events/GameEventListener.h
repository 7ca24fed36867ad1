#pragma once

// What can happen in the game, and how one hears of it: a listener overrides the operations of the events that it
// registers for. GameEvents.h ties each operation to its event's id. Where a source stands first, the event concerns
// one object, in whose own registry it is told. A number without a name is known to come, and nobody reads it.
//
// Records are the same for all listeners of an event. Who wants to change one makes a copy.

#include <cstdint>
#include <vector>

#include "core/InstanceID.h"
#include "core/SmallVector.h"

class AllegianceProfileAdaptor;
class BraskenUserStatus;
class CharacterEntry;
class CharacterSet;
class CraftSkillAdaptor;
class DamageTextBlob;
class EventRegistry;
class ExaminationProfile;
class ExaminationRequest;
class FellowAdaptor;
class FellowshipAdaptor;
class Position;
class SelectionInfo;
class StringInfo;
class UIShop;
class VisualDesc;
class WeenieObject;
class gmQuestInfo;
class gmSceneInfoList;

class GameEventListener {
public:
    GameEventListener() = default;
    GameEventListener(const GameEventListener&) = delete;
    GameEventListener& operator=(const GameEventListener&) = delete;
    // Leaves every registry.
    virtual ~GameEventListener();

    // A listener that is being taken down may go before its last event.
    virtual bool IsDead() const { return false; }

    // What becomes of the program and its player
    virtual void OnTextArrived(uint32_t /*kind*/, const StringInfo& /*text*/) {}
    virtual void OnWorldLeft() {}
    // Made or restored, or neither: the result tells.
    virtual void OnCharacterAdded(uint32_t /*result*/, const CharacterEntry& /*character*/, uint32_t /*detail*/) {}
    virtual void OnCharacterDeleted(uint32_t /*result*/, uint32_t /*detail*/) {}
    virtual void OnCharacterError(uint32_t /*code*/, const StringInfo& /*text*/) {}
    virtual void OnCharacterSet(const CharacterSet& /*set*/) {}
    // The player's properties have come.
    virtual void OnWorldEntered() {}
    virtual void OnConnectionLost() {}
    virtual void OnPlayerNamed(const StringInfo& /*name*/) {}
    virtual void OnPresenceConnected() {}
    virtual void OnPresenceLost() {}
    virtual void OnReAuthenticationWanted() {}
    virtual void OnReAuthenticationDone(bool /*succeeded*/) {}
    virtual void OnLogOutWanted() {}
    virtual void OnQuitWanted() {}

    // The world and its view
    virtual void OnObjectAppeared(InstanceID /*object*/) {}
    virtual void OnPlayerObjectCreated(InstanceID /*player*/, const Position& /*place*/) {}
    virtual void OnSceneDrawn() {}
    // The player was moved, and the land around his new place has to load first.
    virtual void OnPlayerRelocated() {}
    // Told in each frame until he stands there.
    virtual void OnLandReady() {}
    virtual void OnPlayerIdentified(InstanceID /*player*/) {}
    virtual void OnRegionKnown(uint32_t /*region*/) {}
    virtual void OnWorldHidden(bool /*isHidden*/) {}
    // Scenes that he has to see begin or end; those of OnScenesShown he may skip.
    virtual void OnStoryToggled(bool /*isActive*/, const gmSceneInfoList& /*scenes*/) {}
    virtual void OnStoryEnded(const gmSceneInfoList& /*scenes*/) {}

    // Windows and questions
    virtual void OnPopupAnswered(uint32_t /*popup*/, bool /*isYes*/) {}
    virtual void OnResurrectPressed(uint32_t /*popup*/) {}
    virtual void OnOkPressed(uint32_t /*popup*/) {}
    virtual void OnPopupsChanged(bool /*hasGone*/) {}
    virtual void OnAmountAsked(uint32_t /*request*/, const StringInfo& /*label*/, uint32_t /*initial*/,
                               uint32_t /*maximum*/, InstanceID /*watched*/, InstanceID) {}
    virtual void OnAmountCancelled(uint32_t /*request*/) {}
    virtual void OnAmountChosen(uint32_t /*request*/, uint32_t /*amount*/) {}
    virtual void OnExaminationWanted() {}
    virtual void OnTopInsetChanged(uint32_t /*height*/) {}
    virtual void OnBottomInsetChanged(uint32_t /*height*/) {}
    virtual void OnSelectionWanted(uint32_t /*action*/) {}
    virtual void OnLayoutChanged() {}
    virtual void OnIconDropped(InstanceID /*item*/, uint32_t /*slot*/, uint32_t /*source*/) {}
    virtual void OnSaleBegun(InstanceID /*item*/, uint32_t /*amount*/) {}
    virtual void OnShortcutRowsChanged(uint32_t /*rows*/) {}

    // Any object

    // Unless it is kept, the server deleted it.
    virtual void OnObjectLeft(WeenieObject& /*source*/, bool /*isKept*/) {}
    // The server would have him select this one.
    virtual void OnTargetProposed(WeenieObject& /*source*/, InstanceID /*target*/) {}
    virtual void OnLookChanged(WeenieObject& /*source*/, const VisualDesc& /*look*/) {}
    virtual void OnWeenieChanged(WeenieObject& /*source*/, uint32_t) {}
    virtual void OnNameChanged(WeenieObject& /*source*/) {}
    virtual void OnItemChanged(WeenieObject& /*source*/) {}
    virtual void OnStateChanged(WeenieObject& /*source*/, uint32_t /*flag*/) {}
    virtual void OnTextFloated(WeenieObject& /*source*/, const DamageTextBlob& /*text*/) {}
    virtual void OnContainerToggled(WeenieObject& /*source*/, InstanceID /*container*/, bool /*isOpen*/) {}

    // The player's body and skills
    virtual void OnVitalChanged(WeenieObject& /*source*/, uint32_t /*kind*/, uint64_t /*value*/, uint64_t /*maximum*/) {
    }
    virtual void OnHeroChanged(WeenieObject& /*source*/, bool /*isHero*/, uint64_t /*focus*/, uint64_t /*maximum*/) {}
    virtual void OnEffectsChanged(WeenieObject& /*source*/) {}
    virtual void OnEffectEnding(WeenieObject& /*source*/, uint32_t /*effect*/) {}
    virtual void OnDeathChanged(WeenieObject& /*source*/, bool /*isDead*/) {}
    virtual void OnResurrectionOffered(WeenieObject& /*source*/, const StringInfo& /*name*/) {}
    virtual void OnPlayerKillerChanged(WeenieObject& /*source*/, uint32_t /*status*/) {}
    virtual void OnVitaeChanged(WeenieObject& /*source*/, float /*current*/, float /*step*/, float /*experience*/) {}
    virtual void OnMountChanged(WeenieObject& /*source*/, bool /*isMounted*/) {}
    virtual void OnExperienceChanged(WeenieObject& /*source*/, uint64_t /*experience*/, uint32_t /*skillPoints*/,
                                     uint32_t /*heritagePoints*/) {}
    // The numbers are those of the event before; all skills have to be looked at anew.
    virtual void OnExperienceRefunded(WeenieObject& /*source*/, uint64_t /*experience*/, uint32_t /*skillPoints*/,
                                      uint32_t /*heritagePoints*/) {}
    virtual void OnSkillChanged(WeenieObject& /*source*/, uint32_t /*skill*/) {}
    virtual void OnAbilityTimesChanged(WeenieObject& /*source*/) {}
    // His own options: they have come; he applied them; one changed elsewhere than on its page.
    virtual void OnOptionsLoaded(WeenieObject& /*source*/) {}
    virtual void OnOptionsChanged(WeenieObject& /*source*/) {}
    virtual void OnOptionSwitched(WeenieObject& /*source*/) {}
    virtual void OnUsageCursorChanged(WeenieObject& /*source*/, bool /*isShown*/) {}
    virtual void OnConfirmationAsked(WeenieObject& /*source*/, InstanceID /*first*/, InstanceID /*second*/,
                                     uint32_t /*value*/, const StringInfo& /*text*/) {}
    virtual void OnMessageShown(WeenieObject& /*source*/, const StringInfo& /*text*/, bool /*replaces*/) {}

    // What the player selects and examines
    virtual void OnSelectionChanged(WeenieObject& /*source*/, InstanceID /*object*/) {}
    virtual void OnSelectionMeasured(WeenieObject& /*source*/, const SelectionInfo& /*meters*/) {}
    virtual void OnExaminationAsked(WeenieObject& /*source*/, const ExaminationRequest& /*request*/) {}
    virtual void OnExaminationAnswered(WeenieObject& /*source*/, const ExaminationProfile& /*answer*/) {}

    // Shortcuts and attacks
    virtual void OnShortcutsLoaded(WeenieObject& /*source*/) {}
    virtual void OnRecipeRemoved(WeenieObject& /*source*/, uint32_t /*recipe*/) {}
    virtual void OnAttackToggled(WeenieObject& /*source*/, bool /*isOn*/) {}
    virtual void OnAbilityAsked(WeenieObject& /*source*/, uint32_t /*ability*/, uint32_t /*request*/) {}
    virtual void OnAbilityBegun(WeenieObject& /*source*/, uint32_t /*request*/) {}
    virtual void OnAbilityEnded(WeenieObject& /*source*/, uint32_t /*request*/) {}
    virtual void OnAbilityToggled(WeenieObject& /*source*/, uint32_t /*ability*/, bool /*isOn*/) {}

    // Items and money
    virtual void OnEquipmentChanged(WeenieObject& /*source*/, uint32_t /*kind*/, InstanceID /*item*/,
                                    uint32_t /*location*/) {}
    virtual void OnInventoryChanged(WeenieObject& /*source*/, InstanceID /*container*/, uint32_t /*kind*/,
                                    InstanceID /*item*/, uint32_t /*place*/) {}
    virtual void OnCapacityChanged(WeenieObject& /*source*/) {}
    virtual void OnFirstAmountChanged(WeenieObject& /*source*/, uint32_t) {}
    virtual void OnMoneyChanged(WeenieObject& /*source*/, uint32_t /*amount*/) {}
    virtual void OnBookOpened(WeenieObject& /*source*/, bool /*hasPages*/, uint32_t /*state*/,
                              const StringInfo& /*title*/, const StringInfo& /*text*/, uint32_t /*picture*/) {}

    // Crafts
    virtual void OnRecipesChanged(WeenieObject& /*source*/) {}
    virtual void OnRecipeOpened(WeenieObject& /*source*/, uint32_t /*recipe*/) {}
    virtual void OnIngredientPlaced(WeenieObject& /*source*/, uint32_t, uint32_t /*slot*/, InstanceID /*item*/,
                                    uint32_t /*quantity*/, bool /*isRefused*/) {}
    virtual void OnCraftDone(WeenieObject& /*source*/, uint32_t, bool /*staysOpen*/) {}
    virtual void OnCraftProgressed(WeenieObject& /*source*/, uint32_t, uint32_t, uint32_t) {}
    virtual void OnCraftSkillChanged(WeenieObject& /*source*/, const CraftSkillAdaptor& /*skill*/) {}

    // Texts, quests and stories
    virtual void OnChatArrived(WeenieObject& /*source*/, uint32_t /*channels*/, const StringInfo& /*text*/) {}
    virtual void OnTellBegun(WeenieObject& /*source*/, const wpstring& /*name*/) {}
    virtual void OnChatSettingsChanged(WeenieObject& /*source*/) {}
    virtual void OnQuestChanged(WeenieObject& /*source*/, uint32_t /*kind*/, const gmQuestInfo& /*quest*/) {}
    virtual void OnActChanged(WeenieObject& /*source*/, uint32_t /*kind*/, uint32_t /*act*/) {}
    virtual void OnScenesShown(WeenieObject& /*source*/, const gmSceneInfoList& /*scenes*/) {}
    virtual void OnMarkerAdded(WeenieObject& /*source*/, uint32_t /*kind*/, InstanceID /*id*/, uint32_t /*cell*/,
                               uint32_t /*icon*/, const StringInfo& /*text*/) {}
    virtual void OnMarkersCleared(WeenieObject& /*source*/, uint32_t /*kind*/) {}
    virtual void OnMarkerRemoved(WeenieObject& /*source*/, uint32_t /*kind*/, InstanceID /*id*/) {}

    // Fellowship
    virtual void OnFellowshipChanged(WeenieObject& /*source*/, const FellowshipAdaptor& /*fellowship*/) {}
    virtual void OnFellowshipEnded(WeenieObject& /*source*/) {}
    virtual void OnFellowChanged(WeenieObject& /*source*/, InstanceID /*fellow*/, const FellowAdaptor& /*member*/) {}
    virtual void OnFellowLeft(WeenieObject& /*source*/, InstanceID /*fellow*/) {}
    virtual void OnFellowLevelChanged(WeenieObject& /*source*/, InstanceID /*fellow*/, uint32_t /*level*/) {}
    virtual void OnFellowshipOffered(WeenieObject& /*source*/, InstanceID /*leader*/, uint32_t,
                                     const wpstring& /*name*/) {}
    virtual void OnFellowshipOfferWithdrawn(WeenieObject& /*source*/, InstanceID /*leader*/) {}
    virtual void OnFellowHealthChanged(WeenieObject& /*source*/, InstanceID /*fellow*/, uint32_t /*health*/,
                                       uint32_t /*damage*/) {}
    virtual void OnFellowHealthLimited(WeenieObject& /*source*/, InstanceID /*fellow*/, uint32_t /*maximum*/) {}
    virtual void OnFellowVigorChanged(WeenieObject& /*source*/, InstanceID /*fellow*/, uint32_t /*vigor*/,
                                      uint32_t /*loss*/) {}
    virtual void OnFellowVigorLimited(WeenieObject& /*source*/, InstanceID /*fellow*/, uint32_t /*maximum*/) {}
    virtual void OnFellowshipLed(WeenieObject& /*source*/, InstanceID /*leader*/) {}
    virtual void OnFellowCellChanged(WeenieObject& /*source*/, InstanceID /*fellow*/, uint32_t /*cell*/) {}

    // Allegiance and friends
    virtual void OnAllegianceChanged(WeenieObject& /*source*/, const AllegianceProfileAdaptor& /*allegiance*/) {}
    virtual void OnOathOffered(WeenieObject& /*source*/, InstanceID /*patron*/, const wpstring& /*name*/) {}
    virtual void OnOathWithdrawn(WeenieObject& /*source*/, InstanceID /*patron*/, uint32_t) {}
    virtual void OnOathAnswered(WeenieObject& /*source*/, InstanceID /*patron*/, uint32_t) {}
    virtual void OnFriendsListed(WeenieObject& /*source*/, const std::vector<BraskenUserStatus>& /*friends*/) {}
    virtual void OnFriendAdded(WeenieObject& /*source*/, const wpstring& /*name*/) {}
    virtual void OnFriendRemoved(WeenieObject& /*source*/, const wpstring& /*name*/) {}
    virtual void OnFriendChanged(WeenieObject& /*source*/, const BraskenUserStatus& /*status*/) {}
    virtual void OnOwnStatusChanged(WeenieObject& /*source*/, uint32_t /*status*/) {}

    // Trade with another player
    virtual void OnTradeAsked(WeenieObject& /*source*/, InstanceID /*asker*/, InstanceID /*asked*/,
                              const wpstring& /*name*/) {}
    virtual void OnTradeOpened(WeenieObject& /*source*/) {}
    virtual void OnTradeEnded(WeenieObject& /*source*/, InstanceID /*who*/, uint32_t) {}
    virtual void OnTradeAccepted(WeenieObject& /*source*/, InstanceID /*who*/) {}
    virtual void OnTradeDeclined(WeenieObject& /*source*/, InstanceID /*who*/) {}
    virtual void OnTradeEmptied(WeenieObject& /*source*/) {}
    virtual void OnTradeReset(WeenieObject& /*source*/) {}
    virtual void OnTradeItemAdded(WeenieObject& /*source*/, InstanceID /*owner*/, InstanceID /*item*/,
                                  uint32_t /*amount*/) {}
    virtual void OnTradeItemRemoved(WeenieObject& /*source*/, InstanceID /*owner*/, InstanceID /*item*/) {}

    // Shops
    virtual void OnCatalogOpened(WeenieObject& /*source*/, const StringInfo& /*header*/,
                                 const std::vector<UIShop>& /*shops*/) {}
    virtual void OnCatalogClosed(WeenieObject& /*source*/) {}
    virtual void OnShopOpened(WeenieObject& /*source*/, const UIShop& /*shop*/) {}
    virtual void OnSalesChanged(WeenieObject& /*source*/, const UIShop& /*shop*/) {}
    virtual void OnStockChanged(WeenieObject& /*source*/, InstanceID /*item*/, int32_t /*stock*/) {}
    virtual void OnSalesPaged(WeenieObject& /*source*/, uint32_t /*first*/, uint32_t /*total*/) {}
    virtual void OnShopClosed(WeenieObject& /*source*/) {}
    virtual void OnPurchaseAsked(WeenieObject& /*source*/, const wpstring& /*product*/, uint32_t /*quantity*/,
                                 const wpstring& /*currency*/, uint32_t /*cost*/) {}
    virtual void OnConsignmentsOpened(WeenieObject& /*source*/, const UIShop& /*shop*/) {}
    virtual void OnConsignmentsChanged(WeenieObject& /*source*/, const UIShop& /*shop*/) {}
    virtual void OnConsignmentsClosed(WeenieObject& /*source*/) {}
    virtual void OnConsignmentsAllowed(WeenieObject& /*source*/, bool /*areAllowed*/) {}

    // Pets
    virtual void OnPetAdded(WeenieObject& /*source*/, InstanceID /*pet*/, const StringInfo& /*name*/, uint32_t /*icon*/,
                            uint32_t /*mode*/) {}
    virtual void OnPetRemoved(WeenieObject& /*source*/, InstanceID /*pet*/) {}
    virtual void OnPetNamed(WeenieObject& /*source*/, InstanceID /*pet*/, const StringInfo& /*name*/) {}
    virtual void OnPetModeChanged(WeenieObject& /*source*/, InstanceID /*pet*/, uint32_t /*mode*/) {}
    virtual void OnPetEndangered(WeenieObject& /*source*/, InstanceID /*pet*/) {}

private:
    friend EventRegistry;

    SmallVector<EventRegistry*, 4> registries;  // one entry for each registration
};
