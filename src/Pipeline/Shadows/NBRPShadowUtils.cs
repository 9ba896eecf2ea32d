using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Provides methods that the shadow maps of all light types use.</summary>
public static partial class NBRPShadowUtils
{
    /// <summary>
    /// The bias factor for soft shadows. They sample more distant texels, whose depth differs more on slanted surfaces.
    /// </summary>
    const float SoftBiasFactor = 2.5f;

    /// <summary>
    /// The minimum bias in meters. At a distance of some kilometers from the origin, positions have no higher precision.
    /// </summary>
    const float MinBias = 0.003f;

    static readonly int shadowBias = Shader.PropertyToID("_ShadowBias");
    static readonly int lightDirection = Shader.PropertyToID("_LightDirection");
    static readonly int lightPosition = Shader.PropertyToID("_LightPosition");
    static readonly int shadowClip = Shader.PropertyToID("_ShadowClip");

    /// <summary>
    /// Returns the distances in meters by which shadow casters are moved towards the light (x) and along their normals (y) to
    /// avoid shadow acne. Both are negative or zero, so casters move away from the light and shrink.
    /// </summary>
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
        // The projection gives the width of the tile. For spot and point lights, this is the width at the end of their range.
        float texelSize = 2f / lightProjectionMatrix.m00 / shadowResolution;
        switch (shadowLight.lightType)
        {
            case LightType.Directional:
                break;
            case LightType.Spot or LightType.Point:
                texelSize *= 0.5f * shadowLight.range;
                break;
            default:
                Debug.LogWarning("Only point, spot and directional shadow casters are supported in this pipeline");
                return default;
        }
        Vector4 bias = shadowData.bias[shadowLightIndex];
        float normalBias = shadowLight.lightType == LightType.Point ? 0f : bias.y;
        bool isSoft = shadowData.supportsSoftShadows && shadowLight.light?.shadows == LightShadows.Soft;
        texelSize *= isSoft ? SoftBiasFactor : 1f;
        return new(-Math.Max(bias.x * texelSize, MinBias), -normalBias * texelSize, 0f, 0f);
    }

    public static void SetupShadowCasterConstantBuffer(CommandBuffer cmd, in VisibleLight shadowLight, Vector4 bias)
    {
        cmd.SetGlobalVector(shadowBias, bias);
        cmd.SetGlobalVector(lightDirection, new(-(Vector3)shadowLight.localToWorldMatrix.GetColumn(2), 0f));
        cmd.SetGlobalVector(lightPosition, new(shadowLight.localToWorldMatrix.GetColumn(3), 1f));
        // For a directional light, casters in front of the near plane still cast shadows. For other lights they do not, so that
        // the object that contains the light does not block it.
        cmd.SetGlobalFloat(shadowClip, shadowLight.lightType == LightType.Directional ? 0f : 1f);
    }

    /// <summary>Returns the matrix from world space to the tile's texture coordinates and depth, all from 0 to 1.</summary>
    public static Matrix4x4 GetShadowTransform(in Matrix4x4 proj, in Matrix4x4 view)
    {
        Vector3 half = Vector3.one * 0.5f;
        return Matrix4x4.Translate(half) * Matrix4x4.Scale(half) * proj * view;
    }

    /// <summary>Converts the tile's shadow matrix from tile coordinates to coordinates in the whole texture.</summary>
    public static void ApplySliceTransform(ref ShadowSliceData shadowSliceData, int atlasWidth, int atlasHeight)
    {
        float x = 1f / atlasWidth;
        float y = 1f / atlasHeight;
        Matrix4x4 toTile =
            Matrix4x4.Translate(new(shadowSliceData.offsetX * x, shadowSliceData.offsetY * y, 0f))
            * Matrix4x4.Scale(new(shadowSliceData.resolution * x, shadowSliceData.resolution * y, 1f));
        shadowSliceData.shadowTransform = toTile * shadowSliceData.shadowTransform;
    }

    /// <summary>
    /// Returns the maximum side length with which the given number of square tiles fits into a texture. It is halved from the
    /// texture's shorter side until the tiles fit.
    /// </summary>
    public static int GetMaxTileResolutionInAtlas(int atlasWidth, int atlasHeight, int tileCount)
    {
        int resolution = Math.Min(atlasWidth, atlasHeight);
        while (resolution > 1 && atlasWidth / resolution * atlasHeight / resolution < tileCount)
            resolution >>= 1;
        return resolution;
    }

    public static TextureDesc GetShadowMapDesc(int width, int height, int bits) =>
        new(width, height) { depthBufferBits = (DepthBits)bits, isShadowMap = true };

    /// <summary>
    /// Returns the scale and bias of a linear function of the squared distance from the camera, which is 0 where shadows start to
    /// fade and 1 where they end.
    /// </summary>
    /// <param name="fadeDistance">The squared shadow distance.</param>
    /// <param name="border">The fraction of the shadow distance over which shadows fade out. 0 causes a hard edge.</param>
    public static void GetScaleAndBiasForLinearDistanceFade(float fadeDistance, float border, out float scale, out float bias)
    {
        if (border < 0.0001f)
        {
            const float Sharpness = 1000f;
            scale = Sharpness;
            bias = -fadeDistance * Sharpness;
            return;
        }
        float fadeStart = (1f - border) * (1f - border) * fadeDistance;
        scale = 1f / (fadeDistance - fadeStart);
        bias = -fadeStart / (fadeDistance - fadeStart);
    }
}
