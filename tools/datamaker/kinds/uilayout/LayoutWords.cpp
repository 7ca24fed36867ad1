/*
 * Checks the words of a layout against fixed lists and looks for the nearest known word when one
 * is wrong. The lists are strings cut up at each call, so nothing is kept between calls. A
 * property's name is made small and loses its number before it is sought in Groups, whose row
 * tells the kind of its value and what an id in it refers to. Advice works on whatever list it is
 * handed.
 */
#include "tools/datamaker/kinds/uilayout/LayoutWords.h"

#include <algorithm>
#include <numeric>

namespace LayoutWords {

namespace {

using enum UIPropertyRecord::Kind;

// One space between words and none at the ends, here and in Groups: Split makes an empty word of
// each further space.
constexpr const char* KindWords =
    "field button text scrollbar meter listbox listboxmsize menu dragbar resizebar panel panel_page viewport tree";

// The first group that has a word decides, so a word belongs in one group only. Words are written
// small and without the number that WithoutNumber takes out, or they would never be found. A
// string that goes on in the next line needs its space at the end, or two words grow together.
constexpr struct {
    Property property;
    const char* words;
} Groups[] = {
    {{Bool, "yes"},
     "activatable activate_on_show allow_control_updating allow_largeitem_scroll allow_resize allow_uneven_at_end "
     "allow_updating boolean_button border_bottom border_left border_right border_top broadcast_loc_change "
     "broadcast_when_ghosted buttons_interact by_keys center center_vertically click_select container disabled "
     "disallow_drag_in "
     "disallow_drag_out drag_rollover drag_select dragable editable font_outline font_reset ghosted grid hide "
     "hide_when_disabled highlighted horizontal hot_button mouse_event_passthrough mouse_invisible move_fill "
     "move_to_touched_position no_ime no_lines no_surface_object notify_on_draw one_line open_up orient_high "
     "proportional "
     "radio_button resize_line resize_stretched resizeheighttotext resizewidthtotext right_justify rollover root_mover "
     "save_loc selectable selected_item_state_change shares_keys size_image_to_owner smooth_movement stop_locations "
     "straight_connect talk_line "
     "text_locked tooltips_on trim_from_top unique_msg vertical viewport"},
    {{Int, "int"},
     "activate_order border_pixels border_size bottom_margin goal_x_view goal_y_view gridx gridy left_margin max_chars "
     "max_columns max_rows num_slots row_height "
     "max_height "
     "max_width min_height min_widget_height min_widget_width min_width node_away_x node_away_y node_child_connect_x "
     "node_child_connect_y node_height node_parent_connect_x node_parent_connect_y node_width num_stop_locations "
     "parent1x "
     "parent1y parent2x parent2y precludeheight right_margin straight_away_pix top_margin usage_cursor_x "
     "usage_cursor_y x_ x_view y_ y_view"},
    // From the window to which it belongs.
    {{Int, "int"}, "relative_x_position relative_y_position"},
    // Of a window for talk, while it is in use.
    {{Int, "int"}, "zlevel_front"},
    // Of a book's page; and how long a trade that has ended stays to be read about.
    {{Int, "int"}, "lines_per_page"},
    {{Float, "float"}, "delay"},
    // Where the world lies on its map.
    {{Int, "int"}, "macroxoffset macroyoffset"},
    {{Float, "float"}, "macroscale"},
    // Which land a large map shows: cells from the world's corner, and how many lie side by side.
    {{Float, "float"}, "map_left map_bottom map_columns"},
    // What hangs over the land, and the radar.
    {{Int, "int"},
     "averagebboxframes floatytexttravel maxnameplacementattempts maxselectiondistance radarcenter_x radarcenter_y "
     "radarradius"},
    {{Float, "float"}, "groovedelay"},
    {{Float, "float"},
     "a_back a_recv a_sent alpha_value b_back b_recv b_sent bad duration font_color_blue font_color_green "
     "font_color_red goal_position goal_x_position "
     "g_back g_recv g_sent goal_y_position good r_back r_recv r_sent ugly "
     "hot_click_first_interval hot_click_interval line_color_blue line_color_green line_color_red page_first_interval "
     "page_interval position smooth_movement_duration x_position x_widget_size y_position y_widget_size"},
    {{Id, "id", Referred::Root}, "page popup text_item tooltip_id"},
    {{Id, "id", Referred::Element},
     "child1 child2 child3 default_selected_item down_button horizontal_scrollbar left_button listbox right_button "
     "selection_display textarea tooltip_text_id up_button vertical_scrollbar"},
    {{Id, "id", Referred::State}, "item_normal_state item_selected_state"},
    {{Token, "token"}, "entry tooltip_entry"},
    {{DataId, "data"},
     "alert armdid font id_picture id_sound music nologininfo primsong sold_icon stringtable uiscene usage_cursor"},
    {{Text, "text"}, "camera"},
};

// When no space is left, the rest becomes the last word; npos + 1 wraps to 0, so nothing is cut
// off, and the loop ends. An empty text gives one empty word, not none.
Words Split(std::string_view words) {
    Words split;
    for (size_t end = 0; end != words.npos; words.remove_prefix(std::min(end + 1, words.size()))) {
        end = words.find(' ');
        split.emplace_back(words.substr(0, end));
    }
    return split;
}

std::string Small(std::string_view word) {
    std::string small(word);
    for (char& each : small) {
        if (each >= 'A' && each <= 'Z') each = static_cast<char>(each - 'A' + 'a');
    }
    return small;
}

// The longer start has to come first: "font_color3_red" also begins with "font", but no digit
// follows there, and it would come back unchanged. After "font_color" the 3 is found and taken
// out, which leaves "font_color_red". Names with other starts keep their digits, as "child2" must.
std::string WithoutNumber(std::string word) {
    for (const std::string_view start : {"font_color", "font", "id_picture", "id_sound", "x_", "y_"}) {
        if (!word.starts_with(start)) continue;
        const size_t end = std::min(word.find_first_not_of("0123456789", start.size()), word.size());
        return word.erase(start.size(), end - start.size());
    }
    return word;
}

// How many letters have to be changed, added or taken away to make one word of the other.
size_t Distance(std::string_view a, std::string_view b) {
    // row[i] is the distance from the letters of a read so far to the first i letters of b. At
    // first none are read, so it is i.
    std::vector<size_t> row(b.size() + 1);
    std::iota(row.begin(), row.end(), size_t{0});
    for (const char letter : a) {
        size_t before = row[0]++;
        for (size_t i = 0; i < b.size(); i++) {
            const size_t changed = before + (letter != b[i]);
            // The old value is saved before it is overwritten: it is the one above for this step
            // and the diagonal one for the next.
            before = row[i + 1];
            row[i + 1] = std::min({changed, row[i] + 1, before + 1});
        }
    }
    return row.back();
}

}  // namespace

Words Kinds() {
    return Split(KindWords);
}

// "Font_Color3_Red" is sought as "font_color_red" and gets the row with "float". A word in no
// group gives a null keyword, which has to be tested before kind is used, since kind has a value
// even then.
Property FindProperty(std::string_view name) {
    const std::string word = WithoutNumber(Small(name));
    for (const auto& [property, words] : Groups) {
        if (std::ranges::count(Split(words), word)) return property;
    }
    return {};
}

// Names that may have a number come without it, so a name is to be tested with FindProperty and
// not against this list.
Words Properties() {
    Words all;
    for (const auto& group : Groups)
        std::ranges::move(Split(group.words), std::back_inserter(all));
    return all;
}

bool AreAlike(std::string_view a, std::string_view b) {
    return Small(a) == Small(b);
}

// The number of changes allowed grows with the word: one for three letters, three for eight.
// "rolover" has seven, so two are allowed, and "rollover" is offered at a distance of one.
// Capitals do not count, but the known word is shown as it is spelled in the list.
std::string Advice(std::string_view word, const Words& known) {
    constexpr size_t Few = 20;
    const std::string small = Small(word);
    const auto distance = [&](const std::string& each) { return Distance(small, Small(each)); };
    const auto nearest = std::ranges::min_element(known, {}, distance);
    if (nearest != known.end() && distance(*nearest) <= 1 + small.size() / 4)
        return ": did you mean \"" + *nearest + "\"?";
    if (known.empty() || known.size() > Few) return {};
    std::string all;
    for (const std::string& each : known)
        all += (all.empty() ? ": there are " : ", ") + each;
    return all;
}

}  // namespace LayoutWords
