/*
 * Checks which level of a texture is shown under each detail setting, and how textures recover
 * with the device, take copies and report what they depend on. The fixture writes a texture and
 * its level surfaces to a MemoryDatabase, and two tests fetch it by id after choosing a detail, so
 * the option has to be set first. The colour of the first pixel then tells which stored level
 * became level 0. Tests that need the device call Create themselves; the one about dependencies
 * works without it.
 */
#include "client/render/Texture.h"
#include "core/config/ChoiceOption.h"
#include "core/config/OptionTable.h"
#include "core/config/Preferences.h"
#include "tests/client/render/Device.h"
#include "tests/support/MemoryDatabase.h"

namespace {

class TextureTest : public DeviceTest {
protected:
    static constexpr DataID Id = 0x40000001, FirstLevel = 0x41000001;

    void SetUp() override {
        DeviceTest::SetUp();
        Preferences::Create();
    }
    void TearDown() override {
        database.FlushCaches();
        Preferences::Destroy();
        DeviceTest::TearDown();
    }
    // Four levels from 8 x 8 down, each in a colour of its own.
    void PutTexture() {
        std::vector<DataID> ids;
        // Each byte of level i is 50 * i + 50, so the sides 8, 4, 2 and 1 read back as 0x32, 0x64,
        // 0x96 and 0xC8 in every channel.
        for (uint32_t i = 0; i < 4; i++) {
            const uint32_t side = 8 >> i;
            Surface level;
            level.SetStored(side, side, 21,
                            std::vector<uint8_t>(size_t{side} * side * 4, static_cast<uint8_t>(50 * i + 50)));
            database.Put(FirstLevel + i, level);
            ids.push_back(FirstLevel + i);
        }
        Texture texture;
        texture.SetLevels(ids);
        database.Put(Id, texture);
    }
    static void Choose(uint32_t detail) {
        ChoiceOption option(OptionNamed("TextureDetail"));
        option.Select(detail);
    }
    static uint32_t ShownColor(Texture& texture) {
        const RefHandle<Surface> surface = texture.GetLevelSurface(0);
        // No expected colour is 0, so a missing surface fails the comparison.
        return surface ? Pixels(*surface)[0] : 0;
    }

    MemoryDatabase database;
};

TEST_F(TextureTest, KeepsTheDetailThatTheUserWants) {
    Create();
    // Details 0 and 1 both end at the 1-wide level, 3 and 4 both at the 4-wide one; the 8-wide
    // level is not expected even at the highest detail here.
    const struct {
        uint32_t detail, width, color;
    } cases[] = {{0, 1, 0xC8C8C8C8}, {1, 1, 0xC8C8C8C8}, {2, 2, 0x96969696}, {3, 4, 0x64646464}, {4, 4, 0x64646464}};
    for (const auto& each : cases) {
        Choose(each.detail);
        PutTexture();
        const RefHandle<Texture> texture = GetTextureObject(Id);
        ASSERT_TRUE(texture && texture->IsReady()) << each.detail;
        EXPECT_EQ(texture->Width(), each.width);
        EXPECT_EQ(ShownColor(*texture), each.color) << each.detail;
    }
    // This id holds a Surface, and asking for it as a texture must give nothing.
    EXPECT_FALSE(GetTextureObject(FirstLevel));
}

TEST_F(TextureTest, ComesBackAfterTheDeviceWasLost) {
    Create();
    Choose(4);
    PutTexture();
    const RefHandle<Texture> stored = GetTextureObject(Id);
    Texture drawn, twin;
    ASSERT_TRUE(drawn.Create2D(16, 16, 1, 21, Texture::RenderTarget));
    ASSERT_TRUE(twin.Create2D(16, 16, 1, 21, Texture::InMemory));
    ASSERT_TRUE(RenderDevice::RecoverLostDevice());
    EXPECT_EQ(ShownColor(*stored), 0x64646464u);
    EXPECT_TRUE(drawn.GetImage());
    EXPECT_TRUE(twin.GetImage());
    EXPECT_TRUE(RenderDevice::Get()->SetRenderTexture(&drawn, RenderDevice::Get()->CreateDepthSurface(16, 16).Get()));
    EXPECT_TRUE(RenderDevice::Get()->SetRenderTexture(nullptr, nullptr));
}

TEST_F(TextureTest, CopiesFromMemoryAlone) {
    Create();
    const uint64_t before = Texture::TotalBytes();
    Texture texture, other, source;
    EXPECT_FALSE(texture.Create2D(256, 256, 3, 21, Texture::RenderTarget | Texture::InMemory));
    ASSERT_TRUE(texture.Create2D(256, 256, 3, 21, 0));
    // Three levels at four bytes a pixel: (65536 + 16384 + 4096) * 4 = 344064.
    EXPECT_EQ(Texture::TotalBytes() - before, 344064u);
    ASSERT_TRUE(other.Create2D(256, 256, 3, 21, 0));
    ASSERT_TRUE(source.Create2D(256, 256, 3, 21, Texture::InMemory));
    // Both textures match in size, levels and format, so the refusal can only come from the source
    // lacking InMemory.
    EXPECT_FALSE(texture.UpdateFrom(other));
    EXPECT_TRUE(texture.UpdateFrom(source));
    Texture cube, cubeSource;
    ASSERT_TRUE(cube.CreateCube(64, 1, 23, 0) && cubeSource.CreateCube(64, 1, 23, Texture::InMemory));
    EXPECT_TRUE(cube.UpdateFrom(cubeSource));
    EXPECT_FALSE(cube.UpdateFrom(source));
    EXPECT_FALSE(cube.GetLevelSurface(0));
}

TEST_F(TextureTest, TellsWhatItIsMadeOf) {
    Texture texture;
    texture.SetLevels({FirstLevel, FirstLevel + 1, FirstLevel + 2});
    QualifiedDataIDSet all, later;
    texture.CollectDependencies(request_kind::Ordinary, all);
    // This request kind must leave out one of the three levels; the test counts them but does not
    // check which one is missing.
    texture.CollectDependencies(0x4000000C, later);
    EXPECT_EQ(all.Count(), 3u);
    EXPECT_EQ(later.Count(), 2u);
}

}  // namespace
