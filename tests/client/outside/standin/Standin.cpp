/*
 * Plays a talk client and a help component, and writes what is asked of them, line by line, into
 * one string that StandinCalls hands to the test. The exported functions make the objects; each
 * starts with one reference and deletes itself when the last is released. The talk client answers
 * within the call, through what Initialize was given, so Initialize has to come first. The string
 * is part of the library and can be read only while that is loaded.
 */
#include "tests/client/outside/standin/Standin.h"

#include "client/outside/IHelpComponent.h"
#include "talkclient/ITalkClient.h"

#define STANDIN_EXPORT extern "C" [[gnu::visibility("default")]]

STANDIN_EXPORT std::string* StandinCalls() {
    static std::string calls;
    return &calls;
}

namespace {

void Note(const std::string& call) {
    *StandinCalls() += call + '\n';
}

// Cuts each unit down to one char, which is enough for ASCII. A null pointer is written as "null".
std::string Narrow(const char16_t* text) {
    return text ? std::string(text, text + std::char_traits<char16_t>::length(text)) : "null";
}

class TalkStandin final : public ITalkClient {
public:
    online::Result QueryInterface(const online::InterfaceId&, void**) override { return online::NoInterface; }
    uint32_t AddRef() override { return ++references; }
    // Notes each release, not just the last, so a reference given back too often or too seldom
    // shows in the log. The count is copied first because the object may be gone by the return.
    uint32_t Release() override {
        Note("talk released");
        const uint32_t left = --references;
        if (left == 0) delete this;
        return left;
    }
    // The call is noted even when it is refused. If one of the three pointers is missing, nothing
    // is stored. Only the event sink is held by a reference; the network and the result sink have
    // to outlive their use here.
    online::Result Initialize(IChatNetwork* chatNetwork, ITalkEventSink* events, ITalkResultSink* results,
                              const char16_t* engineText) override {
        Note("talk initialized for " + Narrow(engineText));
        if (!chatNetwork || !events || !results) return online::Unexpected;
        network = chatNetwork;
        eventSink = events;
        resultSink = results;
        eventSink->AddRef();
        return online::Ok;
    }
    online::Result Shutdown() override {
        Note("talk shut down");
        // Gives back the reference that Initialize took, if there was one.
        if (eventSink) eventSink->Release();
        return online::Ok;
    }
    // Says what it hears, and that the request was done whose number it is.
    online::Result HandleMessage(uint32_t length, const uint8_t* bytes) override {
        const std::string message(bytes, bytes + length);
        Note("talk heard " + message);
        // The words are fixed, but the bytes go back as the parameters: for "hi" the listener gets
        // 2 bytes. The same bytes then go out through the network, whose result becomes the result
        // of the call.
        eventSink->OnNotification(7, u"Eva", u"Hello", length, bytes);
        return network->Send(length, bytes);
    }
    online::Result SendRequestEx(int32_t value, const char16_t* text, uintptr_t context1, uintptr_t context2, uint32_t,
                                 const uint8_t*) override {
        // The answer comes before this call returns, and it is a failure although the call itself
        // succeeds. Both contexts are returned untouched, which lets a caller find its request by
        // them.
        resultSink->OnRequestExDone(online::Failure, value, text, context1, context2);
        return online::Ok;
    }
    online::Result SendRequest(uint32_t, uint32_t, uintptr_t, uintptr_t, uint32_t, const uint8_t*) override {
        return online::NotImplemented;
    }
    online::Result Update() override { return online::Ok; }
    online::Result SetTime(double) override { return online::Ok; }
    online::Result SetName(const char16_t*) override { return online::Ok; }
    online::Result Reserved9(uint32_t, uint32_t) override { return online::NotImplemented; }
    online::Result Reserved10(uint32_t, uint32_t, uint32_t, uint32_t, uint32_t, uint32_t) override {
        return online::NotImplemented;
    }
    online::Result Reserved11(uint32_t) override { return online::NotImplemented; }
    online::Result Reserved12(uint32_t, uint32_t, uint32_t, uint32_t, uint32_t) override {
        return online::NotImplemented;
    }
    online::Result Reserved15(uint32_t) override { return online::NotImplemented; }
    online::Result Reserved16(uint32_t) override { return online::NotImplemented; }

private:
    uint32_t references = 1;
    IChatNetwork* network = nullptr;
    ITalkEventSink* eventSink = nullptr;
    ITalkResultSink* resultSink = nullptr;
};

// Its one window is open after key 1 and until it is closed.
class HelpStandin final : public IHelpComponent {
public:
    void Release() override {
        Note("help released");
        if (--references == 0) delete this;
    }
    // Compares the text, not the pointer, and adds no reference, unlike GetActiveWindow.
    IHelpObject* FindPlugin(const char16_t* window) override {
        return isOpen && window == std::u16string_view(u"zr2help") ? this : nullptr;
    }
    void Update() override { Note("help frame"); }
    IHelpObject* OnMessage(const HelpMessage& message, intptr_t* second) override {
        // Once open, the window stays so whatever messages follow, until CloseWindow.
        isOpen = isOpen || message.first == 1;
        if (second) *second = 0;
        // An object returned from here carries a new reference, which the caller has to release.
        return GetActiveWindow();
    }
    void CloseWindow(int32_t) override { isOpen = false; }
    IHelpObject* GetActiveWindow() override {
        // Adds 1 if the window is open and 0 if not, so a reference is counted only when an object
        // is returned.
        references += isOpen;
        return isOpen ? this : nullptr;
    }
    void SetSetting(uint32_t setting, uint32_t kind, uint32_t value) override {
        Note("help setting " + std::to_string(setting) + ' ' + std::to_string(kind) + ' ' + std::to_string(value));
    }
    // An open window takes input left of 100: x = 99 is taken, x = 100 is not.
    bool ForwardInput(int32_t x, int32_t) override { return isOpen && x < 100; }
    bool TranslateAccelerator(const HelpMessage& message) override { return message.first == 'H'; }

private:
    int references = 1;
    bool isOpen = false;
};

}  // namespace

STANDIN_EXPORT bool CreateTalkClient(void** out, int32_t skipCoreStartup, uint32_t debugFlags) {
    // One of the bits in 0x1600 is enough for "quietly": 0x200 alone would do. With 1 as the
    // second argument the line reads "talk made 1 quietly".
    Note("talk made " + std::to_string(skipCoreStartup) + (debugFlags & 0x1600 ? " quietly" : ""));
    *out = static_cast<ITalkClient*>(new TalkStandin);
    return true;
}

STANDIN_EXPORT IHelpComponent* MirewellCreate(uintptr_t window, void*, const char16_t*, uint32_t, uint32_t, uint32_t,
                                              uint32_t) {
    Note("help made in " + std::to_string(window));
    return new HelpStandin;
}

// Calls back once, during the call, and logs the number it gets next to the topic.
STANDIN_EXPORT void ExecutePlugin(IHelpComponent*, HelpPluginCallback* callback, const char16_t* topic) {
    Note("plug-in shows " + Narrow(topic) + ' ' + std::to_string(callback()));
}

STANDIN_EXPORT void TerminatePlugin() {
    Note("plug-in ended");
}
