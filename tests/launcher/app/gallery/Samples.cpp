#include "tests/launcher/app/gallery/Samples.h"

#include "launcher/app/Artwork.h"
#include "platform/CodePage.h"
#include "platform/Format.h"

std::string SampleLicence(int paragraphs) {
    std::string text =
        "{\\rtf1\\ansi\\ansicpg1252\\deff0{\\fonttbl{\\f0\\fswiss Liberation Sans;}}"
        "{\\colortbl;\\red63\\green100\\blue120;\\red142\\green59\\blue46;}\\f0\\fs20 "
        "\\pard\\sa160\\fs32\\b\\cf1 Agreement of the Land\\b0\\cf0\\fs20\\par\n"
        "\\pard\\sa120 Whoever walks the land of \\i Lanthorp\\i0  agrees to these lines. They are few, and you can "
        "read "
        "them in the time that a kettle takes. \\b Please read them to their end.\\b0\\par\n"
        "\\pard\\sb120\\sa80\\fs24\\b\\cf1 What you may do\\b0\\cf0\\fs20\\par\n"
        "\\pard\\li360\\fi-360\\sa40\\tx360 \\bullet\\tab Walk wherever your feet carry you, by day and by "
        "night.\\par\n"
        "\\bullet\\tab Trade with the miller, the smith and the ferryman; what they ask for oil and brass is theirs to "
        "say, and a fair price is remembered.\\par\n"
        "\\bullet\\tab Light the Lantern, if you find out how.\\par\n"
        "\\pard\\sb120\\sa80\\fs24\\b\\cf1 What you may not do\\b0\\cf0\\fs20\\par\n"
        "\\pard\\li360\\fi-360\\sa40\\tx360 1.\\tab Speak ill of the hermit\\rquote s soup.\\par\n"
        "2.\\tab Sell the \\ul bell\\ulnone  on the green. It has been tried.\\par\n";
    for (int i = 0; i < paragraphs; ++i) {
        text += platform::Format("\\pard\\sb120\\sa80\\fs24\\b\\cf1 Section %d\\b0\\cf0\\fs20\\par\n", i + 1);
        text +=
            "\\pard\\qj\\sa120 The land is given as it is: wind, weather and all. Whoever keeps it does what can be "
            "done so that roads stay open and lamps stay lit, but promises neither sun nor dry boots. What you leave "
            "in the land while you are away is looked after as well as your neighbours look after their own.\\par\n";
    }
    return text + "\\pard\\qc\\sb240\\cf2 Signed at the mill, in late summer.\\par}";
}

std::string SamplePhotograph(int width, int height) {
    using platform::Rgb;
    constexpr platform::Color Evening[] = {Rgb(0x7F, 0xA3, 0xBF), Rgb(0xEC, 0xD0, 0xAA), Rgb(0xA9, 0xA2, 0xA4),
                                           Rgb(0x8B, 0x88, 0x78), Rgb(0x7D, 0x8A, 0x4A), Rgb(0x4E, 0x5A, 0x33)};
    platform::Picture picture = launcher::PaintHills({width, height}, Evening, 1.6);
    std::string file;
    return platform::EncodeJpeg(picture.View(), 88, file) ? file : "";
}

NewsServer::NewsServer() {
    using standin::HttpReply;
    const auto serve = [&](const std::string& path, const std::string& type, const std::string& body) {
        server.Serve(path, [=](const auto&) { return HttpReply{.body = body, .type = type}; });
    };
    serve("/news", "text/html; charset=utf-8",
          "<html><head><title>News from Lanthorp</title><link rel=stylesheet href=/style.css></head><body>"
          "<h1>News from Lanthorp</h1>"
          "<p class=lead>The Lantern has been dark for nine nights. The guard asks for help.</p>"
          "<img src=/evening.jpg width=300 height=130>"
          "<h2>This week</h2><ul><li>The <a href=/mill>miller</a> has new oil.</li>"
          "<li>The ferry crosses <b>Sill Water</b> again.</li><li>Somebody hums at the Nine Stones, for <a "
          "href=/slow>a long time</a>.</li></ul>"
          "<table><tr><th>World<th>People</tr><tr><td>Birch<td>214</tr><tr><td>Cedar<td>180</tr></table>"
          "<p><a href=/missing>The smith's price list</a></p></body></html>");
    serve("/mill", "text/html; charset=utf-8",
          "<title>The mill</title><h1>The mill</h1><p>Oil, flour, and the noise of the weir.</p>"
          "<p><a href=/news>Back to the news</a></p>");
    serve("/help", "text/html; charset=utf-8",
          "<title>Help</title><h1>This page has gone for a walk</h1><p><a href=/news>Back to the news</a></p>");
    serve("/style.css", "text/css", ".lead { color: #8E3B2E; font-size: 16px } img { margin: 4px 0 8px 0 }");
    serve("/evening.jpg", "image/jpeg", SamplePhotograph(600, 260));
    server.Serve("/slow", [](const auto&) { return HttpReply{.isSilent = true}; });
    if (!server.Open(0, true)) return;
    thread = std::thread([this] {
        while (!isStopped) {
            server.Wait(5);
            server.Turn();
        }
    });
}

NewsServer::~NewsServer() {
    isStopped = true;
    if (thread.joinable()) thread.join();
}

std::u16string NewsServer::Url(const std::string& path) const {
    return platform::FromUtf8(platform::Format("http://127.0.0.1:%d%s", server.Port(), path));
}
