/*
 * Reports a failed assertion and turns the developer's choice into what the interpreter does next.
 * The choices to ignore are kept for all contexts, and the same "file:line" text serves the report
 * and the set.
 */
#include "client/script/OrnAssert.h"

#include "client/script/OrnInterpreter.h"

OrnResult OrnAssert::Fail(OrnContext& context, const wpstring& file, int32_t line, const wpstring* message) {
    using enum ScriptServices::AssertionChoice;
    ScriptServices& services = context.Machine().Services();
    PString place, report;
    place.Format("%s:%d", file.ToNarrow(), line);
    report.Format("Orn Assertion Failed, %s.", place);
    if (message) report.AppendFormat("\nI was told to tell you this message:\n\"%s\"\n", message->ToNarrow());
    const bool isIgnored = ignoresAll || ignored.contains(place.Text());
    // An ignored place is handled as NotAsked: nobody is asked, but the report still goes to the
    // log.
    switch (isIgnored ? NotAsked : services.AskAboutAssertion(report)) {
        case NotAsked: services.Log(report); break;
        case GoOn: break;
        case IgnorePlace: ignored.insert(place.Text()); break;
        case IgnoreAll: ignoresAll = true; break;
        case Debug: return OrnResult::DebugBreak;
        case EndProgram: services.EndProgram(); return OrnResult::Stop;
    }
    return OrnResult::Continue;
}
