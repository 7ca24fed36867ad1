#include <gtest/gtest.h>

#include "client/outside/TalkClientLoader.h"
#include "tests/client/outside/standin/Standin.h"

namespace {

struct Ear : TalkListener {
    void OnRoomMessage(int32_t room, const wpstring& speaker, const wpstring& text,
                       std::span<const uint8_t> parameters) override {
        heard.Format("%d %s: %s (%d)", room, speaker.ToNarrow().Text(), text.ToNarrow().Text(),
                     static_cast<int32_t>(parameters.size()));
    }
    PString heard;
};

struct LoaderRequest : TalkRequest {
    explicit LoaderRequest(online::Result& out) : result(out) {}
    void OnDone(online::Result end) override { result = end; }
    online::Result& result;
};

std::vector<uint8_t> Bytes(std::string_view text) {
    return {text.begin(), text.end()};
}

TEST(TalkClientLoader, CarriesWhatIsSaidAndLetsGo) {
    const platform::Library standin("outside_standin.dll");
    // The log is a static string inside the library, so standin must stay open until the last
    // comparison, after the loader has gone.
    std::string& calls = *standin.Find<decltype(StandinCalls)>("StandinCalls")();
    calls.clear();
    Ear ear;
    online::Result result = online::Ok;
    {
        TalkClientLoader loader;
        EXPECT_EQ(TalkClientLoader::GetClient(), nullptr);
        ASSERT_TRUE(loader.Load("outside_standin.dll", &ear, u"eva"));
        loader.HandleBlob(NetBlob(WrapTalkMessage(Bytes("hi")), queue_id::Chat));
        EXPECT_EQ(ear.heard, "7 Eva: Hello (2)");
        TalkRequest* const request = new LoaderRequest(result);
        TalkClientLoader::GetClient()->SendRequestEx(1, u"", reinterpret_cast<uintptr_t>(request), 0, 0, nullptr);
        EXPECT_EQ(result, online::Failure);
    }
    EXPECT_EQ(TalkClientLoader::GetClient(), nullptr);
    EXPECT_EQ(calls, "talk made 1 quietly\ntalk initialized for eva\ntalk heard hi\ntalk shut down\ntalk released\n");
}

TEST(TalkClientLoader, RefusesWhatIsNoChatLibrary) {
    TalkClientLoader loader;
    EXPECT_FALSE(loader.Load("nowhere.dll", nullptr, u"eva"));
    EXPECT_FALSE(loader.Load("textbank.dll", nullptr, u"eva"));
    EXPECT_EQ(TalkClientLoader::GetClient(), nullptr);
    loader.HandleBlob(NetBlob(WrapTalkMessage(Bytes("hi")), queue_id::Chat));
}

TEST(TalkMessage, IsTakenOnlyWhole) {
    const std::vector<uint8_t> whole = WrapTalkMessage(Bytes("hello"));
    std::vector<uint8_t> other = whole;
    other[0]++;
    EXPECT_EQ(UnwrapTalkMessage(whole).size(), 5u);
    EXPECT_TRUE(UnwrapTalkMessage(other).empty());
    for (size_t length = 0; length < whole.size(); length++)
        EXPECT_TRUE(UnwrapTalkMessage(std::span(whole).first(length)).empty()) << length;
}

}  // namespace
