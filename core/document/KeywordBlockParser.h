#pragma once

// Reads a block of keyword nodes into an object, a handler for each keyword:
//
//     KeywordBlockParser<Chair> parser;
//     parser.AddKeyword("legs", &ReadLegs, {.isRequired = true, .mostNodes = 1});
//
// First-pass keywords are handled in the order in which they were added, then those of the second pass in the order of
// the document. A parser is filled once and reads any number of blocks.

#include <algorithm>
#include <cstdint>
#include <functional>
#include <set>
#include <utility>
#include <vector>

#include "core/document/PFileNode.h"

struct KeywordRules {
    bool isRequired = false;
    bool isFirstPass = false;
    bool isRepeatable = false;
    uint32_t leastNodes = 0;  // below the keyword
    uint32_t mostNodes = UINT32_MAX;
};

template <class Target>
class KeywordBlockParser {
public:
    // False means that the node makes no sense. A handler may report the reason; else there is a common error.
    using Handler = std::function<bool(Target&, PFileNode&)>;

    void AddKeyword(PString name, Handler handler, KeywordRules rules = {}) {
        (rules.isFirstPass ? firstPass : secondPass).push_back({std::move(name), std::move(handler), rules});
    }
    // Runs between the two passes, with the block itself.
    void SetBetweenPasses(Handler handler) { betweenPasses = std::move(handler); }

    // False when a handler failed or a required keyword is missing. What else is wrong gets a warning at its node.
    [[nodiscard]] bool Parse(PFileNode& block, Target& target) const {
        block.ResetDiagnostics();
        Reading reading{target};
        for (const KeywordRecord& keyword : firstPass)
            ReadFirstPass(block, keyword, reading);
        if (betweenPasses) reading.isGood &= betweenPasses(target, block);
        for (const RefHandle<PFileNode>& node : block.Children())
            ReadSecondPass(*node, reading);
        RequireKeywords(block, firstPass, reading);
        RequireKeywords(block, secondPass, reading);
        return reading.isGood;
    }

private:
    struct KeywordRecord {
        PString name;
        Handler handler;
        KeywordRules rules;
    };
    using Keywords = std::vector<KeywordRecord>;

    struct Reading {
        Target& target;
        std::set<const KeywordRecord*> seen = {};
        bool isGood = true;
    };

    static bool Handle(const KeywordRecord& keyword, PFileNode& node, Target& target) {
        const auto countErrors = [&] {
            const PFileDiagnostics* const diagnostics = node.Diagnostics();
            return diagnostics ? diagnostics->errors : 0;
        };
        const uint32_t errors = countErrors();
        const bool makesSense = keyword.handler(target, node);
        if (!makesSense && countErrors() == errors) node.ReportError("Bad value for keyword %s", keyword.name);
        return makesSense;
    }

    // A keyword of the first pass counts as seen though its handler fails.
    static void ReadFirstPass(PFileNode& block, const KeywordRecord& keyword, Reading& reading) {
        bool isFirst = true;
        for (const RefHandle<PFileNode>& node : block.Children()) {
            if (!node->ValueIs(keyword.name.AsView())) continue;
            if (!std::exchange(isFirst, false) && !keyword.rules.isRepeatable) {
                node->ReportWarning("Keyword specified more than once");
            } else if (HasRightSize(*node, keyword)) {
                reading.isGood &= Handle(keyword, *node, reading.target);
                reading.seen.insert(&keyword);
            }
        }
    }

    void ReadSecondPass(PFileNode& node, Reading& reading) const {
        const KeywordRecord* keyword = Find(secondPass, node);
        if (!keyword) {
            if (!Find(firstPass, node)) node.ReportWarning("Unknown keyword");
        } else if (!keyword->rules.isRepeatable && reading.seen.contains(keyword)) {
            node.ReportWarning("Keyword specified multiple times");
        } else if (HasRightSize(node, *keyword)) {
            if (Handle(*keyword, node, reading.target)) {
                reading.seen.insert(keyword);
            } else {
                reading.isGood = false;
            }
        }
    }

    static void RequireKeywords(const PFileNode& block, const Keywords& keywords, Reading& reading) {
        for (const KeywordRecord& keyword : keywords) {
            if (!keyword.rules.isRequired || reading.seen.contains(&keyword)) continue;
            block.ReportError("Missing required keyword %s", keyword.name);
            reading.isGood = false;
        }
    }

    static bool HasRightSize(const PFileNode& node, const KeywordRecord& keyword) {
        const uint32_t count = node.ChildCount();
        const bool isRight = count >= keyword.rules.leastNodes && count <= keyword.rules.mostNodes;
        if (!isRight) node.ReportWarning("Bad number of sub-nodes");
        return isRight;
    }

    static const KeywordRecord* Find(const Keywords& keywords, const PFileNode& node) {
        const auto found = std::find_if(keywords.begin(), keywords.end(), [&](const KeywordRecord& keyword) {
            return node.ValueIs(keyword.name.AsView());
        });
        return found == keywords.end() ? nullptr : &*found;
    }

    Keywords firstPass;
    Keywords secondPass;
    Handler betweenPasses;
};
