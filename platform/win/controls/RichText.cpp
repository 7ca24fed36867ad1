/*
 * Keeps a text together with runs and paragraphs that point by index into tables of looks. Append
 * and LookLast build a text at its end; Part cuts a piece out by appending to a new one, and
 * Replace joins three pieces the same way, so the rules for runs and paragraphs are kept in
 * Append. Indexes mean something only within their own text, so whatever crosses from one to
 * another is carried over by value.
 */
#include "platform/win/controls/RichText.h"

#include <algorithm>

namespace platform {

namespace {

// Only those that were added last are looked at: a second entry for the same look does no harm.
template <class Look>
uint32_t IndexOf(std::vector<Look>& all, const Look& look) {
    // Searches backward over at most 200 entries, which keeps adding quick when the table is long.
    const auto oldest = all.rbegin() + static_cast<ptrdiff_t>(std::min<size_t>(all.size(), 200));
    const auto found = std::find(all.rbegin(), oldest, look);
    if (found != oldest) return static_cast<uint32_t>(all.rend() - found - 1);
    all.push_back(look);
    return static_cast<uint32_t>(all.size() - 1);
}

// The last part that begins at or before a place.
template <class Part>
size_t PartAt(const std::vector<Part>& parts, size_t place) {
    // Parts must be in order of their start. With starts 0, 5 and 9, place 5 gives part 1 and
    // place 8 gives part 1 too.
    const auto next = std::upper_bound(parts.begin(), parts.end(), place,
                                       [](size_t wanted, const Part& part) { return wanted < part.start; });
    return next == parts.begin() ? 0 : static_cast<size_t>(next - parts.begin()) - 1;
}

}  // namespace

// One empty run and one paragraph are there from the beginning, so back() is valid in Append and
// LookLast.
RichText::RichText(std::u16string_view plain, const CharacterLook& look, const ParagraphLook& paragraph)
    : runs{{0, 0}}, paragraphs{{0, 0}}, looks{look}, paragraphLooks{paragraph} {
    Append(plain, look);
}

uint16_t RichText::AddFace(const std::string& name) {
    return static_cast<uint16_t>(IndexOf(faces, name));
}

void RichText::Append(std::u16string_view part, const CharacterLook& look) {
    if (part.empty()) return;
    if (looks[runs.back().look] != look) {
        const uint32_t index = IndexOf(looks, look);
        // The last run has no characters yet, so it changes its look instead of leaving an empty
        // run behind.
        if (runs.back().start == text.size()) {
            runs.back().look = index;
        } else {
            runs.push_back({text.size(), index});
        }
    }
    // A new paragraph begins behind its line feed and inherits the look of the one before. The
    // text grows after this, as its old size is the offset.
    for (size_t at = part.find(u'\n'); at != part.npos; at = part.find(u'\n', at + 1))
        paragraphs.push_back({text.size() + at + 1, paragraphs.back().look});
    text += part;
}

void RichText::LookLast(const ParagraphLook& look) {
    if (paragraphLooks[paragraphs.back().look] != look) paragraphs.back().look = IndexOf(paragraphLooks, look);
}

size_t RichText::RunAt(size_t place) const {
    return PartAt(runs, place);
}

size_t RichText::ParagraphAt(size_t place) const {
    return PartAt(paragraphs, place);
}

// Copies stretches that cross neither a run nor a paragraph. The faces are copied first, so the
// face numbers in the looks stay valid.
RichText RichText::Part(size_t from, size_t to) const {
    RichText part;
    part.faces = faces;
    part.LookLast(paragraphLooks[paragraphs[ParagraphAt(from)].look]);
    for (size_t at = from; at < to;) {
        const size_t run = RunAt(at);
        const size_t paragraph = ParagraphAt(at);
        size_t end = run + 1 < runs.size() ? std::min(to, runs[run + 1].start) : to;
        if (paragraph + 1 < paragraphs.size()) end = std::min(end, paragraphs[paragraph + 1].start);
        part.Append(std::u16string_view(text).substr(at, end - at), looks[runs[run].look]);
        // The line feed has just opened a paragraph in the part, which would otherwise keep the
        // look of the one before.
        if (text[end - 1] == u'\n') part.LookLast(paragraphLooks[paragraphs[paragraph + 1].look]);
        at = end;
    }
    return part;
}

// Builds the result aside and moves it in at the end, so `with` may be this very text.
void RichText::Replace(size_t from, size_t to, const RichText& with) {
    const RichText rest = Part(to, text.size());
    RichText whole = Part(0, from);
    const auto add = [&](const RichText& piece, bool keepsFirst) {
        for (size_t i = 0; i < piece.runs.size(); ++i) {
            CharacterLook look = piece.looks[piece.runs[i].look];
            look.face = whole.AddFace(piece.faces[look.face]);
            const size_t start = piece.runs[i].start;
            const size_t end = i + 1 < piece.runs.size() ? piece.runs[i + 1].start : piece.text.size();
            whole.Append(std::u16string_view(piece.text).substr(start, end - start), look);
        }
        // The piece's first paragraph merges into the last one there: 2 paragraphs and a piece of
        // 3 make 4, and 4 - 3 = 1 is the merged one.
        const size_t first = whole.paragraphs.size() - piece.paragraphs.size();
        for (size_t i = keepsFirst ? 1 : 0; i < piece.paragraphs.size(); ++i) {
            whole.paragraphs[first + i].look =
                IndexOf(whole.paragraphLooks, piece.paragraphLooks[piece.paragraphs[i].look]);
        }
    };
    // Text put into the middle of a paragraph, or without a line feed, takes on that paragraph's
    // look.
    const bool wasAtStart = paragraphs[ParagraphAt(from)].start == from;
    add(with, !wasAtStart || with.paragraphs.size() == 1);
    add(rest, true);
    *this = std::move(whole);
}

// Equal looks may have different indexes in the two texts, so faces are compared by name and the
// other looks by value.
bool RichText::operator==(const RichText& other) const {
    if (text != other.text || runs.size() != other.runs.size()) return false;
    for (size_t i = 0; i < runs.size(); ++i) {
        CharacterLook mine = looks[runs[i].look];
        CharacterLook theirs = other.looks[other.runs[i].look];
        if (runs[i].start != other.runs[i].start || faces[mine.face] != other.faces[theirs.face]) return false;
        mine.face = theirs.face = 0;
        if (mine != theirs) return false;
    }
    return std::equal(paragraphs.begin(), paragraphs.end(), other.paragraphs.begin(), other.paragraphs.end(),
                      [&](const TextParagraph& a, const TextParagraph& b) {
                          return a.start == b.start && paragraphLooks[a.look] == other.paragraphLooks[b.look];
                      });
}

}  // namespace platform
