#pragma once

// A skin paints the background of a window and of all that stands in it: texts, check boxes, group boxes and pages of
// other dialogs, also where these have no object of their own. It replaces their window procedures and puts the earlier
// ones back when it is detached.

#include "launcher/winlib/TWin.h"

namespace launcher {

class TSkinBase : public TWinHook {
public:
    ~TSkinBase() override = default;

    virtual bool Attach(TWin& window);
    // False when it was not attached.
    virtual bool Detach(TWin& window);
    // Whether the message was handled; its result is set then.
    virtual bool OnMessage(TWinMessage& message) = 0;

    int Filter(TWinMessage& message) final { return OnMessage(message) ? Eaten : 0; }
    void Detached(TWin& window) final { std::erase(windows, &window); }

protected:
    void DetachAll();
    const std::vector<TWin*>& Windows() const { return windows; }

private:
    std::vector<TWin*> windows;
};

class TSkin : public TSkinBase {
public:
    // Which children the background spares, so that it is never seen where they are.
    enum class Clipping : uint8_t { None, Children, ChildrenAndFrames };

    explicit TSkin(Clipping clipping = Clipping::Children) : clipping(clipping) {}
    ~TSkin() override { DetachAll(); }

    bool Attach(TWin& window) override;
    bool Detach(TWin& window) override;
    void OnSetup(bool before, TWin& window) override;
    void OnDetach(bool before, TWin& window) override;
    bool OnMessage(TWinMessage& message) override;

    virtual bool ShouldClip(platform::Window child) const;
    virtual void PaintGroupBox(TDC& dc, platform::Window groupBox);
    virtual void ClipChildren(TDC& dc, platform::Window window);
    // The background of a page that stands in the skinned window: what lies behind it there.
    virtual bool EraseForeign(TDC& dc, int32_t id, platform::Window page);
    // The colours for a text. False leaves them to the window.
    virtual bool CtlColor(TDC& dc, int32_t id, platform::Window control, platform::DrawHandle& brush);
    virtual bool PaintBackground(TDC& /*dc*/, platform::Window /*window*/) { return false; }

    // The skin that serves a window; null when none does.
    static TSkin* Of(platform::Window window);

private:
    static intptr_t Proc(platform::Window window, uint32_t message, uintptr_t wParam, intptr_t lParam);
    bool HandleChild(platform::Window window, uint32_t message, uintptr_t wParam, intptr_t lParam, intptr_t& result);
    bool AnswerColors(uintptr_t canvas, platform::Window control, intptr_t& result);
    void PaintGroupBoxDamage(platform::Window groupBox, uintptr_t given);
    // Dialogs and group boxes. With `siblings` also those behind it; `always` takes what may become a dialog later.
    void SubclassTree(platform::Window window, bool siblings, bool always);
    void Subclass(platform::Window window, bool always);
    static void UnsubclassTree(platform::Window window);

    const Clipping clipping;
};

}  // namespace launcher
