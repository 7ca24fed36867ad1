// Fails in the way that its argument names.

#include <cstdio>
#include <cstdlib>
#include <functional>
#include <map>
#include <string>

#include "online/CrashCleaner.h"
#include "online/Startup.h"
#include "online/report/DebugText.h"
#include "online/report/SuperGenericDlg.h"

using namespace online;

namespace {

int* volatile nowhere = reinterpret_cast<int*>(16);

[[gnu::noinline]] void ReadNowhere() {
    std::printf("%d", *nowhere);
}

[[gnu::noinline]] int FillStack(int depth) {
    volatile char room[4096];
    room[depth % 4096] = static_cast<char>(depth);
    return depth < INT32_MAX ? FillStack(depth + 1) + room[0] : 0;
}

// Says on standard output that it was called, and may fail then.
class Cleaner final : public CrashCleaner {
public:
    explicit Cleaner(char ownName) : name(ownName) {}
    bool fails = false;

private:
    void Clean() override {
        std::fputc(name, stdout);
        std::fflush(stdout);
        if (fails) ReadNowhere();
    }
    const char name;
};

class Section final : public DbgReportSection {
public:
    PSString GetTitle() const override { return "Own Section"; }
    PSString GetBody() const override { return "what it knows"; }
};

}  // namespace

int main(int, char** arguments) {
    const bool isSilent = std::string_view(arguments[1]).starts_with("silent");
    if (!StartDebugging(Debug::LogsBesideProgram | (isSilent ? Debug::ShowsCrashes : Debug::HidesStack))) return 2;
    Cleaner first('a'), second('b'), third('c');
    const Section section;
    const std::map<std::string, std::function<void()>> ways{
        {"read", ReadNowhere},
        {"stack", [] { FillStack(0); }},
        {"twice", [&] { second.fails = true, ReadNowhere(); }},
        {"silent read", ReadNowhere},
        {"assertion", [] { Debug::FailAssertion("1 == 2"); }},
        {"silent assertion", [] { Debug::FailAssertion("1 == 2"); }},
        {"question",
         [] {
             const int answer = ShowSuperGenericDlg({"Title", "Text", {"One", "Two"}});
             std::printf("%d", answer);
         }},
    };
    ways.at(arguments[1])();
    std::fputs("end", stdout);
}
