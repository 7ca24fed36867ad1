#pragma once

// Trade with another player, shops, goods that others sell for the player, and his pets.

#include "client/glue/calls/WeenieCall.h"

namespace weenie_call {

// --- with another player ---
inline const WeenieCall<void(InstanceID partner)> AcceptTrade{0xB8};
inline const WeenieCall<void()> EndTrade{0xB9};
inline const WeenieCall<void()> AcceptOffers{0xBA};
inline const WeenieCall<void()> DeclineOffers{0xBB};
inline const WeenieCall<void(InstanceID item, uint32_t amount)> OfferItem{0xBC};
inline const WeenieCall<void(InstanceID item)> WithdrawItem{0xBD};

// --- shops, which a catalogue leads to ---
inline const WeenieCall<void(uint32_t shop)> EnterShop{0xD8};
inline const WeenieCall<void()> LeaveCatalog{0xD5};
inline const WeenieCall<void()> LeaveShop{0xD4};
inline const WeenieCall<void()> NextSales{0xD9};
inline const WeenieCall<void()> PreviousSales{0xDA};
inline const WeenieCall<void(uint32_t order)> SortSales{0xDB};
// How many of it he can buy.
inline const WeenieCall<uint32_t(InstanceID item)> CountAffordable{0xD3};
inline const WeenieCall<void(InstanceID item, uint32_t amount, uint32_t place)> Buy{0xD0};
inline const WeenieCall<void(bool isYes)> AnswerPurchase{0xD1};

// --- what others sell for him ---
inline const WeenieCall<void()> OpenConsignments{0xDF};
inline const WeenieCall<void()> EnterConsignments{0xD7};
inline const WeenieCall<void()> LeaveConsignments{0xD6};
inline const WeenieCall<float()> ConsignmentFee{0xDE};
inline const WeenieCall<void(InstanceID item, uint32_t amount, uint32_t price)> Consign{0xDD};
inline const WeenieCall<void(InstanceID item, uint32_t amount, uint32_t sale)> Restock{0xDC};
// Either the money, or the goods back.
inline const WeenieCall<void(uint32_t sale, bool isSold)> Collect{0xE0};

// --- pets ---
inline const WeenieCall<void(InstanceID target)> LetPetsAttack{0xE1};
inline const WeenieCall<void()> LetPetsStrengthen{0xE2};
inline const WeenieCall<void()> LetPetsHeal{0xE3};
inline const WeenieCall<void()> CallPetsBack{0xE4};
inline const WeenieCall<void(InstanceID pet, uint32_t mode)> SetPetMode{0xE5};
inline const WeenieCall<void(InstanceID pet, const wpstring& name)> RenamePet{0xE6};

}  // namespace weenie_call
