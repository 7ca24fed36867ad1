/*
 * Runs windows that are made from dialog templates. Both Create methods find the template,
 * register the window classes and note the object in the application before the platform makes the
 * dialog. A modal Create returns only after Destroy has ended the dialog, and hands back result; a
 * modeless one returns at once with 1 or 0. OK and Cancel, by button or key, meet in
 * OnControlCommand and close the dialog through EndWith.
 */
#include "launcher/winlib/TDlg.h"

#include <utility>

#include "launcher/winlib/TWinApp.h"

namespace launcher {

using platform::Window;

TDlg::TDlg(TWin* parent, platform::ResourceName name, TWinApp* app) : TWin(parent, app), name(std::move(name)) {
    // A dialog is opened by its own Create call and not along with its parent; TChildDlg sets the
    // state again.
    SetState(CreatedByParent, false);
}

TDlg::TDlg(TWin* parent, const platform::DialogTemplate& memoryTemplate, TWinApp* app)
    : TWin(parent, app), memoryTemplate(&memoryTemplate) {
    SetState(CreatedByParent, false);
}

// Null when the module has no dialog of that name; both Create methods then answer 0.
const platform::DialogTemplate* TDlg::Template() const {
    return memoryTemplate ? memoryTemplate : App().Module().Dialog(name);
}

void TDlg::FillWindowClass(platform::WindowClass& out) const {
    TWin::FillWindowClass(out);
    out.proc = platform::DialogClassProc;
    out.extraBytes += platform::DialogExtraBytes;
    out.background = {};
}

void TDlg::RegisterChildClasses() {
    for (TWin* child = FirstChild(); child; child = NextChild(child))
        child->Register();
}

void TDlg::PrepareCreation() {
    // The classes have to exist before the platform makes the dialog, since a template names its
    // controls by class.
    Register();
    RegisterChildClasses();
    App().beingCreated = this;
}

intptr_t TDlg::Create() {
    const platform::DialogTemplate* const source = Template();
    if (HasWindow() || !source) return 0;
    PrepareCreation();
    // A copy, because the class name is filled in and the source may be a shared resource or the
    // caller's own.
    platform::DialogTemplate ours = *source;
    if (ours.className.empty()) ours.className = GetClassName();
    const intptr_t answer = platform::RunDialog(ours, GetParentHandle(), DialogProc);
    App().beingCreated = nullptr;
    if (App().MainWindow() == this) App().SetMainWindow(nullptr);
    return answer == -1 || answer == 0 ? 0 : result;
}

void TDlg::Destroy() {
    // Ends the loop that RunDialog is waiting in, so result must be set by then.
    platform::EndDialog(hwnd, result);
}

bool TDlg::OnInitDialog(Window, intptr_t) {
    Attach();
    if (hwnd.Id() == 0) hwnd.SetId(name.Number());  // by which scripts find the dialog
    SaveGeometry();
    Setup();
    const Window wanted = focusControl != 0 ? hwnd.Item(focusControl) : Window{};
    if (!wanted) return true;
    wanted.Focus();
    // False tells the system that the focus has been set; true lets it choose the first control.
    return false;
}

// Enter and Esc count also where the dialog has no button of that id.
bool TDlg::OnMenuCommand(int32_t id, bool byAccelerator) {
    const bool isKey = !byAccelerator && (id == 1 || id == 2);
    return isKey ? OnControlCommand(id, {}, 0) : TWin::OnMenuCommand(id, byAccelerator);
}

bool TDlg::OnControlCommand(int32_t id, Window control, uint32_t code) {
    if (id != 1 && id != 2) return TWin::OnControlCommand(id, control, code);
    if (code != 0) return false;
    // If the base reports the command as handled, the dialog stays open.
    if (!TWin::OnControlCommand(id, control, code)) EndWith(id);
    return true;
}

// The system has no viewer for help files, so a dialog with one takes the key and shows nothing.
bool TDlg::OnHelp(const platform::HelpInfo&) {
    return GetHelpFile() != nullptr;
}

bool TDlg::OnButton(int32_t id) {
    if (id == 1) return OnOk();
    return id == 2 && OnCancel();
}

void TDlg::EndWith(int32_t id) {
    // Set before OnButton, so that OnOk or OnCancel can still replace it. Their answer is not
    // looked at here: the dialog closes even if they return false.
    result = id;
    OnButton(id);
    Close();
}

intptr_t TModelessDlg::Create() {
    const platform::DialogTemplate* const source = Template();
    if (HasWindow() || !source) return 0;
    PrepareCreation();
    SetState(TakesDialogKeys);
    platform::DialogTemplate ours = *source;
    if (ours.className.empty()) ours.className = GetClassName();
    const Window made = platform::CreateDialog(ours, GetParentHandle(), DialogProc);
    App().beingCreated = nullptr;
    if (!made) return 0;
    if (platform::ActiveWindow() == made) App().SetActiveDialog(this);
    hwnd = made;
    SaveGeometry();
    Attach();
    return 1;
}

void TModelessDlg::OnDestroy() {
    // Sent before the base cleans up, with the object's address by which the parent can tell which
    // dialog is closing.
    if (Parent()) Parent()->Hwnd().Send(ChildDialogClosed, reinterpret_cast<uintptr_t>(this));
    TWin::OnDestroy();
}

}  // namespace launcher
