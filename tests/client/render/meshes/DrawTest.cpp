// A part of a thing as the picture shows it.

#include "client/render/frame/RenderFrame.h"
#include "client/render/meshes/PartArray.h"
#include "tests/client/render/geometry/Scene.h"

namespace {

class PartDrawTest : public SceneTest {};

// All levels have the same sphere, so the middle pixel tells them apart by material alone: white,
// blended to nothing, or none.
TEST_F(PartDrawTest, EachLevelHasItsOwnMaterials) {
    Create();
    {
        // The block ends the frame and the part before the fixture is torn down.
        RenderFrame frame;
        ASSERT_TRUE(frame.Init());
        PartArray part;
        EXPECT_TRUE(part.SelectLod(frame, {}, {})) << "there is nothing to draw";
        IndexBuffer indices;
        part.vertices = CreateVertexBuffer();
        FillSphere(*part.vertices, indices);
        part.data->levels = MakeRef<DegradeLevels>();
        part.data->levels->SetCount(3);
        part.materials->entries.resize(2);
        for (uint32_t i = 0; i < 3; i++) {
            DynamicBufferArray& level = part.data->levels->levels[i];
            ASSERT_TRUE(level.Resize(1) &&
                        level.entries[0].CreateIndexed(platform::Primitive::TriangleList, 3, 2, true));
            level.entries[0].indices->CopyFrom(indices);
            // The id of a batch is the index of its material. Level 2 gets the id 2, which lies
            // past the two entries.
            level.entries[0].id = i;
            if (i == 2) break;  // which has none
            const RefHandle<Material> material = MakeRef<Material>();
            material->layers.push_back(MakeScreenLayer({}, false));
            // The second one leaves the picture as it is.
            if (i == 1) material->layers[0].SetBlend(platform::BlendFactor::Zero, platform::BlendFactor::One);
            part.materials->entries[i].instance = MakeRef<MaterialInstance>();
            part.materials->entries[i].instance->SetMaterial(material);
        }
        // Draws one picture and tells whether its middle has any colour; the mask leaves out the
        // highest byte.
        const auto isSeen = [&](const Vector& at, float detail, bool isDrawn) {
            Matrix4 place;
            place.SetTranslationVector(at);
            frame.BeginFrame(RenderFrame::ClearAll);
            EXPECT_EQ(part.SelectLod(frame, place, {.detail = detail}), isDrawn) << detail;
            EXPECT_TRUE(frame.EndFrame());
            return (BackBuffer()[Height / 2 * Width + Width / 2] & 0xFFFFFF) != 0;
        };
        EXPECT_TRUE(isSeen({0, 5, 0}, 1, true));
        // Half the detail takes level 1. It counts as drawn, though its blending keeps the black
        // that was there.
        EXPECT_FALSE(isSeen({0, 5, 0}, 0.5f, true));
        EXPECT_FALSE(isSeen({0, 5, 0}, 0, false));
        // The answer of SelectLod is still true here, so it does not tell whether a thing is
        // within the picture.
        EXPECT_FALSE(isSeen({9, 5, 0}, 1, true)) << "it stands beside the picture";
    }
}

}  // namespace
