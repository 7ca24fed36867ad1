#pragma once

// What screens and scripts ask of the program itself. The application answers; who needs it is handed it.

#include "core/PString.h"

struct NetErrorRecord;

class IProgram {
public:
    // It ends after the frame.
    virtual void Quit() = 0;
    // A picture of the screen, among the player's documents.
    virtual void CaptureScreen() = 0;
    // In the game the picture is as large as the player chose; before it, it has the size that those screens are made
    // for.
    virtual void UseChosenResolution(bool on) = 0;

    // --- the game connection ---
    // Success means that it is being made. What becomes of it, the network's listeners hear.
    [[nodiscard]] virtual NetErrorRecord Connect() = 0;
    // The server and its state, in the player's language; of a connection that ended, why it did.
    virtual const wpstring& GetConnectionText() const = 0;
    virtual const wpstring& GetHost() const = 0;
    virtual int32_t GetPort() const = 0;
    virtual uint32_t GetCryptoErrorCode() const = 0;

    // --- who plays ---
    // Whom the command line names. Only the first who asks is told; empty for nobody.
    virtual wpstring TakeCharacterName() = 0;

protected:
    ~IProgram() = default;
};
