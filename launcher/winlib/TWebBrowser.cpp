#include "launcher/winlib/TWebBrowser.h"

#include "launcher/winlib/TFile.h"

namespace launcher {

TWebBrowser::TWebBrowser(TWin* parent, const TWinCreateParams& given, TWinApp* app) : TControl(parent, 0, app) {
    platform::UseWebPanes();
    params.style |= platform::style::TabStop;
    params = given;
}

TWebBrowser::~TWebBrowser() {
    if (Pane()) Pane()->SetListener(nullptr);
}

void TWebBrowser::SyncFont() {
    TControl::SyncFont();
    if (Pane()) Pane()->SetListener(this);
}

bool TWebBrowser::Stop() {
    if (Pane()) Pane()->Stop();
    return Pane() != nullptr;
}

bool TWebBrowser::Navigate(const platform::WebRequest& request) {
    if (!Pane()) return false;
    Pane()->Navigate(request);
    return true;
}

bool TWebBrowser::Navigate(const std::string& url, const std::string& postText) {
    return Navigate(platform::WebRequest{.url = url, .post = postText});
}

bool TWebBrowser::Navigate(const std::string& url, TFile& postData) {
    std::string post(static_cast<size_t>(std::max<int64_t>(0, postData.Size())), '\0');
    if (!postData.SeekTo(0)) return false;
    post.resize(postData.Read(post.data(), post.size()));
    return Navigate(url, post);
}

bool TWebBrowser::Write(const std::string& html) {
    if (!Pane()) return false;
    Pane()->ShowPage(html, "");
    return true;
}

bool TWebBrowser::Advise(TWebBrowserEvents& sink) {
    sinks.push_back(&sink);
    return true;
}

bool TWebBrowser::Unadvise(TWebBrowserEvents& sink) {
    return std::erase(sinks, &sink) > 0;
}

bool TWebBrowser::BeforeNavigate(const platform::WebRequest& request) {
    bool cancel = false;
    TellAll([&](TWebBrowserEvents& sink) { sink.OnBeforeNavigate(request, cancel); });
    return !cancel;
}

bool TWebBrowser::OnPageError(const std::string& url, uint32_t status) {
    bool cancel = false;
    TellAll([&](TWebBrowserEvents& sink) { sink.OnNavigateError(url, status, cancel); });
    return cancel;
}

void TWebBrowser::OnDownloadBegin() {
    TellAll([](TWebBrowserEvents& sink) { sink.OnDownloadBegin(); });
}

void TWebBrowser::OnDownloadComplete() {
    TellAll([](TWebBrowserEvents& sink) { sink.OnDownloadComplete(); });
}

void TWebBrowser::OnProgress(int32_t done, int32_t all) {
    TellAll([&](TWebBrowserEvents& sink) { sink.OnProgressChange(done, all); });
}

void TWebBrowser::OnNavigateComplete(const std::string& url) {
    TellAll([&](TWebBrowserEvents& sink) { sink.OnNavigateComplete(url); });
}

void TWebBrowser::OnDocumentComplete(const std::string& url) {
    TellAll([&](TWebBrowserEvents& sink) { sink.OnDocumentComplete(url); });
}

void TWebBrowser::OnTitle(const std::string& title) {
    TellAll([&](TWebBrowserEvents& sink) { sink.OnTitleChange(title); });
}

void TWebBrowser::OnStatusText(const std::string& text) {
    TellAll([&](TWebBrowserEvents& sink) { sink.OnStatusTextChange(text); });
}

void TWebBrowser::OnHistoryChange(bool canGoBack, bool canGoForward) {
    using Command = TWebBrowserEvents::Command;
    TellAll([&](TWebBrowserEvents& sink) {
        sink.OnCommandStateChange(Command::Back, canGoBack);
        sink.OnCommandStateChange(Command::Forward, canGoForward);
    });
}

}  // namespace launcher
