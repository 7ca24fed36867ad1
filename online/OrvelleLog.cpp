#include "online/OrvelleLog.h"

#include <algorithm>
#include <cstring>

#include "online/CriticalSection.h"
#include "online/DebuggerSink.h"
#include "online/EventLogHelper.h"
#include "online/GrowArray.h"
#include "online/LogFileSink.h"
#include "online/OEHashTable.h"
#include "platform/File.h"

namespace online {

namespace {

constexpr int NotTaken = 2;

struct Registration {
    Ref<LogSink> sink;
    uint32_t number;
};

struct Channel : OEHashNode<Channel, uint32_t>, SharedHeapObject {
    using OEHashNode::OEHashNode;

    bool isEnabled = true;
    GrowArray<Registration> sinks;
};

// Outlives the router: threads may still report when the process ends.
std::atomic<bool> isActive = false;

class Router {
public:
    Router() { static_cast<void>(channels.Insert(&defaultChannel)); }
    ~Router() { Stop(); }

    void Start(bool inCurrentDirectory) {
        const Guard guard(lock);
        if (isActive) return;
        // The event logs' names want the program's number, which the plain file then keeps.
        eventLogHelper = EventLogHelper::Share();
        file = Ref<LogSink>(new LogFileSink(inCurrentDirectory, TimeStamps::On));
        debugger = Ref<LogSink>(new DebuggerSink);
        isActive = true;
        AddSink(DefaultChannel, file);
        AddSink(DefaultChannel, debugger);
    }

    void Stop() {
        const Guard guard(lock);
        for (Channel *channel = channels.First(), *next; channel; channel = next) {
            next = channel->next;
            RemoveChannel(channel->key);
        }
        isActive = false;
        file = debugger = {};
        eventLogHelper = {};
    }

    PSString ProgramLog() {
        const Guard guard(lock);
        return file ? file->GetPath() : PSString();
    }

    int Dispatch(uint32_t severity, uint32_t channelId, const char* text) {
        const Guard guard(lock);
        if (severity < std::size(severityAnswers) && severityAnswers[severity]) return severityAnswers[severity];
        if (const Channel* channel = channels.Find(channelId)) {
            if (!channel->isEnabled) return NotTaken;
            const int answer = Deliver(*channel, severity, channelId, text);
            if (answer != NotTaken) return answer;
        }
        return Deliver(defaultChannel, severity, channelId, text);
    }

    uint32_t AddSink(uint32_t channelId, const Ref<LogSink>& sink) {
        const Guard guard(lock);
        Channel* channel = isActive && sink ? FindOrMake(channelId) : nullptr;
        if (!channel) return 0;
        const uint32_t number = ++registrations;
        for (Registration& each : channel->sinks) {
            if (each.sink == sink) return each.number = number;
        }
        return channel->sinks.Add({sink, number}) ? number : 0;
    }

    uint32_t RemoveChannel(uint32_t channelId) {
        const Guard guard(lock);
        Channel* channel = isActive ? channels.Find(channelId) : nullptr;
        if (!channel) return 0;
        const uint32_t count = channel->sinks.Count();
        channel->sinks.Clear();
        if (channel != &defaultChannel) delete channels.Remove(channelId);
        return count;
    }

    void EnableChannel(uint32_t channelId, bool on) {
        const Guard guard(lock);
        if (Channel* channel = FindOrMake(channelId)) channel->isEnabled = on;
    }

    void SetSeverityAnswer(uint8_t severity, uint8_t answer) {
        const Guard guard(lock);
        severityAnswers[severity] = answer;
    }

private:
    Channel* FindOrMake(uint32_t channelId) {
        Channel* channel = channels.Find(channelId);
        if (!channel && (channel = new Channel(channelId))) static_cast<void>(channels.Insert(channel));
        return channel;
    }

    static int Deliver(const Channel& channel, uint32_t severity, uint32_t channelId, const char* text) {
        if (channel.sinks.Count() == 0) return NotTaken;
        char line[LongestReport + 1];
        size_t length = strnlen(text, LongestReport);
        memcpy(line, text, length);
        if (length == 0 || line[length - 1] != '\n') {
            length = std::min<size_t>(length, LongestReport - 1);
            line[length++] = '\n';
        }
        line[length] = '\0';

        int answer = NotTaken;
        for (const Registration& each : channel.sinks) {
            const int written = each.sink->Write(severity, channelId, line);
            if (answer == NotTaken || written == 0) answer = written;
        }
        return answer;
    }

    CriticalSection lock;
    OEHashTable<Channel, uint32_t> channels{10};
    Channel defaultChannel{DefaultChannel};
    uint32_t registrations = 10;
    uint8_t severityAnswers[256]{};
    Ref<LogSink> file;
    Ref<LogSink> debugger;
    Ref<EventLogHelper> eventLogHelper;
};

Router& GetRouter() {
    static Router router;
    return router;
}

}  // namespace

void OrvelleLog::Start(bool inCurrentDirectory) {
    GetRouter().Start(inCurrentDirectory);
}

void OrvelleLog::Stop() {
    if (isActive) GetRouter().Stop();
}

PSString OrvelleLog::ProgramLog() {
    const PSString path = isActive ? GetRouter().ProgramLog() : PSString();
    return path.IsEmpty() ? path : PSString(platform::FullPath(path.CString()).c_str());
}

int OrvelleLog::ReportFormatted(ReportRecord record, const char* format, platform::FormatArguments arguments) {
    if (!isActive) return NotTaken;
    char text[LongestReport + 1];
    platform::FormatTo(text, sizeof(text), format, arguments);
    return GetRouter().Dispatch(record.severity, record.channel, text);
}

int OrvelleLog::ReportText(uint32_t severity, uint32_t channel, const char* text) {
    return isActive ? GetRouter().Dispatch(severity, channel, text) : NotTaken;
}

uint32_t OrvelleLog::AddSink(uint32_t channel, const Ref<LogSink>& sink) {
    return isActive ? GetRouter().AddSink(channel, sink) : 0;
}

uint32_t OrvelleLog::RemoveChannel(uint32_t channel) {
    return isActive ? GetRouter().RemoveChannel(channel) : 0;
}

void OrvelleLog::EnableChannel(uint32_t channel, bool on) {
    GetRouter().EnableChannel(channel, on);
}

void OrvelleLog::SetSeverityAnswer(uint8_t severity, uint8_t answer) {
    GetRouter().SetSeverityAnswer(severity, answer);
}

}  // namespace online
