// A piece of music, written down:
//
//     tempo [ 66 ]  beats [ 4 ]  bars [ 16 ]  repeat [ 3 16 ]    # from the beginning of a bar to the end of another
//     voice
//     [
//         instrument [ 73 ]  volume [ 90 ]  pan [ 64 ]     # of the system's sound font, counted from 0
//         lively [ 10 ]                                    # heard only where people and beasts are as lively as that
//         strength [ 70 ]  swell [ 20 ]  transpose [ -12 ] # how hard it is struck, how far it swells within a note
//         notes [ d4 [ 2 ] f4 a4+d5 [ 1 ] - [ 3 ] ]        # names and octaves, in brackets the beats; "-" is a rest
//     ]
//
// A note is as long as the one before unless it says otherwise. A flat is written "bb4", and a sharp "fs4".

#include "client/sound/MusicDataObject.h"
#include "client/sound/Performance.h"
#include "client/sound/Segment.h"
#include "client/sound/SegmentForm.h"
#include "tools/datamaker/DataMaker.h"
#include "tools/datamaker/kinds/sound/NumberFields.h"

using namespace segment_form;

namespace {

// Places and lengths are in bars and beats here, and WriteForm turns them into ticks. The bars
// begin at 0, which MakeScore refuses, so a score has to state them; a repeatTo of 0 means that no
// repeat was given.
struct Score {
    float tempo = 66, beats = 4, bars = 0, repeatFrom = 0, repeatTo = 0;
};
constexpr NumberField<Score> ScoreFields[] = {
    {"tempo", {&Score::tempo}},
    {"beats", {&Score::beats}},
    {"bars", {&Score::bars}},
    {"repeat", {&Score::repeatFrom, &Score::repeatTo}},
};

// Strength, swell and transposition are looked up while notes are played, so they count from where
// they stand in the voice. Instrument, volume, pan and liveliness are looked up after its last
// child, so the last value given holds for the whole voice.
struct ScoreVoice {
    float instrument = 0, volume = 100, pan = 64, strength = 80, swell = 0, transposition = 0, lively = 0;
};
constexpr NumberField<ScoreVoice> ScoreVoiceFields[] = {
    {"instrument", {&ScoreVoice::instrument}},
    {"volume", {&ScoreVoice::volume}},
    {"pan", {&ScoreVoice::pan}},
    {"strength", {&ScoreVoice::strength}},
    {"swell", {&ScoreVoice::swell}},
    {"transpose", {&ScoreVoice::transposition}},
    {"lively", {&ScoreVoice::lively}},
};

// All times of notes, bars and loops below are in these ticks; a beat is taken as a quarter note.
constexpr int32_t Beat = Segment::TicksPerQuarter;

// "fs4" as the number of its key; false for no such name.
bool ReadKey(std::string_view name, int& key) {
    // The place in the string is the number of half tones above c, with a blank for each black
    // key: f is found at 5, b at 11.
    constexpr std::string_view Names = "c d ef g a b";  // a half tone each
    if (name.size() < 2) return false;
    // A blank would be found at 1 and pass for a tone, so it is turned away first.
    const size_t tone = name[0] == ' ' ? Names.npos : Names.find(name[0]);
    const int octave = name.back() - '0';
    if (tone == Names.npos || octave < 0 || octave > 9) return false;
    // What stands between the letter and the octave: nothing in "d4", "b" in "bb4".
    const std::string_view sign = name.substr(1, name.size() - 2);
    if (!sign.empty() && sign != "s" && sign != "b") return false;
    // Octave 4 begins at key 60, so "fs4" is 5 + 1 + 60 = 66 and "bb4" is 11 - 1 + 60 = 70. The
    // highest name that passes is "g9", 127.
    key = static_cast<int>(tone) + (sign == "s") - (sign == "b") + 12 * (octave + 1);
    return key >= 0 && key < 128;
}

// Turns the notes of one voice into events on its channel, with a clock of its own that begins at
// tick 0. It keeps a reference to the description, which must outlive it and may still change
// between two calls of Play.
class Performer {
public:
    Performer(uint32_t channelNumber, const ScoreVoice& description) : channel(channelNumber), voice(description) {}

