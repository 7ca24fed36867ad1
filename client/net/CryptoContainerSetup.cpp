/*
 * Creates or deletes a named key container and stops at the first step that fails. Creation tries
 * to open the container, makes it if that fails, and then sees to its exchange key.
 */
#include "client/net/CryptoContainerSetup.h"

#include <cstdio>

#include "core/PString.h"
#include "platform/KeyContainer.h"

using platform::KeyResult;

namespace {

const char* TextOf(KeyResult result) {
    switch (result) {
        case KeyResult::NoKey: return "there is no key";
        case KeyResult::NoContainer: return "there is no key container";
        case KeyResult::AlreadyExists: return "the key container exists";
        default: return "the key container cannot be used";
    }
}

}  // namespace

// Create and CreateToo take the same path, since only Delete is tested for.
int CryptoContainerSetup(const std::string& name, bool verbose, ContainerMode mode) {
    const auto say = [verbose](const char* format, const auto&... arguments) {
        // The text is built even when nothing is printed.
        PString text;
        text.Format(format, arguments...);
        if (verbose) std::fputs(text.Text(), stdout);
    };
    if (mode == ContainerMode::Delete) {
        const KeyResult deleted = platform::DeleteKeyContainer(name);
        if (deleted == KeyResult::Ok) {
            say("  ..Removed key container.\n  ..Successful Crypt Deinitialization\n");
            return 0;
        }
        say("  ..Error %s removing key container!\n", TextOf(deleted));
        return 1;
    }

    say("%s Client-Side Cryptography De/Initializer v1.0\n", name);
    const KeyResult opened = platform::OpenKeyContainer(name);
    // A container that opens is left as it is, and its exchange key is not looked for.
    if (opened == KeyResult::Ok) {
        say("  ..Already initialized.  Exiting with no changes.\n");
        return 0;
    }
    say("Could not acquire existing security context due to error 0x%08X (%s). Attempting to recreate it...\n",
        static_cast<uint32_t>(opened), TextOf(opened));
    if (const KeyResult created = platform::CreateKeyContainer(name); created != KeyResult::Ok) {
        say("  ..Error 0x%08X '%s' creating key container!  Initialization failed.\n ", static_cast<uint32_t>(created),
            TextOf(created));
        return 1;
    }
    say("  ..Created key container\n");
    const KeyResult found = platform::FindExchangeKey(name);
    // NoKey is no failure here: it leads on to making the key pair. Other results end the setup
    // with 1, and the container made above then stays in place.
    if (found != KeyResult::Ok && found != KeyResult::NoKey) {
        say("  ..Error %s during CryptGetUserKey!\n", TextOf(found));
        return 1;
    }
    if (found == KeyResult::NoKey) {
        if (const KeyResult made = platform::MakeExchangeKey(name); made != KeyResult::Ok) {
            say("  ..Error %s during CryptGenKey!\n", TextOf(made));
            return 1;
        }
        say("  ..Created exchange key pair.\n");
    }
    say("  ..Successful Crypto Initialization\n");
    return 0;
}
