/*
 * Renders frames and then reads back the global shader values and keywords that the pipeline has
 * left behind. The constructor adds one camera; a test changes that camera or the configuration,
 * calls RenderFrame and compares. Because the values are global, they show the state after the
 * last camera of the latest frame, so they must be read before the next RenderFrame.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace PipelineTests.Frame;

/// <summary>Tests the global shader values of a frame.</summary>
public class ShaderStateTests : PipelineTest
{
    readonly Camera camera;

    public ShaderStateTests() => camera = AddCamera(new(1f, 2f, 3f), new(1f, 2f, 4f));

    static Matrix4x4 GetMatrix(int id) => Globals.Values.Get(id, Matrix4x4.zero);

    static Vector4 GetVector(int id) => Globals.Values.Get(id, default(Vector4));

    [Fact]
    public void PreviousViewProjectionIsKept()
    {
        RenderFrame();
        Matrix4x4 firstMatrix = camera.projectionMatrix * camera.worldToCameraMatrix;
        Assert.Equal((firstMatrix, firstMatrix), (GetMatrix(ShaderPropertyID.nbrpVP), GetMatrix(ShaderPropertyID.nbrpPreVP)));
        // Position and field of view both change, so the view and the projection part of the
        // product both differ from firstMatrix, which had to be computed before this step.
        camera.transform.position = default;
        camera.fieldOfView = 30f;
        RenderFrame();
        Assert.Equal(firstMatrix, GetMatrix(ShaderPropertyID.nbrpPreVP));
        Assert.Equal(camera.projectionMatrix * camera.worldToCameraMatrix, GetMatrix(ShaderPropertyID.nbrpVP));
    }

    [Fact]
    public void DepthParametersReconstructDistance()
    {
        RenderFrame();
        Vector4 z = GetVector(ShaderPropertyID.zBufferParams);
        // With distance = 1 / (z.z * depth + z.w), depth 0 must give the near plane and depth 1
        // the far plane.
        Assert.Equal(camera.nearClipPlane, 1f / z.w, 4);
        Assert.Equal(camera.farClipPlane, 1f / (z.z + z.w), 1f);
        Assert.Equal(new(Width, Height, 1f / Width, 1f / Height), GetVector(ShaderPropertyID.screenSize));
    }

    [Fact]
    public void DeltaTimeIsZeroWhileTimeIsStopped()
    {
        RenderFrame();
        Vector4 time = GetVector(ShaderPropertyID.deltaTime);
        Assert.Equal((0f, 0f), (time.x, time.y));
    }

    [Theory]
    [InlineData(0.05f, 1f, 0.1f)]
    [InlineData(1f, 20f, 0.1f)]
    [InlineData(0.5f, 1f, 0.5f)]
    [InlineData(100f, 1f, 2f)]
    [InlineData(1f, 0f, 2f)]
    [InlineData(float.NaN, 1f, 1f)]
    public void RenderScaleAppliesToGameCameras(float scale, float uiScale, float expected)
    {
        (config.m_RenderScale, config.m_RenderUIScale) = (scale, uiScale);
        // The expected factor is scale / uiScale limited to 0.1 to 2: 1 / 20 = 0.05 becomes 0.1, 1
        // / 0 is infinite and becomes 2, and NaN gives 1.
        RenderFrame();
        // The size is rounded down to whole pixels. Otherwise, positions that are reconstructed from pixel coordinates would lie
        // next to the surfaces.
        Assert.Equal(MathF.Truncate(Width * expected), GetVector(ShaderPropertyID.screenSize).x);
        camera.cameraType = CameraType.Preview;
        RenderFrame();
        Assert.Equal(Width, GetVector(ShaderPropertyID.screenSize).x);
    }

    [Fact]
    public void QualityKeywordsFollowConfiguration()
    {
        AssertKeywords("NBRP_SHADER_QUALITY_HIGH");
        config.m_RenderPathQualtiy = RenderPathQuality.Low;
        // The new quality has no effect until m_IsDity is set.
        AssertKeywords("NBRP_SHADER_QUALITY_HIGH");
        config.m_IsDity = true;
        AssertKeywords("NBRP_SHADER_QUALITY_LOW");
        config.m_RenderPathQualtiy = RenderPathQuality.Ultra;
        AssertKeywords("NBRP_SHADER_QUALITY_ULTRA", "NBRP_SHADER_QUALITY_HIGH");

        static void AssertKeywords(params string[] keywords)
        {
            RenderFrame();
            // The whole list is compared in the order of QUALITY, so a keyword left over from the
            // previous quality fails too.
            Assert.Equal(keywords, NBRPShaderKeywords.QUALITY.Where(IsKeywordEnabled));
        }
    }

    [Fact]
    public void ShadowKeywordsAreResetForNextCamera()
    {
        AddSun(45f, 0f);
        AddBox(new(1f, 2f, 6f), Vector3.one, Color.white);
        RenderFrame();
        Assert.True(IsKeywordEnabled(NBRPShaderKeywords.MainLightShadowCascades));
        // This camera looks up from far above the box and renders after the first, so an enabled
        // cascade keyword would be a leftover.
        Camera secondCamera = AddCamera(new(0f, 500f, 0f), new(0f, 600f, 0f));
        secondCamera.depth = 1f;
        RenderFrame();
        Assert.False(IsKeywordEnabled(NBRPShaderKeywords.MainLightShadowCascades));
    }

    static bool IsKeywordEnabled(string keyword) => Globals.Keywords[KeywordSet.GetId(keyword)];
}