    // Plays one entry of a list: a rest, a note, or a chord whose names are joined by "+". The
    // length stays in the member, which is how an entry without brackets takes over the one
    // before.
    void Play(PFileNode& node) {
        float beats = 0;
        if (node.ChildCount() == 1 && node.GetChild(0)->GetFloat(beats) && beats > 0)
            length = static_cast<int32_t>(beats * Beat);
        const PString text = node.GetString();
        // "a4+d5" gives "a4" and leaves "d5", which is struck at the same tick because the clock
        // moves only after the loop.
        for (std::string_view rest = text.AsView(); !rest.empty() && rest != "-";) {
            const std::string_view name = rest.substr(0, rest.find('+'));
            // The last name has no "+" behind it, so one more than its size would reach past the
            // end; the smaller number just empties the rest.
            rest.remove_prefix(std::min(name.size() + 1, rest.size()));
            int key = 0;
            if (!ReadKey(name, key)) return node.ReportError("there is no note \"%s\"", text);
            Strike(key + static_cast<int>(voice.transposition));
        }
        // Once for a whole chord, since the swell belongs to the channel and not to a key. A rest
        // only moves the clock.
        if (text != "-" && voice.swell > 0) Swell();
        now += length;
    }

    std::vector<Note> notes;

private:
    // Nobody strikes two notes alike, nor all on time.
    void Strike(int key) {
        // A plain generator that begins at 1 for each voice, so the same score gives the same
        // events each time it is made.
        random = random * 1103515245 + 12345;
        // From 8 below to 7 above: a strength of 70 comes out between 62 and 77. It is held at 1
        // or more below, as a MIDI note struck with 0 counts as its release.
        const int strength = static_cast<int>(voice.strength) + static_cast<int>(random >> 16 & 15) - 8;
        const auto late = static_cast<int16_t>(random >> 20 & 15);
        // The key is let go a sixteenth of a beat before the length is over, which parts it from a
        // next note on the same key. The lateness, 0 to 15 ticks, is kept apart from the tick
        // itself.
        notes.push_back({now,
                         length - Beat / 16,
                         channel,
                         late,
                         0x90,
                         static_cast<uint8_t>(key & 127),
                         static_cast<uint8_t>(std::clamp(strength, 1, 127)),
                         {}});
    }
    // Writes a curve of MIDI expression values, highest in the middle of the note. With a swell of
    // 20 and one beat, the four steps are 107, 122, 127 and 122.
    void Swell() {
        constexpr uint8_t Control = 0xB0, Expression = 11;
        constexpr int32_t Step = Beat / 4;
        for (int32_t at = 0; at < length; at += Step) {
            const float part = static_cast<float>(at) / static_cast<float>(length);
            const float value = 127 - voice.swell + voice.swell * 4 * part * (1 - part);
            notes.push_back({now + at, 0, channel, 0, Control, Expression, static_cast<uint8_t>(value), {}});
        }
    }

