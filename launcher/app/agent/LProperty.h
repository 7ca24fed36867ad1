/*
 * Describes the properties that can be set as options, each with its storage key, its command line
 * spelling and what it expects after it. Once LAgent::AddOption has taken one, the parser sees it
 * through Argument, and LAgent stores the value under its key.
 */
#pragma once

// What the launcher's pages tell each other by name. Each may come from the command line, too.

#include "launcher/app/agent/CommandLineParser.h"

namespace launcher {

struct LProperty {
    using Rule = CommandLineArg::Rule;

    // This and the other texts are bare pointers, so a property must be made from texts that
    // outlive its copies, as the literals below do.
    const char16_t* key;  // as it is stored
    const char* name;     // on the command line, as the letter
    char letter;
    Rule rule;
    const char* help;

    // The key is not passed on; LAgent finds its way back by the letter, which must therefore
    // differ from property to property.
    CommandLineArg Argument() const { return {rule, letter, name, help}; }
};

namespace property {

using enum CommandLineArg::Rule;

// A Switch takes no value: -! alone stores true.
constexpr LProperty AcceptEula{u"AcceptEULA", "AcceptEULA", '!', Switch, "Accept the EULA by Default"};
constexpr LProperty SkipEula{u"SkipEULA", "SkipEULA", '1', Switch, "Automatically Advance Past the EULA"};
constexpr LProperty Username{u"Username", "username", 'u', Required, "Default Username"};
constexpr LProperty SubscriptionName{u"SubscriptionName", "subscriptionName", 's', Required,
                                     "The name of the subscription to play"};
constexpr LProperty Password{u"Password", "password", 'p', Required, "Default Password"};
constexpr LProperty SkipLogin{u"SkipLogin", "SkipLogin", '2', Switch, "Automatically Advance Past Authentication"};
constexpr LProperty World{u"World", "world", 'w', Required, "The World to Play In"};
constexpr LProperty Host{u"Host", "host", 'h', Required, "Which Game Server We Use"};
constexpr LProperty Character{u"Character", "character", 'c', Required, "The Character to Play"};
constexpr LProperty Ticket{u"Ticket", "ticket", 't', Required, "Authentication Ticket"};
constexpr LProperty SkipSelect{u"SkipSelect", "SkipSelect", '3', Switch, "Automatically Advance Past Selection"};
constexpr LProperty LXVaskHostName{u"VaskHostName", "VaskHostName", '~', Required, "Internal use only"};
constexpr LProperty LXDataCenter{u"DataCenter", "DataCenter", 'x', Required, "The datacenter server to use"};
constexpr LProperty LXFauxDataCenter{u"FauxDataCenter", "FauxDataCenter", 'z', Required,
                                     "The faux datacenter server to use (on the real datacenter)"};

}  // namespace property

}  // namespace launcher
