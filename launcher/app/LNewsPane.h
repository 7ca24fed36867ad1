#pragma once

// The launcher's web pages. Every request names the launcher to the server, which may answer that this launcher is too
// old; a page that fails otherwise gives way to the fallback page.

#include "launcher/app/LUrlTable.h"
#include "launcher/winlib/TWebBrowser.h"

namespace launcher {

// What the pane asks of the launcher.
class LNewsHost {
public:
    virtual ~LNewsHost() = default;
    virtual std::string UserAgent() const = 0;           // empty: none is sent
    virtual std::string Language() const { return {}; }  // "de": of pages that there are in several; the same
    virtual void DownloadReplacement() = 0;
};

class LNewsPane : public TWebBrowser, private TWebBrowserEvents {
public:
    static constexpr int32_t FallbackPage = 165;

    LNewsPane(TWin* parent, const TWinCreateParams& given, const LUrlTable& urls, LNewsHost& host,
              TWinApp* app = nullptr);
    ~LNewsPane() override;

    // Always 0.
    int32_t NavigateWithUserAgent(std::u16string_view url);
    // 0 when there is an address of that number, else 1.
    int32_t OpenUrlSetting(int32_t id);

private:
    // Who wanted the page: a link in another page, the launcher, or the launcher because the page before has failed.
    enum class Cause : uint8_t { Link, Launcher, Failure };

    void Go(std::u16string_view url, Cause cause);
    void OnBeforeNavigate(const platform::WebRequest& request, bool& cancel) override;
    void OnNavigateError(const std::string& url, uint32_t status, bool& cancel) override;

    const LUrlTable& urls;
    LNewsHost& host;
    Cause next = Cause::Link;
    Cause cause = Cause::Link;
    std::string missed;  // the page that has given way to the fallback page
};

}  // namespace launcher