    const uint32_t channel;
    const ScoreVoice& voice;
    int32_t now = 0;
    int32_t length = Beat;
    uint32_t random = 1;
};

// Writes a chunk that holds the size of one record and then the records just as they lie in
// memory. Their layout is therefore the layout in the file, and a changed member changes the
// format.
template <class Record>
void AddRecords(RiffWriter& form, uint32_t name, std::span<const Record> records) {
    std::vector<uint8_t> bytes(SizeWord + records.size_bytes());
    const uint32_t size = sizeof(Record);
    std::memcpy(bytes.data(), &size, SizeWord);
    std::memcpy(bytes.data() + SizeWord, records.data(), records.size_bytes());
    form.Add(name, bytes.data(), bytes.size());
}

// The header names the chunk or the list that holds the content, and the other name is 0. The
// content is written by the callback while the track's form is still open.
template <class Content>
void AddTrack(RiffWriter& form, uint32_t chunk, uint32_t list, Content addContent) {
    const size_t track = form.Begin(RiffName("RIFF"), RiffName("DMTK"));
    form.Add(RiffName("trkh"), TrackHeader{.chunkName = chunk, .listName = list});
    addContent();
    form.End(track);
}

void AddBand(RiffWriter& form, std::span<const Instrument> instruments) {
    const size_t track = form.Begin(RiffName("RIFF"), RiffName("DMBT"));
    const size_t bands = form.Begin(RiffName("LIST"), RiffName("lbdl"));
    const size_t item = form.Begin(RiffName("LIST"), RiffName("lbnd"));
    form.Add(RiffName("bdih"), int32_t{0});
    const size_t band = form.Begin(RiffName("RIFF"), RiffName("DMBD"));
    const size_t list = form.Begin(RiffName("LIST"), RiffName("lbil"));
    for (const Instrument& each : instruments) {
        const size_t entry = form.Begin(RiffName("LIST"), RiffName("lbin"));
        form.Add(RiffName("bins"), each);
        form.End(entry);
    }
    // Closed from the innermost outward, the reverse of how they were begun.
    for (const size_t open : {list, band, item, bands, track})
        form.End(open);
}

std::vector<uint8_t> WriteForm(const Score& score, std::span<const Instrument> band, std::span<const Note> notes) {
    const auto bar = static_cast<int32_t>(score.beats) * Beat;
    // Counts from the beginning of the piece, so bar n begins at n - 1 bars and ends at n. With 4
    // beats, repeat [ 3 16 ] loops from beat 8 to beat 64.
    const auto atBar = [&](float number) { return static_cast<int32_t>(number) * bar; };
    RiffWriter form;
    const size_t piece = form.Begin(RiffName("RIFF"), RiffName("DMSG"));
    form.Add(RiffName("segh"), Header{.length = atBar(score.bars),
                                      .loopStart = score.repeatTo > 0 ? atBar(score.repeatFrom - 1) : 0,
                                      .loopEnd = atBar(score.repeatTo)});
    const size_t tracks = form.Begin(RiffName("LIST"), RiffName("trkl"));
    const Tempo tempo{.quartersPerMinute = score.tempo};
    const TimeSignature time{.beatsPerMeasure = static_cast<uint8_t>(score.beats)};
    AddTrack(form, RiffName("tetr"), 0, [&] { AddRecords<Tempo>(form, RiffName("tetr"), {&tempo, 1}); });
    AddTrack(form, 0, RiffName("TIMS"), [&] {
        const size_t list = form.Begin(RiffName("LIST"), RiffName("TIMS"));
        AddRecords<TimeSignature>(form, RiffName("tims"), {&time, 1});
        form.End(list);
    });
    AddTrack(form, 0, RiffName("DMBT"), [&] { AddBand(form, band); });
    AddTrack(form, RiffName("seqt"), 0, [&] {
        // The list of events is a chunk within a chunk, so it is written by itself first and its
        // bytes become the content of the outer one.
        RiffWriter events;
        AddRecords(events, RiffName("evtl"), notes);
        form.Add(RiffName("seqt"), events.bytes.data(), events.bytes.size());
    });
    form.End(tracks);
    form.End(piece);
    // A member is not moved by a plain return; without this the whole form would be copied.
    return std::move(form.bytes);
}

bool MakeScore(DataMaker& maker, const Source&) {
    PFileNode* const document = maker.Document();
    if (!document) return false;
    Score score;
    std::vector<Instrument> band;
    std::vector<Note> notes;
    for (const RefHandle<PFileNode>& node : document->Children()) {
        if (ReadNumberField<Score>(*node, ScoreFields, score)) continue;
        if (!node->ValueIs("voice")) {
            node->ReportError("\"%s\" has no meaning here", node->GetString());
            continue;
        }
        ScoreVoice voice;
        // Channels count from 0: the first nine voices get 0 to 8, the tenth gets 10, and the
        // fifteenth gets 15, the last that MIDI has.
        const auto channel = static_cast<uint32_t>(band.size() + (band.size() >= 9));  // the tenth has the drums
        Performer performer(channel, voice);
        for (const RefHandle<PFileNode>& child : node->Children()) {
            if (ReadNumberField<ScoreVoice>(*child, ScoreVoiceFields, voice)) continue;
            // Several lists in one voice follow each other, as the performer keeps its clock.
            for (const RefHandle<PFileNode>& each : child->Children())
                performer.Play(*each);
        }
        if (voice.lively > 0) {
            const auto level = static_cast<uint8_t>(std::min(voice.lively, 127.0f));
            notes.push_back({0, 0, channel, 0, 0xB0, Performance::LivelinessControl, level, {}});
        }
        band.push_back({.patch = static_cast<uint32_t>(voice.instrument) & 127,
                        .channel = channel,
                        .flags = Instrument::HasPatch | Instrument::HasVolume | Instrument::HasPan,
                        .pan = static_cast<uint8_t>(voice.pan),
                        .volume = static_cast<uint8_t>(voice.volume)});
        notes.insert(notes.end(), performer.notes.begin(), performer.notes.end());
    }
    // Written as negations so that a number that is not a number fails too. The bounds also keep
    // the beats within the byte of the time signature.
    if (band.empty() || band.size() > 15 || !(score.bars >= 1) || !(score.beats >= 1 && score.beats <= 32))
        return maker.Fail("a piece has bars, and up to 15 voices");
    // The voices were appended one after the other and have to be merged by time. Being stable,
    // the sort leaves a voice's liveliness ahead of its notes at tick 0.
    std::ranges::stable_sort(notes, {}, &Note::tick);
    MusicDataObject piece;
    piece.kind = MusicDataObject::Kind::Segment;
    piece.SetBytes(WriteForm(score, band, notes));
    return maker.Store(piece);
}
const SourceKind score({".sgt"}, MakeScore);

}  // namespace
