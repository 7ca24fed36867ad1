#pragma once

// Asks the user what to do about data that are missing or bad; for DataErrorReporter::SetDialog. Where he wants a
// debugger or the end of the program, he gets it at once.

#include "client/data/DataErrorReporter.h"

ReportAnswer MissingDataDialog(const PString& text, bool quitAllowed);
