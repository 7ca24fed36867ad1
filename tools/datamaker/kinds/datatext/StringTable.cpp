// Tables of texts for the player:
//
//     numbers [ radix [ 10 ] padding [ 1 ] least_digits [ 2 ] ]     # only where the table has rules of its own
//     with [ play.texts ]                                           # more of them
//     texts
//     [
//       ID_Loot   [ "^<WHO> finds #1:<COUNT> #1:{coin[1]|coins}." ]
//       ID_Cancel [ in [ common.stt ] ]                             # the text stands there, under the same name
//     ]
//
// <NAME> is the place of a value. What else a text may hold is told in client/data/text/StringTablePattern.h. Texts are
// UTF-8; a backslash is written twice, and "\\n" begins a new line.

#include "client/data/text/StringTable.h"

#include "platform/CodePage.h"
#include "platform/Text.h"
#include "tools/datamaker/DataMaker.h"

namespace {

using View = std::u16string_view;

bool IsName(View text) {
    return !text.empty() && std::ranges::all_of(text, [](char16_t c) {
        return platform::IsDigit(c) || (c < 0x80 && platform::IsAlpha(c)) || c == u'_';
    });
}

void ReadText(View text, StringTableEntry& entry) {
    size_t start = 0;
    for (size_t mark = text.find(u'<'); mark != text.npos; mark = text.find(u'<', mark + 1)) {
        const size_t end = std::min(text.find(u'>', mark), text.size());
        const View name = text.substr(mark + 1, end - mark - 1);
        if (end == text.size() || !IsName(name)) continue;
        entry.pieces.emplace_back(text.substr(start, mark - start));
        entry.variableNames.emplace_back(name);
        entry.variables.push_back(StringHashOfWpstring(entry.variableNames.back()));
        start = end + 1;
    }
    entry.pieces.emplace_back(text.substr(start));
}

void ReadEntry(DataMaker& maker, PFileNode& node, StringTable& table) {
    PFileNode* const only = node.ChildCount() == 1 ? node.GetChild(0) : nullptr;
    PFileNode* const other = only && only->ValueIs("in") ? only->GetSingleChild() : nullptr;
    StringTableEntry entry;
    if (other) {
        entry.redirect = maker.IdOf(other->GetString().AsView());
    } else if (only && only->ChildCount() == 0) {
        PString text = only->GetString();
        text.Replace("\\n", "\n");
        ReadText(platform::FromUtf8(text.AsView()), entry);
        const StringTablePattern::MetaErrorReport& error = entry.Pattern().GetError();
        if (error.message) node.ReportError("%s, at character %u", error.message, error.position + 1);
    } else {
        node.ReportError("this is no text");
    }
    const PString name = node.GetString();
    maker.ExpectInAllLanguages(name.AsView());
    if (!table.AddEntry(StringHashOfPString(name), std::move(entry))) {
        node.ReportError("\"%s\" or a name with the same hash is there already", name);
    }
}

void ReadNumberRules(PFileNode& node, StringTable& table) {
    int32_t radix = -1, leastDigits = -1;
    const struct {
        const char* name;
        int32_t& value;
    } rules[] = {{"radix", radix}, {"padding", table.zeroPadding}, {"least_digits", leastDigits}};
    for (const RefHandle<PFileNode>& child : node.Children()) {
        const auto rule = std::ranges::find_if(rules, [&](const auto& each) { return child->ValueIs(each.name); });
        PFileNode* const value = child->GetSingleChild();
        if (rule == std::end(rules) || !value || !value->GetInt(rule->value)) child->ReportError("this is no rule");
    }
    table.radix = static_cast<int16_t>(radix);
    table.minimumDigits = static_cast<int16_t>(leastDigits);
}

bool FillStringTable(DataMaker& maker, PFileNode& document, StringTable& table) {
    maker.AddShared(document, "texts");
    for (const RefHandle<PFileNode>& block : document.Children()) {
        if (block->ValueIs("numbers")) {
            ReadNumberRules(*block, table);
        } else if (block->ValueIs("with")) {
            continue;
        } else if (block->ValueIs("texts")) {
            for (const RefHandle<PFileNode>& node : block->Children())
                ReadEntry(maker, *node, table);
        } else {
            block->ReportError("there are \"numbers\" and \"texts\" in a table, but no \"%s\"", block->GetString());
        }
    }
    return true;
}

const RecordKind<StringTable> stringTable(FillStringTable);
// Texts that stand by themselves because a table would be too long.
const SourceKind texts({".texts"}, [](DataMaker&, const Source&) { return true; });

}  // namespace
