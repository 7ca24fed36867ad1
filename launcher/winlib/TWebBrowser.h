#pragma once

// A web page in a window of the program, and what is told of it.

#include <string>

#include "launcher/winlib/TControl.h"
#include "platform/win/web/WebPane.h"

namespace launcher {

class TFile;

// Texts are UTF-8. Only the page itself is told of, never its pictures.
class TWebBrowserEvents {
public:
    virtual ~TWebBrowserEvents() = default;

    virtual void OnBeforeNavigate(const platform::WebRequest& /*request*/, bool& /*cancel*/) {}
    virtual void OnDownloadBegin() {}
    virtual void OnDownloadComplete() {}
    virtual void OnProgressChange(int32_t /*progress*/, int32_t /*maximum*/) {}
    virtual void OnNavigateComplete(const std::string& /*url*/) {}
    virtual void OnDocumentComplete(const std::string& /*url*/) {}
    // The number that the server gave, or a platform::web_failure. `cancel` keeps the browser from showing it.
    virtual void OnNavigateError(const std::string& /*url*/, uint32_t /*status*/, bool& /*cancel*/) {}
    virtual void OnTitleChange(const std::string& /*title*/) {}
    virtual void OnStatusTextChange(const std::string& /*text*/) {}
    enum class Command : uint8_t { Forward = 1, Back = 2 };
    virtual void OnCommandStateChange(Command /*command*/, bool /*enabled*/) {}
};

// It is made with its parent or by Create. Every operation answers false while there is no window.
class TWebBrowser : public TControl, private platform::WebPaneListener {
public:
    TWebBrowser(TWin* parent, const TWinCreateParams& given, TWinApp* app = nullptr);
    ~TWebBrowser() override;

    const char* GetClassName() const override { return platform::WebPane::Class; }
    void SyncFont() override;

    bool GoBack() { return Pane() && Pane()->GoBack(); }
    bool GoForward() { return Pane() && Pane()->GoForward(); }
    bool Refresh() { return Pane() && Pane()->Refresh(); }
    bool Stop();
    bool Navigate(const platform::WebRequest& request);
    bool Navigate(const std::string& url, const std::string& postText = {});
    bool Navigate(const std::string& url, TFile& postData);
    bool Write(const std::string& html);  // a page of the program's own
    bool IsBusy() const { return Pane() && Pane()->IsBusy(); }
    std::string GetLocationURL() const { return Pane() ? Pane()->Url() : ""; }
    std::string GetTitle() const { return Pane() ? Pane()->Title() : ""; }
    std::string GetHtml() const { return Pane() ? Pane()->Html() : ""; }

    // A listener outlives the browser, or is taken away before.
    bool Advise(TWebBrowserEvents& sink);
    bool Unadvise(TWebBrowserEvents& sink);

private:
    platform::WebPane* Pane() const { return platform::WebPane::Of(hwnd); }
    template <class Tell>
    void TellAll(Tell&& tell) {
        for (TWebBrowserEvents* const sink : std::vector(sinks)) {
            if (std::find(sinks.begin(), sinks.end(), sink) != sinks.end()) tell(*sink);
        }
    }

    bool BeforeNavigate(const platform::WebRequest& request) override;
    bool OnPageError(const std::string& url, uint32_t status) override;
    void OnDownloadBegin() override;
    void OnDownloadComplete() override;
    void OnProgress(int32_t done, int32_t all) override;
    void OnNavigateComplete(const std::string& url) override;
    void OnDocumentComplete(const std::string& url) override;
    void OnTitle(const std::string& title) override;
    void OnStatusText(const std::string& text) override;
    void OnHistoryChange(bool canGoBack, bool canGoForward) override;

    std::vector<TWebBrowserEvents*> sinks;
};

}  // namespace launcher
