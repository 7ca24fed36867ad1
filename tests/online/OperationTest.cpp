/*
 * Follows operations through a table of steps ordered by priority. Starting an operation enters
 * the lowest step, and Run leaves the current step and enters the next or a chosen one. When an
 * operation finishes, is cancelled or loses its step, all steps are told. The steps write these
 * calls into one shared string, which tests take and compare piece by piece, so the order across
 * steps is checked as well.
 */
#include <gtest/gtest.h>
#include <string>

#include "online/AsyncOperationTable.h"

using namespace online;

namespace {

// Writes down what it is told. "2>" stands for entering it, "2<1" for leaving it in status 1, "2!2" for a completion.
class Step final : public AsyncStep {
public:
    Step(int32_t priority, std::string& notes) : AsyncStep(priority), log(notes) {}

    void Enter(uint32_t id) override {
        log += std::to_string(Priority()) + "> ";
        // The wish is cleared before the call, because running the operation can enter this step
        // again before RunOperation returns.
        if (next != 0) RunOperation(id, std::exchange(next, 0));
    }
    void Leave(uint32_t, OperationStatus status) override { Note('<', status); }
    void OnOperationCompleted(uint32_t, OperationStatus status) override { Note('!', status); }

    int32_t next = 0;  // where it runs the operation to, from within Enter

private:
    void Note(char what, OperationStatus status) {
        log += std::to_string(Priority()) + what + std::to_string(static_cast<uint32_t>(status)) + " ";
    }
    std::string& log;
};

class OperationTest : public testing::Test {
protected:
    void SetUp() override {
        // Added out of order, so the tests show that priority decides and not the order of adding.
        for (const int32_t priority : {3, 1, 2}) {
            steps[priority] = Ref(new Step(priority, log));
            ASSERT_TRUE(table.AddStep(steps[priority]));
        }
        // A priority that is already taken is refused, and so is INT32_MAX.
        EXPECT_FALSE(table.AddStep(Ref<AsyncStep>(new Step(2, log))));
        EXPECT_FALSE(table.AddStep(Ref<AsyncStep>(new Step(INT32_MAX, log))));
    }
    // Empties the notes as well, so a check sees just what happened since the last one.
    std::string Take() { return std::exchange(log, {}); }

    static constexpr int32_t Next = AsyncOperationTable::NextStep;
    // Declared before the steps and the table and thus destroyed after them, since the steps hold
    // a reference to it.
    std::string log;
    Ref<Step> steps[4];
    AsyncOperationTable table{Ref(new HighResClock)};
};

TEST_F(OperationTest, GoesThroughTheStepsInTheirOrder) {
    EXPECT_EQ(table.StartNew(), 1u);
    EXPECT_EQ(Take(), "1> ");
    EXPECT_EQ(table.Run(1, Next), OperationStatus::Running);
    EXPECT_EQ(Take(), "1<1 2> ");
    EXPECT_EQ(table.Run(1, 1), OperationStatus::Running);
    EXPECT_EQ(Take(), "2<1 1> ") << "back to a step of its own choice";
    EXPECT_EQ(table.Run(1, 3), OperationStatus::Running);
    // Behind the last step there is no next: step 3 is left with status 2, then every step hears
    // of the completion in order of priority. The operation leaves the table, so its number is
    // unknown afterwards.
    EXPECT_EQ(table.Run(1, Next), OperationStatus::Finished);
    EXPECT_EQ(Take(), "1<1 3> 3<2 1!2 2!2 3!2 ");
    EXPECT_EQ(table.Run(1, Next), OperationStatus::Failed) << "it is gone";
}

TEST_F(OperationTest, AStepMayRunItsOperationOn) {
    steps[1]->next = Next;
    steps[2]->next = Next;
    table.StartNew();
    // The calls are nested: step 1 runs the operation on from within Enter and so does step 2.
    // Step 3 has no wish, so the operation stays there.
    EXPECT_EQ(Take(), "1> 1<1 2> 2<1 3> ");
    steps[1]->next = steps[2]->next = steps[3]->next = Next;
    // This operation ends while StartNew is still running, so the number it returns is already out
    // of use.
    const uint32_t id = table.StartNew();
    EXPECT_EQ(Take(), "1> 1<1 2> 2<1 3> 3<2 1!2 2!2 3!2 ");
    EXPECT_FALSE(table.Find(id));
}

TEST_F(OperationTest, EndsOnce) {
    const uint32_t id = table.StartNew();
    // Holds the operation beyond its removal from the table, so its status can still be read
    // below.
    const Ref operation = Ref<AsyncOperation>::Share(table.Find(id));
    Take();
    table.Cancel(id);
    // Just the step it stood in is left, but all three are told of the end. A second Cancel finds
    // nothing and is silent.
    EXPECT_EQ(Take(), "1<4 1!4 2!4 3!4 ");
    table.Cancel(id);
    EXPECT_EQ(Take(), "");
    EXPECT_EQ(operation->status, OperationStatus::Cancelled);

    table.StartNew();
    Take();
    table.RemoveStep(*steps[1]);
    // Removing the step an operation stands in ends the operation with status 5, and the removed
    // step is still told.
    EXPECT_EQ(Take(), "1<5 1!5 2!5 3!5 ");
}

TEST_F(OperationTest, KeepsWordsWithEachOperation) {
    const uint32_t first = table.DataSlotForName("first");
    table.AddDataSlot();
    const uint32_t second = table.DataSlotForName("second");
    table.AddDataSlot();
    // A name keeps its slot, also after others were added.
    EXPECT_EQ(table.DataSlotForName("first"), first);
    const uint32_t id = table.NewOperation();
    EXPECT_TRUE(table.SetData(id, first, 1) && table.SetData(id, second, 2));
    EXPECT_EQ(table.GetData(id, first), 1u);
    EXPECT_EQ(table.GetData(id, second), 2u);
    // Slot 2 and operation 99 do not exist: writing to them is refused, and reading such a slot
    // gives 0.
    EXPECT_FALSE(table.SetData(id, 2, 3) || table.SetData(99, first, 3));
    EXPECT_EQ(table.GetData(id, 2), 0u);
}

}  // namespace
