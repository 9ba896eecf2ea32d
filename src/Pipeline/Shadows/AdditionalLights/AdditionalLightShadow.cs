using System.Runtime.InteropServices;
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// The shadow map of all lights except the main light. Each spot light has one square tile, each point light has six, one for
/// each face of a cube. The values belong to the camera that is being rendered.
/// </summary>
public static partial class AdditionalLightShadow
{
    public const int k_ShadowmapBufferBits = 16;

    /// <summary>The maximum number of tiles. It must match the array size in content/shaders/include/Shadows.glsl.</summary>
    internal const int MaxSlices = 32;

    const int PointLightFaces = 6;

    /// <summary>The parameters of a light without shadows.</summary>
    static readonly Vector4 defaultShadowParams = new(0f, 0f, 0f, -1f);

    static readonly List<ShadowSlice> slices = [];

    // The shadow parameters for each light in the shader arrays: strength, soft (1) or hard (0), point (1) or spot (0), and the
    // first tile or -1.
    static readonly Vector4[] additionalLightIndexToShadowParams = new Vector4[DeviceUtils.GetForwardMaxLightCountSupported()];

    public static int renderTargetWidth { get; private set; } = 1;
    public static int renderTargetHeight { get; private set; } = 1;

    internal static ReadOnlySpan<ShadowSlice> Slices => CollectionsMarshal.AsSpan(slices);

    /// <summary>
    /// Returns the strength, softness, type and first tile of a light's shadow, by the index of the light in the shader arrays.
    /// Only valid if this frame has drawn the shadow map.
    /// </summary>
    internal static Vector4 GetShadowParams(int additionalIndex) =>
        additionalIndex >= 0 ? additionalLightIndexToShadowParams[additionalIndex] : defaultShadowParams;

    /// <summary>Assigns the tiles for a frame. Returns false if no light casts a shadow.</summary>
    public static bool Setup(NBRPRenderingData frame)
    {
        additionalLightIndexToShadowParams.AsSpan().Fill(defaultShadowParams);
        slices.Clear();
        if (!frame.shadowData.supportsAdditionalLightShadows)
            return false;
        frame.shadowData.lightSlots.Begin();
        CollectRequests(frame);
        RequestSlices(frame);
        int divisor = slices.Count > 0 ? AtlasLayout(frame.shadowData.additionalLightsShadowmapWidth) : 1;
        ReportLimits(frame, divisor);
        if (slices.Count == 0)
            return false;
        OptimizeRTSize();
        for (int i = 0; i < slices.Count; i++)
            SetUpSlice(frame, i);
        return true;
    }

    /// <summary>Returns whether a light can cast a shadow into this shadow map.</summary>
    public static bool IsValidShadowLight(LightData lights, int index) =>
        index != lights.mainLightIndex
        && lights.visibleLights[index] is { lightType: LightType.Spot or LightType.Point, light: { } light }
        && light.shadows != LightShadows.None
        && !Mathf.Approximately(light.shadowStrength, 0f);

    /// <summary>Calculates the view and the texture position of a tile.</summary>
    static void SetUpSlice(NBRPRenderingData frame, int index)
    {
        ref ShadowSlice slice = ref CollectionsMarshal.AsSpan(slices)[index];
        VisibleLight light = frame.lightData.visibleLights[slice.LightIndex];
        bool isPoint = light.lightType == LightType.Point;
        ShadowView view;
        if (isPoint)
        {
            float fovBias = NBRPShadowUtils.GetPointLightShadowFrustumFovBiasInDegrees(slice.Data.resolution, slice.IsSoft);
            frame.cullResult.ComputePointShadowMatrices(slice.LightIndex, (CubemapFace)slice.Face, fovBias, out view);
            view.view.SetRow(1, view.view.GetRow(1) * -1f);
        }
        else
            frame.cullResult.ComputeSpotShadowMatrices(slice.LightIndex, out view);
        slice.Data.viewMatrix = view.view;
        slice.Data.projectionMatrix = view.projection;
        slice.Data.splitData = view.split;
        slice.Data.shadowTransform = NBRPShadowUtils.GetShadowTransform(
            view.projection,
            NBRPRenderUtils.GetCameraRelativeView(view.view)
        );
        NBRPShadowUtils.ApplySliceTransform(ref slice.Data, renderTargetWidth, renderTargetHeight);
        if (slice.Face > 0)
            return;
        bool isSoft = slice.IsSoft && frame.shadowData.supportsSoftShadows;
        additionalLightIndexToShadowParams[frame.lightData.GetAdditionalIndex(slice.LightIndex)] = new(
            Mathf.Clamp01(light.light!.shadowStrength) * light.fadeWeight * slice.FadeWeight,
            isSoft ? 1f : 0f,
            isPoint ? 1f : 0f,
            index
        );
    }
}

/// <summary>A tile in the shadow map of the additional lights.</summary>
struct ShadowSlice
{
    /// <summary>The index of the light in the visible lights.</summary>
    public int LightIndex;

    /// <summary>The face of the cube around a point light. 0 for spot lights.</summary>
    public int Face;

    /// <summary>The requested side length of the tile in texels. <see cref="Data"/> contains the actual one.</summary>
    public int RequestedSize;
    public bool IsSoft;

    /// <summary>The strength of the shadow, from 0 to 1, while it fades in or out.</summary>
    public float FadeWeight;
    public ShadowSliceData Data;
}
