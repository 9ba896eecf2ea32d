using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>What the shadow maps of all kinds of light have in common.</summary>
public static partial class NBRPShadowUtils
{
    /// <summary>Soft shadows look at texels farther away, which lie deeper on a slanted surface.</summary>
    const float SoftBias = 2.5f;

    /// <summary>Some kilometres from the middle of the world places are no more exact than this.</summary>
    const float LeastBias = 0.003f;

    static readonly int shadowBias = Shader.PropertyToID("_ShadowBias");
    static readonly int lightDirection = Shader.PropertyToID("_LightDirection");
    static readonly int lightPosition = Shader.PropertyToID("_LightPosition");
    static readonly int shadowClip = Shader.PropertyToID("_ShadowClip");

    /// <summary>How far casters are moved against acne: along the light, and along their normals.</summary>
    public static Vector4 GetShadowBias(
        in VisibleLight shadowLight,
        int shadowLightIndex,
        ShadowData shadowData,
        in Matrix4x4 lightProjectionMatrix,
        float shadowResolution
    )
    {
        if ((uint)shadowLightIndex >= (uint)shadowData.bias.Count)
        {
            Debug.LogWarning($"{shadowLightIndex} is not a valid light index.");
            return default;
        }
        // A tile is as wide as its projection says; for lamps that is at the end of their range.
        float texel = 2f / lightProjectionMatrix.m00 / shadowResolution;
        switch (shadowLight.lightType)
        {
            case LightType.Directional:
                break;
            case LightType.Spot or LightType.Point:
                texel *= 0.5f * shadowLight.range;
                break;
            default:
                Debug.LogWarning("Only point, spot and directional shadow casters are supported in this pipeline");
                return default;
        }
        Vector4 bias = shadowData.bias[shadowLightIndex];
        float normalBias = shadowLight.lightType == LightType.Point ? 0f : bias.y;
        bool isSoft = shadowData.supportsSoftShadows && shadowLight.light?.shadows == LightShadows.Soft;
        texel *= isSoft ? SoftBias : 1f;
        return new(-Math.Max(bias.x * texel, LeastBias), -normalBias * texel, 0f, 0f);
    }

    public static void SetupShadowCasterConstantBuffer(CommandBuffer cmd, in VisibleLight shadowLight, Vector4 bias)
    {
        cmd.SetGlobalVector(shadowBias, bias);
        cmd.SetGlobalVector(lightDirection, new(-(Vector3)shadowLight.localToWorldMatrix.GetColumn(2), 0f));
        cmd.SetGlobalVector(lightPosition, new(shadowLight.localToWorldMatrix.GetColumn(3), 1f));
        // What stands between the sun and the tile's near plane still casts its shadow; what holds a lamp does not.
        cmd.SetGlobalFloat(shadowClip, shadowLight.lightType == LightType.Directional ? 0f : 1f);
    }

    /// <summary>From the world to the tile's square and its depth, all 0 to 1.</summary>
    public static Matrix4x4 GetShadowTransform(in Matrix4x4 proj, in Matrix4x4 view)
    {
        Vector3 half = Vector3.one * 0.5f;
        return Matrix4x4.Translate(half) * Matrix4x4.Scale(half) * proj * view;
    }

    /// <summary>Leads to the tile's place in its texture.</summary>
    public static void ApplySliceTransform(ref ShadowSliceData shadowSliceData, int atlasWidth, int atlasHeight)
    {
        float x = 1f / atlasWidth;
        float y = 1f / atlasHeight;
        Matrix4x4 toTile =
            Matrix4x4.Translate(new(shadowSliceData.offsetX * x, shadowSliceData.offsetY * y, 0f))
            * Matrix4x4.Scale(new(shadowSliceData.resolution * x, shadowSliceData.resolution * y, 1f));
        shadowSliceData.shadowTransform = toTile * shadowSliceData.shadowTransform;
    }

    /// <summary>The side of the largest squares of which so many fit into a texture, halving from its shorter side.</summary>
    public static int GetMaxTileResolutionInAtlas(int atlasWidth, int atlasHeight, int tileCount)
    {
        int resolution = Math.Min(atlasWidth, atlasHeight);
        while (resolution > 1 && atlasWidth / resolution * atlasHeight / resolution < tileCount)
            resolution >>= 1;
        return resolution;
    }

    public static TextureDesc GetShadowMapDesc(int width, int height, int bits) =>
        new(width, height) { depthBufferBits = (DepthBits)bits, isShadowMap = true };

    /// <summary>A ramp over the squared distance from the camera: 0 where shadows begin to fade, 1 where they have gone.</summary>
    /// <param name="fadeDistance">The shadow distance, squared.</param>
    /// <param name="border">The last share of the distance, over which shadows fade; none cuts them off.</param>
    public static void GetScaleAndBiasForLinearDistanceFade(float fadeDistance, float border, out float scale, out float bias)
    {
        if (border < 0.0001f)
        {
            const float Sharpness = 1000f;
            scale = Sharpness;
            bias = -fadeDistance * Sharpness;
            return;
        }
        float near = (1f - border) * (1f - border) * fadeDistance;
        scale = 1f / (fadeDistance - near);
        bias = -near / (fadeDistance - near);
    }
}
