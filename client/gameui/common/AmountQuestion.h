#pragma once

// "How many?" One window asks for all others, and all hear its answer: by its number each knows whether it is his.
//
//     AmountQuestion amount;
//     amount.Ask(name, most, container);
//     void OnAmountChosen(uint32_t request, uint32_t chosen) override { if (amount.IsAnswered(request)) ... }
//
// A question ends with its owner, and when he asks another one.

#include <optional>
#include <utility>

#include "client/data/text/StringInfo.h"
#include "client/events/GameEventRegistry.h"

class AmountQuestion {
public:
    AmountQuestion() = default;
    AmountQuestion(const AmountQuestion&) = delete;
    AmountQuestion& operator=(const AmountQuestion&) = delete;
    ~AmountQuestion() { Cancel(); }

    // It is withdrawn when the watched container is closed or goes. All of them are proposed, unless the asker knows
    // better.
    void Ask(const StringInfo& label, uint32_t most, InstanceID watched, InstanceID other = InstanceID::Null,
             std::optional<uint32_t> proposed = {}) {
        Cancel();
        number = ++last;
        GameEventRegistry::Tell(game_event::AmountAsked, number, label, proposed.value_or(most), most, watched, other);
    }
    void Cancel() {
        if (const uint32_t open = std::exchange(number, 0)) GameEventRegistry::Tell(game_event::AmountCancelled, open);
    }
    // Once.
    bool IsAnswered(uint32_t request) { return request && request == number && std::exchange(number, 0); }

private:
    static inline uint32_t last = 0;  // of all questions

    uint32_t number = 0;  // 0 while nothing is asked
};
