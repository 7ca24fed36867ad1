/*
 * Ties windows to their TWin objects and pumps messages to them. Run and RunIdle fetch a message,
 * Translate offers it to the accelerators, the filter and the active dialog, and the system then
 * hands it to a window procedure, which comes back through Dispatch. Dispatch finds the object by
 * a window property that counts only while the object is in the live set, so registering and
 * unregistering must stay paired. While quitWhenMainCloses is set, the end of the main window, or
 * of the last window when there is no main one, posts the quit message.
 */
#include "launcher/winlib/TWinApp.h"

#include <unordered_set>
#include <utility>

#include "platform/win/Dialog.h"
#include "platform/win/Display.h"

namespace launcher {

using platform::Message;
using platform::Window;
namespace message = platform::message;

namespace {

constexpr const char* ObjectProperty = "~~E";
constexpr const char* FontProperty = "~~WM_FONT";

TWinApp* current = nullptr;
bool areButtonsSwapped = false;

// The objects of all windows that this library serves. A property may outlive its object; this set does not.
std::unordered_set<TWin*>& LiveObjects() {
    static std::unordered_set<TWin*> objects;
    return objects;
}

TWin* ObjectOf(Window window) {
    // The stored address is only looked up in the set, not followed, so a property left behind by
    // a deleted object yields null.
    auto* const object = reinterpret_cast<TWin*>(window.Property(ObjectProperty));
    return LiveObjects().contains(object) ? object : nullptr;
}

void CollectObjects(Window window, std::vector<TWin*>& out) {
    if (TWin* const object = ObjectOf(window)) out.push_back(object);
    for (const Window child : window.Children())
        CollectObjects(child, out);
}

}  // namespace

TWinApp::TWinApp(const platform::Resources& module, std::string commandLine, platform::ShowMode show)
    : module(module), commandLine(std::move(commandLine)), show(show) {
    if (!current) current = this;
    areButtonsSwapped = platform::GetDisplayMetrics().mouseButtonsSwapped;
}

TWinApp::~TWinApp() {
    SetMessageFilter(nullptr);
    if (current == this) current = nullptr;
}

TWinApp* TWinApp::Get() {
    return current;
}

bool TWinApp::AreMouseButtonsSwapped() {
    return areButtonsSwapped;
}

// Fixes the choice for good, even with null: RegisterWindow picks no main window by itself
// afterwards.
void TWinApp::SetMainWindow(TWin* window) {
    mainWindow = window;
    mainIsFixed = true;
}

// The old filter hears Detached before the new one is in place. Filters are not owned: nothing
// here deletes them.
void TWinApp::SetMessageFilter(TMessageFilter* newFilter) {
    if (filter) filter->Detached(*this);
    filter = newFilter;
    if (filter) filter->Attached(*this);
}

bool TWinApp::RegisterWindow(TWin& window) {
    if (!window.Hwnd()) return false;
    ++windowCount;
    LiveObjects().insert(&window);
    window.Hwnd().SetProperty(ObjectProperty, reinterpret_cast<uintptr_t>(&window));
    if (MayBecomeMain(window)) mainWindow = &window;
    return true;
}

bool TWinApp::UnregisterWindow(TWin& window) {
    if (!window.Hwnd()) return false;
    --windowCount;
    LiveObjects().erase(&window);
    window.Hwnd().RemoveProperty(ObjectProperty);
    return true;
}

void TWinApp::Forget(const TWin& window) {
    for (TWin** const slot : {&beingCreated, &activeDialog, &acceleratorWindow, &mainWindow}) {
        if (*slot == &window) *slot = nullptr;
    }
}

TWin* TWinApp::FindObject(Window window) {
    if (!window) return nullptr;
    if (TWin* const object = ObjectOf(window)) return object;
    TWin* const created = beingCreated;
    if (!created) return nullptr;
    // Windows sends a new window its first messages before the creating call returns the handle,
    // so the object learns its handle here, from the message.
    created->hwnd = window;
    created->Attach();
    return created;
}

bool TWinApp::Dispatch(TWinMessage& record) {
    TWin* const window = FindObject(record.hwnd);
    if (!window) {
        // The control's object may come later and takes the font over then.
        if (record.message == message::SetFont) record.hwnd.SetProperty(FontProperty, record.wParam);
        return false;
    }
    record.object = window;
    const bool handled = window->HandleMessage(record);
    // A handled message gives 1, an unhandled one 0 for a dialog and the default procedure's
    // answer for a window. A result set by the handler beats all three.
    const intptr_t value = handled || record.fromDialog ? handled : window->DefaultProc(record);
    if (!record.resultSet) record.result = value;
    if (record.message == message::Destroy) {
        OnWindowDestroyed(*window);
        if (window->Is(TWin::AutoDelete)) delete window;
    }
    if (record.message == message::SettingChange) OnSettingChange();
    return true;
}

void TWinApp::OnWindowDestroyed(TWin& window) {
    const bool isLast = !mainWindow && windowCount == 0;
    if (!quitWhenMainCloses || (mainWindow != &window && !isLast)) return;
    // Gathered before anything is deleted, as deletion changes the window tree being walked.
    // Parents come before their children, so a child may be gone when its turn comes.
    std::vector<TWin*> objects;
    for (const Window top : platform::TopLevelWindows())
        CollectObjects(top, objects);
    for (TWin* const object : objects) {
        if (!LiveObjects().contains(object)) continue;  // went with another
        object->Detach();
        if (object->Is(TWin::AutoDelete)) {
            delete object;
        } else {
            object->OnBeforeDestroy();
        }
    }
    platform::PostQuitMessage(0);
}

void TWinApp::OnSettingChange() {
    areButtonsSwapped = platform::GetDisplayMetrics().mouseButtonsSwapped;
}

void TWinApp::CloseMainWindow() {
    if (mainWindow) mainWindow->Close();
}

int TWinApp::Run() {
    Message next;
    while (platform::GetMessage(next))
        Translate(next);
    return static_cast<int>(next.wParam);
}

int TWinApp::RunIdle() {
    Message next;
    for (int32_t count = 0;;) {
        while (platform::PeekMessage(next)) {
            // PeekMessage hands out the quit message like any other, so it has to be recognised
            // here; GetMessage reports it by returning false.
            if (next.message == message::Quit) return static_cast<int>(next.wParam);
            Translate(next);
            count = 0;
        }
        // Idle work is done in steps: OnIdle(0), then OnIdle(1) if that returned true, with
        // waiting messages served in between. The first false makes the loop block in GetMessage,
        // and the next message restarts the count at 0.
        if (mainWindow && mainWindow->Is(TWin::Attached) && mainWindow->OnIdle(count++)) continue;
        if (!platform::GetMessage(next)) return static_cast<int>(next.wParam);
        Translate(next);
        count = 0;
    }
}

void TWinApp::Translate(const Message& next) {
    // Called for its side effect: a window still without an object is bound to the one being
    // created.
    FindObject(next.window);
    const bool hasAccelerators = acceleratorWindow && acceleratorWindow->Accelerators();
    if (hasAccelerators &&
        platform::TranslateAccelerator(acceleratorWindow->Hwnd(), acceleratorWindow->Accelerators().Table(), next)) {
        platform::DispatchMessage(next);  // the key still reaches its window
        return;
    }
    if (filter && !filter->Filter(next)) return;
    if (activeDialog && platform::IsDialogMessage(activeDialog->Hwnd(), next)) return;
    platform::TranslateMessage(next);
    platform::DispatchMessage(next);
}

}  // namespace launcher
