// Reading and writing a document of 20 MB, beside pugixml with the same tree as XML.

#include <pugixml.hpp>
#include <string>

#include "bench/Bench.h"
#include "core/document/PFileParser.h"

namespace {

// The same world in both languages: "key [ value ]" is "<key>value</key>".
struct World {
    std::string document;
    std::string xml = "<world>";

    World() {
        // The length is checked only before an object is added, so the document ends up to one
        // whole object past this size. The XML grows alongside and is not measured.
        constexpr size_t Size = 20'000'000;
        for (int i = 0; document.size() < Size; i++) {
            document += "object\n[\n";
            xml += "<object>";
            Add("name", "Cellar door of the old mill " + std::to_string(i), true);
            // The remainder keeps the number to five digits at most: for i = 13 the product 102947
            // becomes 2947.
            Add("class", std::to_string(i * 7919LL % 100'000), false);
            document += "    origin [ 12.5 -3.25 0.0 ]\n";
            xml += "<origin><x>12.5</x><x>-3.25</x><x>0.0</x></origin>";
            Add("script", "mill_door_open", false);
            Add("locked", "true", false);
            document += "]\n";
            xml += "</object>";
        }
        xml += "</world>";
    }

    // Appends one pair to both texts, so that the trees stay alike: "locked", "true" gives "locked
    // [ true ]" and "<locked>true</locked>". Nothing is escaped, so a value must hold no quotation
    // mark, "<" or "&".
    void Add(const std::string& key, const std::string& value, bool isQuoted) {
        const std::string quote = isQuoted ? "\"" : "";
        document += "    " + key + " [ " + quote + value + quote + " ]\n";
        xml += "<" + key + ">" + value + "</" + key + ">";
    }
};

struct TextWriter final : pugi::xml_writer {
    std::string text;
    // pugixml hands over its output in pieces, so each call must append.
    void write(const void* data, size_t size) override { text.append(static_cast<const char*>(data), size); }
};

}  // namespace

int main() {
    const World world;
    const PString text(world.document);
    bench::Compare(
        "read a document",
        [&] {
            PFileNode root;
            bench::Keep(PFileParser().ParseString(root, text));
        },
        [&] {
            pugi::xml_document document;
            // load_buffer parses a copy, so the same XML serves each run.
            bench::Keep(document.load_buffer(world.xml.data(), world.xml.size()));
        });

    PFileNode root;
    pugi::xml_document document;
    // Both trees are built before the writing is timed, and a text that either parser refuses ends
    // the program with 1.
    if (!PFileParser().ParseString(root, text) || !document.load_buffer(world.xml.data(), world.xml.size())) return 1;
    bench::Compare(
        "write a document",
        [&] {
            PString written;
            PFileParser().WriteToString(root, written);
            bench::Keep(written);
        },
        [&] {
            TextWriter written;
            document.save(written);
            bench::Keep(written.text);
        });
}
