using Engine;
using EngineTests.Rendering;
using NimbraRenderer;

namespace PipelineTests.Frame;

/// <summary>Tests the copies of depth and color that transparent objects can sample.</summary>
public class CopyTests : PipelineTest
{
    public CopyTests()
    {
        // The stored features do not copy for any layer.
        config.m_RendererFeatures.RemoveAll(static feature => feature is RenderFeatureCopyDepth or RenderFeatureCopyColor);
        AddCamera(default, Vector3.forward).clearFlags = CameraClearFlags.SolidColor;
        AddSquare(10f, TestShaders.With("@tag LightMode SRPDefaultUnlit")).color = new(1f, 0f, 0f);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void TheirDepth(bool isDrawn)
    {
        config.m_RendererFeatures.Add(
            new RenderFeatureCopyDepth
            {
                m_CopyDepthMaterial = isDrawn ? new(Shader.Find("Pipeline/CopyDepth")!) : null,
                m_UseDepthLayers = LayerMask.All,
            }
        );
        Assert.Equal(10f, Seen("1.0 / (_ZBufferParams.z * texture(_CameraDepthTexture, place).r + _ZBufferParams.w)").r, 0.05f);
    }

    [Theory]
    [InlineData(false, 0f, 1f)]
    [InlineData(true, 0f, 1f)]
    // The smallest mip level averages the complete image, most of which the square does not cover.
    [InlineData(true, 20f, 0.064f)]
    public void TheirColour(bool withLevels, float level, float red)
    {
        config.m_RendererFeatures.Add(
            new RenderFeatureCopyColor
            {
                m_BlitMaterial = new(Shader.Find("Pipeline/Blit")!),
                m_UseColorLayers = LayerMask.All,
                m_EnableMipmaps = withLevels,
            }
        );
        Color seen = Seen(FormattableString.Invariant($"textureLod(_CameraOpaqueTexture, place, {level:0.0}).r"));
        Assert.Equal(red, seen.r, 0.01f);
    }

    [Fact]
    public void NoLevelsOfTheirColourWithoutAMaterial()
    {
        config.m_RendererFeatures.Add(new RenderFeatureCopyColor { m_UseColorLayers = LayerMask.All, m_EnableMipmaps = true });
        Assert.Equal(0f, Seen("textureLod(_CameraOpaqueTexture, place, 0.0).b").r);
    }

    /// <summary>
    /// Returns the value of a shader expression, evaluated at the center of a transparent square, as a linear color.
    /// </summary>
    static Color Seen(string value)
    {
        AddSquare(
            5f,
            TestShaders
                .With(
                    "@queue Transparent\n@tag LightMode SRPDefaultUnlit\nuniform sampler2D _CameraDepthTexture, _CameraOpaqueTexture;"
                )
                .Replace(
                    "color = texture(_BaseMap, uv) * _BaseColor",
                    $"vec2 place = gl_FragCoord.xy / _ScreenParams.xy; color = vec4({value})"
                )
        );
        RenderTexture picture = new(64, 64, 0, GraphicsFormat.R16G16B16A16_SFloat);
        Camera.allCameras[0].targetTexture = picture;
        RenderFrame();
        return PixelOf(picture, 32, 32);
    }

    static Material AddSquare(float distance, string shader)
    {
        var square = new SceneObject("Square");
        square.transform.position = new(0f, 0f, distance);
        square.AddComponent<MeshFilter>().sharedMesh = Shapes.Quad;
        return square.AddComponent<MeshRenderer>().sharedMaterial = MaterialOf(shader);
    }
}
