#pragma once

// Windows made from a dialog template: one of the program's resources by number or name, or one in memory.
//
// A TDlg is modal: Create runs it and answers its result. A TModelessDlg stands beside its parent, and a TChildDlg in
// it, made together with it.

#include "launcher/winlib/TWin.h"
#include "platform/win/Dialog.h"
#include "platform/win/Resources.h"

namespace launcher {

class TDlg : public TWin {
public:
    TDlg(TWin* parent, platform::ResourceName name, TWinApp* app = nullptr);
    // The template is the caller's and outlives the window.
    TDlg(TWin* parent, const platform::DialogTemplate& memoryTemplate, TWinApp* app = nullptr);

    void SetFocusControl(int32_t id) { focusControl = id; }
    intptr_t Result() const { return result; }

    const char* GetClassName() const override { return "TDlg"; }
    void FillWindowClass(platform::WindowClass& out) const override;
    intptr_t Create() override;
    void Destroy() override;
    void Subclass() override {}
    void Unsubclass() override {}
    bool OnMenuCommand(int32_t id, bool byAccelerator) override;
    bool OnControlCommand(int32_t id, platform::Window control, uint32_t code) override;
    bool OnHelp(const platform::HelpInfo& info) override;
    bool OnInitDialog(platform::Window focus, intptr_t parameter) override;
    bool OnNextDlgCtl(uintptr_t, bool) override { return false; }

    virtual void RegisterChildClasses();
    // Null: there is no help to show.
    virtual const char* GetHelpFile() const { return nullptr; }
    virtual bool OnButton(int32_t id);
    virtual bool OnOk() { return false; }
    virtual bool OnCancel() { return false; }
    virtual void EndWith(int32_t id);

protected:
    const platform::DialogTemplate* Template() const;
    void PrepareCreation();

    intptr_t result = 0;

private:
    const platform::ResourceName name;
    const platform::DialogTemplate* const memoryTemplate = nullptr;
    int32_t focusControl = 0;  // 0: the first one
};

class TModelessDlg : public TDlg {
public:
    using TDlg::TDlg;

    intptr_t Create() override;
    void Destroy() override { TWin::Destroy(); }
    void OnDestroy() override;
};

class TChildDlg : public TModelessDlg {
public:
    template <class Source>
    TChildDlg(TWin* parent, const Source& source, TWinApp* app = nullptr) : TModelessDlg(parent, source, app) {
        SetState(CreatedByParent);
    }
};

}  // namespace launcher
