#pragma once

// Reports by mail to the makers of the program.

#include "client/services/ReportRecord.h"
#include "platform/win/Window.h"

// Where reports go, unless it is the makers of the client.
void SetReportAddress(const std::string& address);
// Sends it and tells the user how that went.
bool MailReport(platform::Window owner, const PString& subject, const PString& body);
// Asks what the user was doing first. False when he would rather not.
bool AskAndMailReport(platform::Window owner, const PString& caption, const ReportRecord& record);
