/*
 * Tests the placement of things in space: Frame, Quaternion, Vector, their packed bytes and their
 * nodes in documents. A frame holds its rotation twice, as a quaternion and as three axes, and
 * whatever changes one must change the other. Turn makes rotations for the tests, and Near
 * compares results where rounding is expected. Later tests check that malformed bytes and nodes
 * are refused, along with inputs at the limits, such as zero vectors, NaN and axes a little too
 * long.
 */
#include <gtest/gtest.h>
#include <limits>

#include "core/document/PFileNode.h"
#include "core/math/Frame.h"
#include "core/math/Heading.h"
#include "core/math/Matrix4.h"
#include "core/math/ScaledPlacement.h"
#include "tests/core/math/Near.h"

namespace {

constexpr float NaN = std::numeric_limits<float>::quiet_NaN();

// The vector's direction is the axis and its length the angle in radians, applied to a quaternion
// that does not turn.
Quaternion Turn(const Vector& rotation) {
    Quaternion turn;
    turn.RotateByVector(rotation);
    return turn;
}

// Works the axes out again from the quaternion and compares them with the stored ones.
// testing::Value gives a bool, so the caller can report which change was at fault.
bool IsInStep(const Frame& frame) {
    const Axes axes = frame.GetRotation().ToAxes();
    return testing::Value(frame.GetRight(), Near(axes.right)) &&
           testing::Value(frame.GetForward(), Near(axes.forward)) && testing::Value(frame.GetUp(), Near(axes.up));
}

TEST(FrameTest, EveryChangeKeepsAxesAndQuaternionInStep) {
    const Frame start({10, 20, 30}, Turn({0.3f, -1.2f, 0.7f}));
    const Frame other({1, 2, 3}, Turn({2, 1, -0.5f}));
    const std::pair<const char*, void (*)(Frame&, const Frame&)> changes[] = {
        {"SetRotation",
         [](Frame& f, const Frame&) {
             // The squared length of these words is 14.25, so they must be normalized for the
             // frame to pass IsValid.
             f.SetRotation({2, 1, -3, 0.5f});
         }},
        {"Rotate",
         [](Frame& f, const Frame&) {
             f.Rotate({0.1f, 0.2f, 3});
         }},
        {"SetAxes",
         [](Frame& f, const Frame&) {
             f.SetAxes({0, 1, 0}, {0, 0, 1});
         }},
        {"SetFacing",
         [](Frame& f, const Frame&) {
             f.SetFacing({3, -4, 5});
         }},
        {"SetHeading", [](Frame& f, const Frame&) { f.SetHeading(Heading(200)); }},
        {"SetPitch", [](Frame& f, const Frame&) { f.SetPitch(40); }},
        {"SetRelative", [](Frame& f, const Frame& o) { f.SetRelative(f, o); }},
        {"Interpolate", [](Frame& f, const Frame& o) { f.Interpolate(f, o, 0.3f); }},
        {"FromMatrix", [](Frame& f, const Frame& o) { f.FromMatrix(o.ToMatrix()); }},
        {"Serialize",
         [](Frame& f, const Frame& o) {
             uint8_t bytes[28];
             Frame source = o;
             PackCursor out = PackCursor::ToPack(bytes), in = PackCursor::ToUnPack(bytes);
             source.Serialize(out);
             f.Serialize(in);
         }},
    };
    for (const auto& [name, change] : changes) {
        Frame frame = start;
        change(frame, other);
        EXPECT_TRUE(IsInStep(frame)) << name;
        EXPECT_TRUE(frame.IsValid()) << name;
        // Without this, a change that did nothing would pass, because the start is in step
        // already.
        EXPECT_FALSE(frame.IsEqual(start)) << name;
    }
}

TEST(FrameTest, CarriesPointsThereAndBack) {
    Frame frame({100, 50, 7}, {});
    frame.SetHeading(Heading(90));  // east: local y leads along x, local x along -y
    // Two forward adds 2 to x, one to the right takes 1 from y, and 3 up is added to z: (100 + 2,
    // 50 - 1, 7 + 3). The Vec form leaves the origin out.
    EXPECT_THAT(frame.LocalToGlobal({1, 2, 3}), Near({102, 49, 10}));
    EXPECT_THAT(frame.LocalToGlobalVec({1, 2, 3}), Near({2, -1, 3}));
    EXPECT_THAT(frame.GlobalToLocal({102, 49, 10}), Near({1, 2, 3}));
    EXPECT_THAT(frame.GetRotation().Rotate({1, 2, 3}), Near({2, -1, 3}));

    Vector points[] = {{1, 2, 3}, {0, 0, 0}};
    // Source and target are the same array, so a point must be read in full before it is
    // overwritten.
    frame.LocalToGlobal(points, points);
    EXPECT_EQ(points[0], frame.LocalToGlobal({1, 2, 3}));
    EXPECT_EQ(points[1], frame.origin);

    // A matrix for row vectors does the same, and so does a frame seen from another.
    const Matrix4 matrix = frame.ToMatrix();
    // Rows 0 to 2 are the axes and row 3 is the origin, so the point's coordinates weigh the rows.
    EXPECT_THAT(matrix.Row(0) * 1 + matrix.Row(1) * 2 + matrix.Row(2) * 3 + matrix.Row(3), Near({102, 49, 10}));
    const Frame other({-3, 8, 1}, Turn({1, 1, 0}));
    Frame relative;
    relative.SetRelative(frame, other);
    // A point carried through the relative frame must land where it does by way of the world.
    EXPECT_THAT(relative.LocalToGlobal({1, 2, 3}), Near(other.GlobalToLocal({102, 49, 10})));
}

TEST(FrameTest, FacesWhereverItIsTold) {
    struct Case {
        Vector direction, forward, up;
    };
    for (const auto& [direction, forward, up] : {
             Case{{0, 7, 0}, {0, 1, 0}, {0, 0, 1}}, Case{{3, 0, 4}, {0.6f, 0, 0.8f}, {-0.8f, 0, 0.6f}},
             Case{{0, 0, 5}, {0, 0, 1}, {0, 1, 0}},              // straight up: the y axis helps out
             Case{{0, 0, -5}, {0, 0, -1}, {0, 1, 0}},            //
             Case{{0, 0.00001f, 0.0001f}, {0, 1, 0}, {0, 0, 1}}  // no direction: not turned at all
         }) {
        // The frame starts out turned, which shows that the result depends on the direction alone.
        // Even the direction that is too short gives the unturned axes and not the old ones.
        Frame frame({}, Turn({1, 2, 3}));
        frame.SetFacing(direction);
        EXPECT_THAT(frame.GetForward(), Near(forward));
        EXPECT_THAT(frame.GetUp(), Near(up));
        EXPECT_THAT(frame.GetRight(), Near(forward.Cross(up)));
    }
}

TEST(FrameTest, TellsHeadingAndPitch) {
    Frame frame;
    EXPECT_EQ(frame.GetHeading().GetDegrees(), 0);
    // Headings come back between 0 and 360, so 300 does not turn into -60.
    for (const float degrees : {45.0f, 90.0f, 180.0f, 300.0f}) {
        frame.SetHeading(Heading(degrees));
        EXPECT_NEAR(frame.GetHeading().GetDegrees(), degrees, 1e-3);
    }
    frame.SetFacing({0, 1, 1});
    EXPECT_NEAR(frame.GetPitch(), 45, 1e-3);
    frame.SetHeading(Heading(90));
    // A new heading keeps the height of the forward axis before it is shortened, not the pitch,
    // which drops here from 45 to about 35.3 degrees.
    EXPECT_NEAR(frame.GetForward().z, std::sqrt(1 / 3.0), 1e-4);  // (1, 0, sin 45) shortened to 1

    // Rounding may take an axis past length 1, where there is no angle.
    frame.SetAxes({0, -1, 0}, {0, 0, std::nextafter(1.0f, 2.0f)});
    EXPECT_EQ(frame.GetPitch(), 90);
}

TEST(FrameTest, ComparesWithinTheTolerance) {
    const auto apart = [](float a, float b) { return Frame({a, 0, 0}, {}).IsEqual(Frame({b, 0, 0}, {})); };
    EXPECT_TRUE(apart(5, 5.0001f));
    EXPECT_FALSE(apart(5, 5.0003f));
    // A difference of exactly the tolerance is already too much.
    EXPECT_FALSE(apart(Tolerance, 0));
    // The two distances from zero are about 1.39e-4 and 0.61e-4, so the sum in float would no
    // longer be below the tolerance, although the exact one is.
    EXPECT_TRUE(apart(0x1.236e2ep-13f, -0x1.fffffep-15f));  // their difference would be rounded up to the tolerance
    // NaN must not pass as equal, and as comparisons with it are false, the test has to ask for
    // "less than" and not rule out "greater".
    EXPECT_FALSE(apart(NaN, NaN));

    const Quaternion q = Turn({1, 0, 0});
    // Negating all four words gives the same rotation, but the words are compared, so the frames
    // count as different.
    EXPECT_FALSE(Frame({}, q).IsEqual(Frame({}, {-q.w, -q.x, -q.y, -q.z})));
}

TEST(QuaternionTest, ComesBackFromItsAxes) {
    // Every word in turn is the largest.
    for (const Vector& turn : {Vector{0, 0, 0},
                               {0.4f, 0.2f, -1},
                               {3.1f, 0, 0.2f},
                               {0.2f, -3.1f, 0},
                               {0, 0.1f, 3.1f},
                               {0, 0, 3.14159265f},
                               {3.14159265f, 0, 0}}) {
        const Quaternion q = Turn(turn);
        const Quaternion back = Quaternion::FromAxes(q.ToAxes());
        // The way back may give the negated quaternion, which is the same rotation, so the product
        // of the two may be 1 or -1. For turns by pi, w is 0 and cannot serve as the divisor.
        const float cosine = q.w * back.w + q.x * back.x + q.y * back.y + q.z * back.z;
        EXPECT_NEAR(std::fabs(cosine), 1, 1e-5) << testing::PrintToString(turn);
        EXPECT_TRUE(back.IsValid());
    }
}

TEST(QuaternionTest, BlendsByTheShorterWay) {
    const Quaternion from = Turn({0, 0, 0.2f}), to = Turn({0, 0, 1.4f});
    // Both ends are the same rotation. A quarter of the way from 0.2 to 1.4 is 0.5, and a
    // quaternion holds half the angle, hence 0.25. Without a change of sign, the second end would
    // go the long way round.
    for (const Quaternion& end : {to, Quaternion{-to.w, -to.x, -to.y, -to.z}}) {
        const Quaternion middle = Quaternion::Slerp(from, end, 0.25f);
        EXPECT_NEAR(middle.w, std::cos(0.25), 1e-5);
        EXPECT_NEAR(middle.z, std::sin(0.25), 1e-5);
    }
    // The angle between equal ends is 0, and dividing by its sine would give NaN.
    EXPECT_TRUE(Quaternion::Slerp(from, from, 0.5f).IsValid());
    // Near ones go another way, to the same place.
    for (float angle = 0; angle < 3; angle += 0.01f) {
        const Quaternion part = Quaternion::Slerp({}, Turn({0, 0, angle}), 0.3f);
        ASSERT_NEAR(std::atan2(part.z, part.w), angle * 0.15f, 1e-6) << angle;
        ASSERT_NEAR(part.LengthSquared(), 1, 1e-6) << angle;
    }
}

TEST(QuaternionTest, TurnsAboutAVector) {
    Quaternion q = Turn({0, 0, 1.5707964f});
    EXPECT_TRUE(q.RotateByVector({1.5707964f, 0, 0}));  // the new turn comes after the old one
    // The turn about z takes x to y, and the one about x then takes y to z. The other way round
    // the result would be (0, 1, 0).
    EXPECT_THAT(q.Rotate({1, 0, 0}), Near({0, 0, 1}));
    const Quaternion before = q;
    // A turn this small is not carried out: the answer is false and the quaternion keeps its exact
    // words.
    EXPECT_FALSE(q.RotateByVector({0.0001f, 0, 0}));
    EXPECT_EQ(q, before);
}

TEST(PackedGeometry, KeepsItsOrderAndRefusesWhatIsNoPlacement) {
    Frame frame({1, 2, 3}, {0, 1, 0, 0});
    float words[7];
    const std::span<uint8_t> bytes(reinterpret_cast<uint8_t*>(words), sizeof(words));
    PackCursor out = PackCursor::ToPack(bytes);
    EXPECT_TRUE(frame.Serialize(out));
    // The origin comes first, then w, x, y and z of the rotation.
    EXPECT_THAT(words, testing::ElementsAre(1, 2, 3, 0, 1, 0, 0));

    const auto read = [&](size_t size, auto value) {
        PackCursor in = PackCursor::ToUnPack(bytes.first(size));
        const bool complete = value.Serialize(in);
        return std::pair(complete, in.Position());
    };
    EXPECT_EQ(read(28, Frame()), std::pair(true, int64_t{28}));
    // With one byte missing the read fails and the cursor stays where it was.
    EXPECT_EQ(read(27, Frame()), std::pair(false, int64_t{0}));
    // Word 4 is x, the one word of the rotation that is not 0, so the squared length is 1.00019,
    // which passes; 1.00021 is too far from 1.
    words[4] = std::sqrt(1.00019f);
    EXPECT_TRUE(read(28, Frame()).first);
    words[4] = std::sqrt(1.00021f);
    EXPECT_FALSE(read(28, Frame()).first);
    // The rotation is made valid again so that the NaN in the origin is the one reason to refuse.
    words[4] = 1;
    words[0] = NaN;
    EXPECT_FALSE(read(28, Frame()).first);

    ScaledPlacement placement;
    placement.Init(frame);
    PackCursor size;
    placement.Serialize(size);
    // A frame takes 28 bytes and the three floats of the scale 12.
    EXPECT_EQ(size.Position(), 40);
    EXPECT_EQ(placement.scale, (Vector{1, 1, 1}));
}

TEST(VectorTest, PacksNormalsIntoAWord) {
    // Each part goes from -1..1 to 0..255, with x in bits 16 to 23, y in 8 to 15 and z in 0 to 7.
    // Zero gives 127.5, cut to 0x7F. Parts out of range are clamped, and NaN becomes 0.
    EXPECT_EQ((Vector{1, -1, 0}).ToPackedNormal(), 0x00FF007Fu);
    EXPECT_EQ((Vector{2, -7, NaN}).ToPackedNormal(), 0x00FF0000u);
    Vector normal;
    // The top byte does not belong to the normal and is returned separately. 0x7F comes back as
    // 127 / 127.5 - 1, a little below 0.
    EXPECT_EQ(normal.FromPackedNormal(0xABFF7F00), 0xAB);
    EXPECT_THAT(normal, Near({1, -0.0039216f, -1}, 1e-6f));
}

TEST(VectorTest, ComesFromAnglesAndKeepsZero) {
    EXPECT_THAT(VectorFromAngles(2, 90, 0), Near({2, 0, 0}));
    // The arguments are length, heading and pitch in degrees: 2 * cos 30 goes along y and 2 * sin
    // 30 up.
    EXPECT_THAT(VectorFromAngles(2, 0, 30), Near({0, std::sqrt(3.0f), 1}));
    // A zero vector has no direction and stays zero, where a division by its length would give
    // NaN.
    EXPECT_EQ(Vector().Normalized(), Vector::Zero);
    EXPECT_EQ((Vector{1, -2.5f, 0.0004f}).ToString(), "(1.000, -2.500, 0.000)");
}

TEST(GeometryNodes, AreReadOrSayWhatIsWrong) {
    const auto make = [](std::initializer_list<const char*> texts) {
        RefHandle<PFileNode> node = MakeRef<PFileNode>();
        // A node built by hand has no diagnostics until they are reset, and the tests read the
        // error count through them.
        node->ResetDiagnostics();
        for (const char* text : texts)
            node->AddStringChild(text);
        return node;
    };
    const auto errors = [](const RefHandle<PFileNode>& node) { return node->Diagnostics()->errors; };

    Vector v;
    EXPECT_TRUE(v.ReadFromNode(*make({"1", "2.5", "-3"})));
    EXPECT_EQ(v, (Vector{1, 2.5f, -3}));
    for (const auto& bad : {make({"1", "2"}), make({"1", "2", "north"})}) {
        EXPECT_FALSE(v.ReadFromNode(*bad));
        EXPECT_EQ(errors(bad), 1u);
    }
    const auto written = make({});
    // The refused write must leave no children behind, or index 1 below would not be the 2.5 of
    // the second write.
    EXPECT_FALSE((Vector{0, NaN, 0}).WriteToNode(*written));
    EXPECT_TRUE(v.WriteToNode(*written));
    EXPECT_EQ(written->GetChildString(1), "2.5");

    Quaternion q;
    EXPECT_TRUE(q.ReadFromNode(*make({"0", "0", "1", "0"})));
    EXPECT_EQ(q, (Quaternion{0, 0, 1, 0}));
    // The last one has a squared length of 2; it is refused with an error and not normalized.
    for (const auto& bad : {make({"1", "0", "0"}), make({"1", "0", "up", "0"}), make({"1", "1", "0", "0"})}) {
        EXPECT_FALSE(q.ReadFromNode(*bad));
        EXPECT_EQ(errors(bad), 1u);
    }
}

}  // namespace
