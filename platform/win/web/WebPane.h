#pragma once

// A control that shows web pages. It loads them beside the program, which goes on meanwhile, and follows their links
// itself. A program calls UseWebPanes before it makes the first one.
//
// Pages are text, pictures, tables and style sheets; scripts and forms are not run. Tab leads from link to link and on
// to the next control, Enter follows a link, Alt with an arrow goes back and forth, F5 loads the page anew.

#include <cstdint>
#include <string>
#include <vector>

#include "platform/win/Window.h"

namespace platform {

void UseWebPanes();

struct WebRequest {
    std::string url{};
    std::string post{};                  // empty: the page is fetched without a body
    std::vector<std::string> headers{};  // "Name: value"; they go with what the page needs, too
};

// Why a page did not come, where no server said so.
namespace web_failure {
constexpr uint32_t CannotConnect = 0x800C0004;
constexpr uint32_t NotFound = 0x800C0005;
constexpr uint32_t TimeOut = 0x800C000B;
}  // namespace web_failure

// All of it is told on the window's own thread, and only of the page itself, never of its pictures. A handler may
// navigate elsewhere.
class WebPaneListener {
public:
    virtual ~WebPaneListener() = default;

    // False gives the request up.
    virtual bool BeforeNavigate(const WebRequest& /*request*/) { return true; }
    virtual void OnDownloadBegin() {}
    virtual void OnDownloadComplete() {}
    virtual void OnProgress(int32_t /*done*/, int32_t /*all*/) {}
    virtual void OnNavigateComplete(const std::string& /*url*/) {}
    virtual void OnDocumentComplete(const std::string& /*url*/) {}
    // The status that a server gave, or a web_failure. True when the pane shall not show that it failed.
    virtual bool OnPageError(const std::string& /*url*/, uint32_t /*status*/) { return false; }
    virtual void OnTitle(const std::string& /*title*/) {}
    virtual void OnStatusText(const std::string& /*text*/) {}  // where the link under the mouse leads
    virtual void OnHistoryChange(bool /*canGoBack*/, bool /*canGoForward*/) {}
};

class WebPane {
public:
    static constexpr const char* Class = "WebPane";
    // Null for a window of any other class.
    static WebPane* Of(Window window);

    virtual ~WebPane() = default;
    // Null: nobody listens. It outlives the pane or is taken away before.
    virtual void SetListener(WebPaneListener* listener) = 0;
    virtual void Navigate(const WebRequest& request) = 0;
    virtual void ShowPage(const std::string& html, const std::string& url) = 0;  // text in UTF-8
    virtual bool GoBack() = 0;
    virtual bool GoForward() = 0;
    virtual bool Refresh() = 0;
    virtual void Stop() = 0;
    virtual bool IsBusy() const = 0;
    virtual const std::string& Url() const = 0;    // of the page that is shown
    virtual const std::string& Title() const = 0;  // UTF-8
    virtual const std::string& Html() const = 0;
};

}  // namespace platform
