#pragma once

// One page, laid out and drawn. It is laid out in the pixels that pages count in, and drawn in those of the display,
// so that text and pictures are sharp at every scale.
//
// What the page needs besides its text it asks for once; it is laid out anew as that comes.

#include <functional>
#include <litehtml/litehtml.h>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "platform/ImageFile.h"
#include "platform/win/Drawing.h"
#include "platform/win/web/PageFetcher.h"

namespace platform {

class PageView final : private litehtml::document_container {
public:
    // `need` is called for each style sheet and picture, with its whole address.
    using Need = std::function<void(FetchedFile::Kind kind, const std::string& url)>;

    PageView(std::string html, std::string url, Size room, Need need);
    PageView(const PageView&) = delete;
    PageView& operator=(const PageView&) = delete;
    ~PageView();

    const std::string& Url() const { return url; }
    const std::string& Title() const { return title; }
    const std::string& Html() const { return html; }
    // After how many seconds the page wants to be fetched again: <meta http-equiv="refresh" content="5">. 0: never.
    uint32_t RefreshPause() const;
    // Whether all that decides how the page looks is there; before, there is nothing to be shown.
    bool IsReady() const { return waitedStyles == 0; }

    void Add(const FetchedFile& part);
    void SetRoom(Size newRoom);  // in the display's pixels
    void Restyle();              // the system's colours have changed
    int32_t Height() const;
    void Draw(Canvas& canvas, int32_t scrollY, const PixelRect& damage);

    // Points and places are in the display's pixels, from the page's top.
    std::string LinkAt(Point point);
    struct Link {
        std::string url;
        PixelRect place;
    };
    const std::vector<Link>& Links();
    // How far down the part begins that "#name" names; below 0 where there is none.
    int32_t PlaceOf(const std::string& name);
    std::string Resolve(const std::string& reference) const;

private:
    struct Image {
        Picture picture;
        DrawHandle icon;  // at the size at which it was last shown
        ~Image() { DeleteObject(icon); }
    };

    void Parse();
    void Render();
    void Want(FetchedFile::Kind kind, const std::string& address);
    int32_t Scaled(int32_t length) const;
    PixelRect Scaled(const litehtml::position& place) const;
    int32_t Unscaled(int32_t length) const;
    DrawHandle IconFor(Image& image, Size size);

    // Asked by the layout
    litehtml::uint_ptr create_font(const char* face, int size, int weight, litehtml::font_style italic,
                                   unsigned int decoration, litehtml::font_metrics* metrics) override;
    void delete_font(litehtml::uint_ptr font) override;
    int text_width(const char* text, litehtml::uint_ptr font) override;
    void draw_text(litehtml::uint_ptr, const char* text, litehtml::uint_ptr font, litehtml::web_color color,
                   const litehtml::position& place) override;
    int pt_to_px(int points) const override { return points * 96 / 72; }
    int get_default_font_size() const override { return 14; }
    const char* get_default_font_name() const override { return ""; }
    void draw_list_marker(litehtml::uint_ptr, const litehtml::list_marker& marker) override;
    void load_image(const char* source, const char* base, bool redraw) override;
    void get_image_size(const char* source, const char* base, litehtml::size& size) override;
    void draw_background(litehtml::uint_ptr, const litehtml::background_paint& background) override;
    void draw_borders(litehtml::uint_ptr, const litehtml::borders& borders, const litehtml::position& place,
                      bool isRoot) override;
    void set_caption(const char* caption) override { title = caption; }
    void set_base_url(const char* base) override;
    void link(const std::shared_ptr<litehtml::document>&, const litehtml::element::ptr&) override {}
    void on_anchor_click(const char*, const litehtml::element::ptr&) override {}
    void set_cursor(const char*) override {}
    void transform_text(std::string& text, litehtml::text_transform how) override;
    void import_css(std::string& text, const std::string& source, std::string& base) override;
    void set_clip(const litehtml::position& place, const litehtml::border_radiuses&, bool validX, bool validY) override;
    void del_clip() override;
    void get_client_rect(litehtml::position& client) const override;
    litehtml::element::ptr create_element(const char* tag, const litehtml::string_map&,
                                          const litehtml::document::ptr& owner) override;
    void get_media_features(litehtml::media_features& media) const override;
    void get_language(std::string& language, std::string& culture) const override;

    std::string ResolveFrom(const std::string& from, const std::string& reference) const;
    void Fill(const PixelRect& place, double radius, const litehtml::web_color& color);
    void DrawTiles(const litehtml::background_paint& background);

    const std::string html;
    const std::string url;
    std::string base;
    std::string title;
    Size room;
    const Need need;
    const double scale;

    litehtml::context context;
    litehtml::document::ptr document;
    std::map<std::string, std::unique_ptr<Image>> images;  // those that have come
    size_t pictureRoom = 256 << 20;                        // bytes that more of them may take
    std::map<std::string, std::string> styles;
    std::set<std::string> wanted;
    int32_t waitedStyles = 0;
    size_t importsLeft = 0;
    std::vector<Link> links;
    bool knowsLinks = false;
    Canvas* canvas = nullptr;  // while the page is drawn
};

}  // namespace platform
