#pragma once

// Reads elements of the interface from texts (LAYOUTS.md), and has their pictures drawn.

#include "client/ui/layout/UILayout.h"
#include "tools/datamaker/kinds/uilayout/LayoutWords.h"
#include "tools/datamaker/kinds/uilayout/Looks.h"

class LayoutReader {
public:
    explicit LayoutReader(DataMaker& dataMaker) : maker(dataMaker) {}

    // What makes no sense is reported at its node.
    void Read(PFileNode& document, UILayout& layout);

private:
    // What a keyword speaks of: an element, and one of its states.
    struct Target {
        UIElementDesc& element;
        uint32_t state;

        UIStateDesc& State() const;
    };
    using Keyword = void (LayoutReader::*)(PFileNode& node, const Target& target);
    struct KeywordRow {
        const char* name;
        Keyword read;
        bool isOfElement;  // and not of single states
        bool isFirst;      // others lean on it; it is told once
    };
    static const KeywordRow keywords[];

    // A name that may be explained further below.
    struct NameUse {
        PFileNode* node;
        LayoutWords::Referred referred;
    };
    // A frame's element, by its type or by what it is like.
    struct FrameUse {
        PFileNode* node;
        uint32_t type, like;
    };

    void ReadTexts(PFileNode& node, UILayout& layout);
    void ReadElements(const PFileNode& block, std::vector<UIElementDesc>& out);
    void TakeOver(PFileNode& element) const;
    void CheckReferences(const UILayout& layout) const;
    static void TakePlaces(const UILayout& layout, std::vector<UIElementDesc>& elements, uint32_t depth = 0);
    void Refer(PFileNode* node, LayoutWords::Referred referred);
    void ReadBlock(const PFileNode& block, const Target& target);

    void ReadType(PFileNode& node, const Target& target);
    void ReadLike(PFileNode& node, const Target& target);
    void ReadPlace(PFileNode& node, const Target& target);
    void ReadDepth(PFileNode& node, const Target& target);
    void ReadAcross(PFileNode& node, const Target& target);
    void ReadDown(PFileNode& node, const Target& target);
    void ReadFirstState(PFileNode& node, const Target& target);
    void ReadStates(PFileNode& node, const Target& target);
    void ReadFollow(PFileNode& node, const Target& target);
    void ReadChildren(PFileNode& node, const Target& target);
    void ReadProperties(PFileNode& node, const Target& target);
    void ReadLook(PFileNode& node, const Target& target);
    void ReadFrame(PFileNode& node, const Target& target);
    void ReadImage(PFileNode& node, const Target& target);
    void ReadMedia(PFileNode& node, const Target& target);
    void ReadTransitions(PFileNode& node, const Target& target);

    bool ReadMedium(PFileNode& node, UIMedia& out);
    // Of that size, or of its own. Drawn once for all layouts of a data file.
    DataID PictureOf(std::string_view look, std::string_view state, platform::Size size);
    DataID PieceOf(std::string_view look, std::string_view state, platform::Size whole,
                   const platform::PixelRect& piece);
    std::vector<std::string> StatesOf(std::string_view look) const;
    bool KnowsLook(PFileNode& node);
    void BeginInFirstStateOf(std::string_view look, UIElementDesc& element) const;
    uint32_t IdOf(PFileNode& node);

    DataMaker& maker;
    PFileNode* described = nullptr;  // the top level
    std::shared_ptr<const LookPainter> looks;
    std::string looksName;
    LayoutWords::Words tokens;  // of the texts
    LayoutWords::Words roots, elements, states;
    std::vector<NameUse> references;
    std::vector<FrameUse> framed;
};
