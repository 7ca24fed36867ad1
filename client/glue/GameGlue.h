#pragma once

// The glue module that the game's scripts run with: the engine's types and those of the game, which all join one table,
// under the versions that compiled libraries ask for.

#include "client/glue/EngineGlue.h"

class GameGlue final : public EngineGlue {
public:
    static constexpr const char* ModuleName = "BindforgeGame";
    static constexpr const char* BuildStamp = "vantor Thu Dec 13 19:36:58 2001";
    static constexpr uint32_t Signature = 317725;

    bool VersionCheck(const PString& module, const PString& stamp, PString& message) override;
    void VersionNumbers(uint32_t& first, uint32_t& second) const override {
        first = Signature;
        second = EngineGlue::Signature;
    }
    bool CheckVersionNumbers(uint32_t first, uint32_t second) const override {
        return first == Signature && EngineGlue::CheckVersionNumbers(first, second);
    }
};
