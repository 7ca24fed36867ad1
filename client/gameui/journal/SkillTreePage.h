#pragma once

// Skills as trees, one for each category. The player looks at a skill, learns it, betters it, and can forget it again.
//
// What he chooses here is examined, and the page shows what is being examined, wherever that was asked for. So the tree
// and the window of examinations always speak of the same thing.

#include <memory>
#include <optional>
#include <vector>

#include "client/gameui/common/PlayerListener.h"
#include "client/qualities/records/ExaminationProfile.h"
#include "client/qualities/records/InterfaceRecords.h"
#include "client/ui/UIController.h"
#include "client/ui/elements/UITree.h"
#include "core/FlatTable.h"

class SkillTreePage final : public UIPanelController, private PlayerListener {
public:
    // The host is the window, which has the page's elements.
    SkillTreePage(UIController& parent, UIElement* host);
    ~SkillTreePage() override { DropQuestion(); }

    void SetActive(bool on) override;

private:
    using Node = SkillUINode;
    using Nodes = FlatTable<uint32_t, Node>;
    // What he may do with a skill after he was asked.
    using Deed = void (*)(const WeenieObject* player, uint32_t skill);
    struct Question {
        uint32_t popup;
        Deed deed;
    };

    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnExaminationAsked(WeenieObject& player, const ExaminationRequest& request) override;
    void OnPopupAnswered(uint32_t popup, bool isYes) override;
    void OnExperienceChanged(WeenieObject& player, uint64_t experience, uint32_t skillPoints,
                             uint32_t heritagePoints) override;
    void OnExperienceRefunded(WeenieObject& player, uint64_t experience, uint32_t skillPoints,
                              uint32_t heritagePoints) override {
        OnExperienceChanged(player, experience, skillPoints, heritagePoints);
    }
    void OnSkillChanged(WeenieObject& player, uint32_t skill) override;

    // --- categories ---
    void FindCategories();
    void PressCategory(uint32_t button);
    // Its button is down.
    void MarkCategory(uint32_t marked) const;
    void ShowCategory(uint32_t newCategory);
    uint32_t FirstCategory() const;
    void ClickNode(const UIElement& icon) const;

    // --- nodes ---
    std::shared_ptr<const Node> Find(uint32_t id) const { return {nodes, nodes->Find(id)}; }
    UIElement* ElementOf(const Node& node) const;
    template <class Call>
    void ForEachNode(Call call);
    void AddNode(const Node& node);
    void ShowNode(const Node& node);
    void Select(uint32_t skill);
    void ShowSelection(const Node& node);
    void ShowLearned(const WeenieObject* player, const Node& node);
    void ShowUnlearned(const WeenieObject* player, const Node& node);
    void ClearSelection();

    // --- deeds ---
    void Train();
    void Ask(const StringInfo& text, Deed deed);
    void DropQuestion();

    UIElement* Part(uint32_t name) const { return page ? page->FindDescendantById(name) : nullptr; }

    UIElement* page = nullptr;
    UITree* tree = nullptr;
    std::vector<uint32_t> categoryButtons;  // of those that he may learn
    // Of the category. A script that is asked about one may lead to another category at once: so whoever speaks of a
    // node holds it, and who goes through them stops when they are no longer shown.
    std::shared_ptr<const Nodes> nodes = std::make_shared<Nodes>();
    uint32_t category = 0;          // 0 for none
    std::vector<uint32_t> history;  // categories that he came through; the last one is the last that he left
    uint32_t selected = 0;

    uint64_t experience = 0;
    uint32_t skillPoints = 0, heritagePoints = 0;
    std::optional<Question> question;
};
