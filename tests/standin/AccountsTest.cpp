#include <gtest/gtest.h>

#include "standin/login/Accounts.h"

namespace {

using standin::Credentials;

TEST(Accounts, TakeATicketForAPasswordFromWhoHasProvedHimselfAlone) {
    standin::Accounts accounts;
    ASSERT_TRUE(accounts.Load(standin::Accounts::FindFolder()));
    const standin::Account* const wanderer = accounts.Check({Credentials::Password, "wanderer", "lantern"});
    ASSERT_TRUE(wanderer);
    for (const bool isProved : {true, false}) {
        const std::string ticket = accounts.IssueTicket(*wanderer, isProved);
        EXPECT_TRUE(standin::Accounts::IsTicketOf("wanderer", ticket));
        EXPECT_FALSE(standin::Accounts::IsTicketOf("miller", ticket));
        EXPECT_EQ(accounts.Check({Credentials::Ticket, "wanderer", ticket}) != nullptr, isProved);
        // Nobody can add the proof.
        EXPECT_EQ(accounts.Check({Credentials::Ticket, "wanderer", 'p' + ticket.substr(1)}) != nullptr, isProved);
    }
}

}  // namespace
