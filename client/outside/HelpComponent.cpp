/*
 * Loads the help component and its two plug-ins at construction and passes the client's calls on
 * to them. Loading only finds the exported functions; the component itself is made by Create for
 * one render device and given up by Release. Each call tests the pointer that it needs, so a
 * missing library leads to false and not to a crash. Plug-ins are ended before the component goes,
 * because ending them requires that it still exists.
 */
#include "client/outside/HelpComponent.h"

#include "client/data/text/StringInfo.h"
#include "platform/File.h"
#include "platform/FileUpdate.h"

namespace {

// True when there was something to release.
bool ReleaseObject(IHelpObject* object) {
    // The callers use the returned object only as a yes or no, so its reference is given back at
    // once.
    if (object) object->Release();
    return object != nullptr;
}

}  // namespace

void HelpComponent::Plugin::Load(const std::string& path) {
    library.Load(path);
    execute = library.Find<ExecutePluginFunction>("ExecutePlugin");
    terminate = library.Find<TerminatePluginFunction>("TerminatePlugin");
}

HelpComponent::HelpComponent(const PString& folder) {
    current = this;
    // File names are appended directly, so a folder that is passed in must end with its separator.
    const std::string place = folder.IsEmpty() ? platform::FolderPart(platform::ProgramPath()) : folder.Text();
    // Loaded only as a probe, in a temporary. If it fails, nothing else is loaded, create stays
    // null and Create answers false.
    hasXmlLibrary = platform::Library(place + "msxml4.dll").IsLoaded();
    if (!hasXmlLibrary) return;
    library.Load(place + "mirewell.dll");
    create = library.Find<MirewellCreateFunction>("MirewellCreate");
    helpPlugin.Load(place + "plugins/ZR2HelpPlugin.dll");
    pluginManager.Load(place + "plugins/ZR2PluginManager.dll");
}

HelpComponent::~HelpComponent() {
    Release();
    current = nullptr;
}

bool HelpComponent::Create(platform::Window window, void* renderDevice) {
    constexpr uint32_t Setting = 105, SettingKind = 2;
    // Gives up a component of an earlier device first, so a second call does not leave one behind.
    Release();
    if (!create || !renderDevice) return false;
    const wpstring folder = PString(platform::CurrentFolder()).ToWide();
    component = create(window.Number(), renderDevice, folder.Text(), 0, 0, 0, 0);
    if (component) component->SetSetting(Setting, SettingKind, 0);
    return component != nullptr;
}

void HelpComponent::Release() {
    // Both calls need the component, so they come before it is cleared. The exchange makes a
    // repeated Release harmless.
    TerminateHelpPlugin();
    TerminatePluginManager();
    ReleaseObject(std::exchange(component, nullptr));
}

void HelpComponent::Update() {
    if (component) component->Update();
}

bool HelpComponent::OnMessage(platform::Window window, uint32_t message, uintptr_t first, intptr_t second,
                              intptr_t* changeable) {
    return component && ReleaseObject(component->OnMessage({window.Number(), message, first, second}, changeable));
}

bool HelpComponent::TranslateAccelerator(const platform::Message& message) {
    return component &&
           component->TranslateAccelerator({message.window.Number(), message.message, message.wParam, message.lParam});
}

bool HelpComponent::ForwardInput(platform::Point cursor) {
    return component && component->ForwardInput(cursor.x, cursor.y);
}

bool HelpComponent::IsWindowActive() {
    return component && ReleaseObject(component->GetActiveWindow());
}

bool HelpComponent::CloseWindow() {
    // Asked before closing, since the answer tells whether there was something to close.
    const bool wasActive = IsWindowActive();
    if (wasActive) component->CloseWindow(0);
    return wasActive;
}

bool HelpComponent::ShowTopic(uint32_t token, uint32_t table) {
    StringInfo topic;
    topic.Set(token, table);
    // The temporary string lives until the end of this full expression, so the pointer holds
    // during Run but not after it.
    return Run(helpPlugin, token ? topic.ToString().Text() : nullptr);
}

bool HelpComponent::Run(const Plugin& plugin, const char16_t* topic) {
    // Ends an earlier run of the same plug-in first, whether or not the new one can start.
    Terminate(plugin);
    if (!component || !plugin.execute) return false;
    plugin.execute(
        component, [] { return 0; }, topic);
    return true;
}

bool HelpComponent::Terminate(const Plugin& plugin) {
    if (!component || !plugin.terminate) return false;
    plugin.terminate();
    return true;
}
