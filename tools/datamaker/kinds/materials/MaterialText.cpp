/*
 * Reads the values that materials and their modifiers share: ReadParameterValue picks the kind by
 * the node's word and stores the value under it, leaving colours to ReadColor, which the layers of
 * a material also call directly.
 */
#include "tools/datamaker/kinds/materials/MaterialText.h"

#include <charconv>

bool ReadColor(PFileNode& node, RGBAColor& out) {
    const PString text = node.GetChildString(0);
    const char* const end = text.Text() + text.Length();
    uint32_t word = 0;
    // The parser has to stop exactly at the end: 8E3B2E passes, while 8E3B2G stops one digit early
    // and is reported.
    if (text.Length() != 6 || std::from_chars(text.Text(), end, word, 16).ptr != end)
        return node.ReportError("a colour is six hexadecimal digits"), false;
    // Opaque at first; a second child then replaces the alpha.
    out.FromARGB(0xFF000000 | word);
    return node.ChildCount() < 2 || node.GetChild(1)->GetFloat(out.a);
}

bool ReadParameterValue(DataMaker& maker, PFileNode& node, MaterialModifierEntry& out) {
    PFileNode* const value = node.GetChild(0);
    uint32_t word = 0;
    if (value && node.ValueIs("color")) {
        RGBAColor color;
        if (!ReadColor(node, color)) return false;
        out.SetValue(ParameterKind::Color, color);
    } else if (value && node.ValueIs("wave")) {
        Waveform wave;
        if (!wave.ParseText(*value)) return false;
        out.SetValue(ParameterKind::Wave, wave);
    } else if (value && node.ValueIs("texture")) {
        out.SetValue(ParameterKind::Texture, maker.IdOf(value->GetString().AsView()));
    } else if (value && node.ValueIs("flag") && value->GetUInt(word)) {
        out.SetValue(ParameterKind::Flag, word);
    } else {
        return node.ReportError("a value is a color, a wave, a texture or a flag"), false;
    }
    return true;
}
