#pragma once

// The game's own part of the application: its options, and what it needs of a command line.

#include "client/app/ClientApplication.h"

class GameClientApplication : public ClientApplication {
public:
    [[nodiscard]] bool StartUp(const PString& title, int32_t width, int32_t height) override;

protected:
    std::unique_ptr<NetAuthenticator> PrepareLogin() override;
    void RegisterOptions(CommandLineArgTable& table) override;
    bool CheckOptions() override;

private:
    PString characterToPlay;
    PString characterToCreate;
    PString serviceLibrary;  // empty: the usual one
    PString serviceHost;
    PString serviceTicket;
    uint16_t servicePort = 2310;
    bool useServiceTicket = false;
};
