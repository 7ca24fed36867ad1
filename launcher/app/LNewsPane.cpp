#include "launcher/app/LNewsPane.h"

#include <utility>

#include "platform/CodePage.h"

namespace launcher {

namespace {

constexpr uint32_t LauncherTooOld = 412;

}  // namespace

LNewsPane::LNewsPane(TWin* parent, const TWinCreateParams& given, const LUrlTable& urls, LNewsHost& host, TWinApp* app)
    : TWebBrowser(parent, given, app), urls(urls), host(host) {
    SetExStyle(GetExStyle() | platform::ex_style::NoParentNotify);
    Advise(*this);
}

LNewsPane::~LNewsPane() {
    Unadvise(*this);
}

void LNewsPane::Go(std::u16string_view url, Cause newCause) {
    next = newCause;
    platform::WebRequest request{.url = platform::ToUtf8(url)};
    const std::string userAgent = host.UserAgent();
    if (!userAgent.empty()) request.headers.push_back("User-Agent: " + userAgent);
    const std::string language = host.Language();
    if (!language.empty()) request.headers.push_back("Accept-Language: " + language);
    Navigate(request);
}

int32_t LNewsPane::NavigateWithUserAgent(std::u16string_view url) {
    Go(url, Cause::Launcher);
    return 0;
}

int32_t LNewsPane::OpenUrlSetting(int32_t id) {
    const LUrlEntry* const entry = urls.FindUrl(id);
    return entry ? NavigateWithUserAgent(entry->url) : 1;
}

// Whoever asks for the fallback page again wants what has given way to it.
void LNewsPane::OnBeforeNavigate(const platform::WebRequest& request, bool& cancel) {
    cause = std::exchange(next, Cause::Link);
    if (cause == Cause::Failure) return;
    const std::string wanted = std::exchange(missed, {});
    const LUrlEntry* const fallback = urls.FindUrl(FallbackPage);
    if (cause != Cause::Link || wanted.empty() || !fallback || request.url != platform::ToUtf8(fallback->url)) return;
    cancel = true;
    Go(platform::FromUtf8(wanted), Cause::Launcher);
}

// Only a page that the launcher itself asked for may say that it is too old. The fallback page is tried once.
void LNewsPane::OnNavigateError(const std::string& url, uint32_t status, bool& cancel) {
    if (status == LauncherTooOld && cause != Cause::Link) {
        cancel = true;  // that is the launcher's affair, and no page that failed
        return host.DownloadReplacement();
    }
    const LUrlEntry* const fallback = urls.FindUrl(FallbackPage);
    if (!fallback || cause == Cause::Failure) return;
    missed = url;
    Go(fallback->url, Cause::Failure);
}

}  // namespace launcher
