#pragma once

// Asks a web service whether the player's subscription must move to another billing, and leads him to the page where it
// does. The service is asked on a thread of its own while the client's frames go on; whatever goes wrong there, the
// player plays.
//
// The first answer tells whether to ask further, and where:
//
//     SUCCESS http://page?...         or SUCCESSFORCE, when he has no choice
//
// The second has up to six words with single blanks between them, in which "%20" stands for one:
//
//     SUCCESS|SUCCESSFORCE|POSTPONE|MIGRATED  page  title  OKCANCEL|OK  message  message-without-a-browser

#include <memory>
#include <span>
#include <string>

#include "core/PString.h"

class SubscriptionMigration {
public:
    struct Inquiry {
        PString address;
        std::string proof;                     // the player's ticket; secret
        uint32_t language = 0;                 // of the enumeration of languages
        int32_t patience[2] = {10000, 10000};  // with each of the answers, in milliseconds
    };

    enum class Verdict : uint8_t { Awaited, PlayOn, EndProgram };

    explicit SubscriptionMigration(Inquiry whatToAsk);
    ~SubscriptionMigration();

    // Once a frame, until there is a verdict. Boxes that ask the player are shown here.
    Verdict Update();

private:
    class Request;

    Verdict OnFirstAnswer(const std::string& body);
    Verdict OnSecondAnswer(const std::string& body);
    Verdict ShowPage(const std::string& page, const wpstring& text, const wpstring& title, bool mayCancel,
                     const wpstring& textWithoutBrowser);

    const Inquiry inquiry;
    std::unique_ptr<Request> request;
    bool isFirst = true;
    bool isForced = false;
};
