/*
 * Turns the on and off switches of the option rows into command line arguments whose handlers set
 * an override for this run.
 */
#include "core/config/OptionTable.h"

#include "core/config/CommandLineParser.h"
#include "core/config/PreferencesFile.h"

void AddOptionSwitches(CommandLineArgTable& table) {
    const auto add = [&table](const OptionRow& row, const char* name, const char* help, bool flag) {
        if (!name) return;
        // Runs when the switch is parsed, so PreferencesFile must exist by then. The captured row
        // stays valid because Rows has static storage.
        const auto set = [&row, flag](const PString&) {
            PreferencesFile::GetInstance()->SetOverrideBool(row, flag);
            return true;
        };
        platform::Require(table.Add({CommandLineArgKind::Switch, 0, name, help, set}), "a switch has one option");
    };
    for (const OptionRow& row : option_table::Rows) {
        add(row, row.switches.on, row.switches.onHelp, true);
        add(row, row.switches.off, row.switches.offHelp, false);
    }
}
