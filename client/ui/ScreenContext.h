#pragma once

// What the screens before the game share, as each is gone before the next one comes: the account's characters, and the
// music.

#include <map>
#include <memory>

#include "client/events/GameEventListener.h"
#include "client/qualities/appearance/CharacterSet.h"

class UIScreenManager;
class gmCharGenResult;

class ScreenContext final : private GameEventListener {
public:
    explicit ScreenContext(UIScreenManager& screenManager);
    ~ScreenContext() override;

    // Empty before the server has told it.
    const CharacterSet& GetCharacterSet() const { return characters; }
    bool HasCharacterSet() const { return hasCharacters; }
    // As the server calls it, and wants to hear it with whatever is asked about the characters.
    const PString& GetAccount() const { return characters.account; }
    void OnCharacterSet(const CharacterSet& set) override;
    // What the server said since, of one that is there already.
    void SetWaitsForDeletion(InstanceID character, uint32_t waits);
    // Somebody new belongs to the account from now on, whatever screen is shown.
    void OnCharacterAdded(uint32_t result, const CharacterEntry& character, uint32_t detail) override;

    // Fades out what is heard. 0 for silence.
    void PlayMusic(DataID music);
    bool IsMusicOver() const;

    // The next list of characters begins with him.
    void Select(InstanceID character);
    // In the list of characters; the next screen that has such a list begins with it.
    uint32_t selectedCharacter = 0;

    // New characters to begin with, by the sum of race and sex, once they were made; and the one that the player chose.
    std::map<uint32_t, std::shared_ptr<gmCharGenResult>> newcomers;
    uint32_t selectedNewcomer = 0;

private:
    UIScreenManager& manager;
    CharacterSet characters;
    bool hasCharacters = false;
    uint32_t music = 0;
};
