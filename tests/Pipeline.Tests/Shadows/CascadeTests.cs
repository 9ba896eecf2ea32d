using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace PipelineTests.Shadows;

public class CascadeTests : PipelineTest
{
    readonly Light sun;

    public CascadeTests()
    {
        sun = AddSun(45f, 0f);
        AddBox(new(0f, 0f, 5f), Vector3.one, Color.white);
        AddCamera(default, Vector3.forward);
    }

    [Theory]
    [InlineData(1, 1024, 1024, 1024, 1024, "0,0")]
    [InlineData(2, 1024, 1024, 1024, 512, "0,0 512,0")]
    [InlineData(2, 2048, 1024, 2048, 1024, "0,0 1024,0")]
    [InlineData(4, 1024, 1024, 1024, 1024, "0,0 512,0 0,512 512,512")]
    [InlineData(9, 1024, 1024, 1024, 1024, "0,0 512,0 0,512 512,512")]
    // Tiles stay inside textures of any shape.
    [InlineData(2, 512, 4096, 512, 256, "0,0 256,0")]
    [InlineData(4, 4096, 1024, 4096, 1024, "0,0 1024,0 2048,0 3072,0")]
    public void CascadesShareATexture(int count, int width, int height, int textureWidth, int textureHeight, string places)
    {
        config.m_ShadowConfig.mainLightShadowCascadesCount = count;
        (config.m_ShadowConfig.mainLightShadowmapWidth, config.m_ShadowConfig.mainLightShadowmapHeight) = (width, height);
        RenderFrame();
        Assert.Equal((textureWidth, textureHeight), (MainLightCSM.renderTargetWidth, MainLightCSM.renderTargetHeight));
        var tiles = MainLightCSM.shadowSliceData.Where(slice => slice.resolution > 0);
        Assert.Equal(places, string.Join(" ", tiles.Select(slice => $"{slice.offsetX},{slice.offsetY}")));
    }

    [Fact]
    public void AVolumeReplacesTheSettings()
    {
        var volume = new SceneObject("Volume").AddComponent<Volume>();
        ShadowConfig settings = volume.profile.Add<ShadowConfig>();
        settings.mainLightShadowmapWidth.Override(256);
        settings.mainLightShadowmapHeight.Override(256);
        RenderFrame();
        Assert.Equal(2048, MainLightCSM.renderTargetWidth);
        settings.enable.value = true;
        RenderFrame();
        Assert.Equal(
            (256, 1),
            (MainLightCSM.renderTargetWidth, MainLightCSM.shadowSliceData.Count(slice => slice.resolution > 0))
        );
    }

    [Fact]
    public void OthersDrawTheirCastersIntoEveryTile()
    {
        int calls = 0;
        void Count(CommandBuffer cmd) => calls++;
        static void Fail(CommandBuffer cmd) => throw new InvalidOperationException("broken");

        NBRPShadowUtils.OnDrawShadow += Count;
        NBRPShadowUtils.OnDrawShadow += Fail;
        NBRPShadowUtils.OnDrawShadow += Count;
        RenderFrame();
        Assert.Equal(2 * 4, calls);
        Assert.Contains("broken", TakeProblem());

        NBRPShadowUtils.OnDrawShadow -= Count;
        NBRPShadowUtils.OnDrawShadow -= Fail;
        RenderFrame();
        Assert.Equal(3 * 4, calls);
        NBRPShadowUtils.OnDrawShadow -= Count;
    }

    [Fact]
    public void WithoutCastersThereIsNoMap()
    {
        RenderFrame();
        Assert.True(MainLightCSM.isCreate);
        sun.shadows = LightShadows.None;
        RenderFrame();
        Assert.False(MainLightCSM.isCreate);
    }
}
