#pragma once

// What the game's scripts ask of parts of the program that come and go. Whoever runs them hands these in; while one is
// missing, scripts are answered at once with 0.

#include "client/qualities/records/Presence.h"
#include "client/script/ScriptServices.h"

class OrnContext;
class StringInfo;

// Asks the player over whatever screen he sees. His yes or no is told to the game (PopupAnswered).
class Questions {
public:
    virtual ~Questions() = default;
    // Answers the popup's number, or 0 where no screen is.
    virtual uint32_t ShowQuestion(const StringInfo& text) = 0;
    // False once it has gone, be it answered or not.
    virtual bool IsOpen(uint32_t popup) const = 0;
};

class GameServices : public ScriptServices {
public:
    Questions* questions = nullptr;
    Presence* presence = nullptr;

    // Of the machine that runs this. Null when it runs no game.
    static GameServices* Of(const OrnContext& context);
    // Of the machine that runs the game's scripts at present.
    static GameServices* OfGame();
};
