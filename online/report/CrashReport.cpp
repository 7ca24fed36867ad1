/*
 * Collects a report as text when a CrashReport is constructed: time, command line, stack,
 * versions, and then the sections that are registered at that moment. A DbgReportSection enters
 * the shared list in its constructor and leaves it in its destructor. Later calls only put the
 * finished texts together, so nothing is gathered anew.
 */
#include "online/report/CrashReport.h"

#include <algorithm>
#include <vector>

#include "online/CalendarTime.h"
#include "online/CriticalSection.h"
#include "online/Debug.h"
#include "platform/File.h"
#include "platform/Process.h"
#include "platform/Registry.h"
#include "platform/StackTrace.h"

namespace online {

namespace {

struct SectionList {
    CriticalSection lock;
    std::vector<DbgReportSection*> sections;
};
SectionList& Sections() {
    // Made at first use, so that static sections in any file can register before main. Their
    // constructors finish after the list is made, so it also outlives them.
    static SectionList list;
    return list;
}

bool IsStackEnabled() {
    platform::RegistryValue value;
    const bool isSet =
        platform::ReadRegistry(platform::Hive::LocalMachine, "SOFTWARE\\Brasken", "EnableCppStackTrace", value);
    // A missing value leaves the stack on, and so does a value other than four zero bytes, which
    // is a DWORD of 0.
    return !isSet || value.bytes != std::string(4, '\0');
}

PSString StackText() {
    constexpr size_t Own = 2;  // this function and the report's constructor
    if (!IsStackEnabled())
        return "(C++ Stack Trace is disabled because HKLM\\SOFTWARE\\Brasken\\EnableCppStackTrace=0)\n";
    return platform::DescribeStack(platform::TakeStack(Own)).c_str();
}

PSString VersionText() {
    static constexpr const char* Names[] = {
        "CompanyName",     "FileDescription",  "FileVersion",         "InternalName",   "LegalCopyright",
        "LegalTrademarks", "OriginalFilename", "ProductName",         "ProductVersion", "Comments",
        "PrivateBuild",    "SpecialBuild",     "BraskenBuildVersion", "BraskenType",    "NetVersion"};
    PSString text;
    const std::string program = platform::ProgramPath();
    std::string value;
    for (const char* const name : Names)
        if (platform::ReadVersionText(program, name, value) && !value.empty())
            text.AppendFormat("  %s : %s\n", name, value);
    // Asked before the library's own line is added, as the text is not empty after that.
    const bool hasNone = text.IsEmpty();
    text.AppendFormat("  %s : %s\n", Debug::VersionName, Debug::LibraryVersion);
    if (hasNone) text.Append("  (No version resource available.)\n");
    return text;
}

void AppendSection(PSString& text, const PSString& title, const PSString& body) {
    text.AppendFormat("%s:\n%s\n\n", title, body);
}

}  // namespace

DbgReportSection::DbgReportSection() {
    const Guard guard(Sections().lock);
    Sections().sections.push_back(this);
}

DbgReportSection::~DbgReportSection() {
    const Guard guard(Sections().lock);
    std::erase(Sections().sections, this);
}

CrashReport::CrashReport(const PSString& summaryLine) : summary(summaryLine) {
    beforeStack = PSString::Format("Detailed report:\n\nCurrent local time: %s\n\n", LocalTimeText(0));
    AppendSection(stack, "C++ Stack Trace",
                  PSString::Format("Command Line: %s\n\n%s", Debug::CommandLine(), StackText()));
    AppendSection(afterStack, "Version Information", VersionText());
    // Held while the sections describe themselves, so that no other thread changes the list under
    // the loop.
    const Guard guard(Sections().lock);
    for (const DbgReportSection* const each : Sections().sections)
        if (each->IsIncluded()) AppendSection(afterStack, each->GetTitle(), each->GetBody());
    afterStack.Append("\n");
}

PSString CrashReport::GetReport() const {
    // The flag counts at the time of this call, so one report can be given with and without its
    // stack.
    return beforeStack + (Debug::TestFlags(Debug::HidesStack) ? PSString() : stack) + afterStack;
}

}  // namespace online
