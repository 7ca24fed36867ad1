#pragma once

#include "launcher/winlib/TControl.h"

namespace launcher {

class TLineEdit;

// Has a say in what an edit field takes. `flags` tells what it wants to be asked and told.
class TInputChecker {
public:
    enum Flag : uint32_t {
        GotFocus = 0x2,
        LostFocus = 0x4,
        MayLoseFocus = 0x8,
        Pasted = 0x10,
        Characters = 0x20,
        Changed = 0x40,
        Pastes = 0x80,
    };

    explicit TInputChecker(uint32_t flags) : flags(flags) {}
    virtual ~TInputChecker() = default;

    virtual void OnGotFocus(TLineEdit& /*edit*/) {}
    virtual void OnLostFocus(TLineEdit& /*edit*/) {}
    virtual bool CanLoseFocus(TLineEdit& /*edit*/) { return true; }
    virtual void OnPasted(TLineEdit& /*edit*/) {}
    virtual bool TakesCharacter(TLineEdit& /*edit*/, char16_t /*character*/) { return true; }
    virtual void OnChanged(TLineEdit& /*edit*/) {}
    virtual bool TakesPaste(TLineEdit& /*edit*/, std::u16string_view /*text*/) { return true; }

    const uint32_t flags;
};

struct TSelection {
    uint32_t start = 0;
    uint32_t end = 0;
};

class TLineEdit : public TControl {
public:
    using TControl::TControl;
    const char* GetClassName() const override { return platform::edit::Class; }

    void SetChecker(TInputChecker* newChecker) { checker = newChecker; }

    TSelection GetSel() const;
    void SetSel(TSelection selection);
    bool Undo();  // whether there was something to undo
    // -1: the line of the caret. With `toStart` the caret goes to its start.
    bool SelectLine(int32_t line, bool toStart);
    // Both keep the selection, moved by what came in before it.
    void ReplaceAt(TSelection place, std::string_view text);
    void Insert(uint32_t place, std::string_view text) { ReplaceAt({place, place}, text); }
    void ScrollLines(int32_t lines);

    bool HandleMessage(TWinMessage& message) override;
    bool OnReflectedCommand(uint32_t code) override;
    bool OnClipboardCommand(uint32_t message) override;

private:
    bool Asks(uint32_t flag) const { return checker && (checker->flags & flag); }

    TInputChecker* checker = nullptr;
};

}  // namespace launcher
