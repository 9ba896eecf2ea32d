/*
 * Checks the copied depth and color by sampling them in the shader of a transparent square and
 * reading the result back. The constructor places a red square 10 units from the camera, and each
 * test adds one configured copy feature. EvaluateAtCenter then puts the sampling square in front,
 * at 5 units, and renders a frame. It must be called after the feature is added, because it
 * renders immediately.
 */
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
        AddSquare(10f, TestShaders.WithDirectives("@tag LightMode SRPDefaultUnlit")).color = new(1f, 0f, 0f);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void TransparentObjectsCanSampleDepth(bool usesMaterial)
    {
        config.m_RendererFeatures.Add(
            new RenderFeatureCopyDepth
            {
                m_CopyDepthMaterial = usesMaterial ? new(Shader.Find("Pipeline/CopyDepth")!) : null,
                m_UseDepthLayers = LayerMask.All,
            }
        );
        // The expression converts the stored depth to a distance from the camera. The result must
        // be 10, the distance of the red square, and not 5, that of the sampling square.
        Assert.Equal(
            10f,
            EvaluateAtCenter("1.0 / (_ZBufferParams.z * texture(_CameraDepthTexture, place).r + _ZBufferParams.w)").r,
            0.05f
        );
    }

    /// <summary>
    /// Level 20 lies beyond the mip chain of a 64 x 64 image, which ends at level 6, so sampling
    /// clamps to the last level. An average of 0.064 corresponds to about 262 of 4096 pixels, a red
    /// square roughly 16 pixels wide.
    /// </summary>
    [Theory]
    [InlineData(false, 0f, 1f)]
    [InlineData(true, 0f, 1f)]
    // The smallest mip level averages the complete image, most of which the square does not cover.
    [InlineData(true, 20f, 0.064f)]
    public void TransparentObjectsCanSampleColor(bool hasMipmaps, float mipLevel, float red)
    {
        config.m_RendererFeatures.Add(
            new RenderFeatureCopyColor
            {
                m_BlitMaterial = new(Shader.Find("Pipeline/Blit")!),
                m_UseColorLayers = LayerMask.All,
                m_EnableMipmaps = hasMipmaps,
            }
        );
        // Invariant formatting keeps the decimal point in the shader code under cultures that
        // write a comma.
        Color pixel = EvaluateAtCenter(FormattableString.Invariant($"textureLod(_CameraOpaqueTexture, place, {mipLevel:0.0}).r"));
        Assert.Equal(red, pixel.r, 0.01f);
    }

    [Fact]
    public void ColorCopyWithoutMaterialHasNoMipmaps()
    {
        config.m_RendererFeatures.Add(new RenderFeatureCopyColor { m_UseColorLayers = LayerMask.All, m_EnableMipmaps = true });
        Assert.Equal(0f, EvaluateAtCenter("textureLod(_CameraOpaqueTexture, place, 0.0).b").r);
    }

    /// <summary>
    /// Returns the value of a shader expression, evaluated at the center of a transparent square, as a linear color.
    /// </summary>
    static Color EvaluateAtCenter(string expression)
    {
        // The replacement depends on the exact text of the test shader; if that line changes,
        // Replace finds nothing and the expression is never evaluated. It also declares "place",
        // the screen position that the callers' expressions use.
        AddSquare(
            5f,
            TestShaders
                .WithDirectives(
                    "@queue Transparent\n@tag LightMode SRPDefaultUnlit\nuniform sampler2D _CameraDepthTexture, _CameraOpaqueTexture;"
                )
                .Replace(
                    "color = texture(_BaseMap, uv) * _BaseColor",
                    $"vec2 place = gl_FragCoord.xy / _ScreenParams.xy; color = vec4({expression})"
                )
        );
        // A float target holds values above 1, such as the distance 10, which an 8-bit format
        // would clamp.
        RenderTexture texture = new(64, 64, 0, GraphicsFormat.R16G16B16A16_SFloat);
        Camera.allCameras[0].targetTexture = texture;
        RenderFrame();
        return PixelOf(texture, 32, 32);
    }

    static Material AddSquare(float distance, string shader)
    {
        var square = new SceneObject("Square");
        square.transform.position = new(0f, 0f, distance);
        square.AddComponent<MeshFilter>().sharedMesh = Shapes.Quad;
        return square.AddComponent<MeshRenderer>().sharedMaterial = CreateMaterial(shader);
    }
}
