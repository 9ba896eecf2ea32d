using System.Runtime.InteropServices;
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// The shadows of all lights but the main one: each spot has a square tile of one texture, each point light six, one for every side of
/// a cube. Its values are those of the camera whose frame is being made.
/// </summary>
public static partial class AdditionalLightShadow
{
    public const int k_ShadowmapBufferBits = 16;

    /// <summary>As many tiles as content/shaders/include/Shadows.glsl has room for.</summary>
    internal const int MaxSlices = 32;

    const int FacesOfPoint = 6;

    /// <summary>The parameters of a light without a shadow.</summary>
    static readonly Vector4 c_DefaultShadowParams = new(0f, 0f, 0f, -1f);

    static readonly List<ShadowSlice> slices = [];

    // For each light in the lists of the shaders: strength, soft, 0 spot or 1 point, first tile or -1.
    static readonly Vector4[] m_AdditionalLightIndexToShadowParams = new Vector4[DeviceUtils.GetForwardMaxLightCountSupported()];

    public static int renderTargetWidth { get; private set; } = 1;
    public static int renderTargetHeight { get; private set; } = 1;

    internal static ReadOnlySpan<ShadowSlice> Slices => CollectionsMarshal.AsSpan(slices);

    /// <summary>
    /// Strength, softness, kind and first tile of a light's shadow, by the light's number in the shaders' lists. They hold in frames that
    /// have drawn the map.
    /// </summary>
    internal static Vector4 ParamsOf(int number) =>
        number >= 0 ? m_AdditionalLightIndexToShadowParams[number] : c_DefaultShadowParams;

    /// <summary>Gives out the tiles for a frame; false when no lamp casts a shadow.</summary>
    public static bool Setup(NBRPRenderingData frame)
    {
        m_AdditionalLightIndexToShadowParams.AsSpan().Fill(c_DefaultShadowParams);
        slices.Clear();
        if (!frame.shadowData.supportsAdditionalLightShadows)
            return false;
        frame.shadowData.lampPlaces.Begin();
        CollectRequests(frame);
        RequestSlices(frame);
        int scale = slices.Count > 0 ? AtlasLayout(frame.shadowData.additionalLightsShadowmapWidth) : 1;
        Report(frame, scale);
        if (slices.Count == 0)
            return false;
        OptimizeRTSize();
        for (int i = 0; i < slices.Count; i++)
            SetUpSlice(frame, i);
        return true;
    }

    /// <summary>The light can cast a shadow into a tile.</summary>
    public static bool IsValidShadowLight(LightData lights, int index) =>
        index != lights.mainLightIndex
        && lights.visibleLights[index] is { lightType: LightType.Spot or LightType.Point, light: { } light }
        && light.shadows != LightShadows.None
        && !Mathf.Approximately(light.shadowStrength, 0f);

    /// <summary>Finds the view of a tile and its place in the texture.</summary>
    static void SetUpSlice(NBRPRenderingData frame, int index)
    {
        ref ShadowSlice slice = ref CollectionsMarshal.AsSpan(slices)[index];
        VisibleLight light = frame.lightData.visibleLights[slice.Light];
        bool isPoint = light.lightType == LightType.Point;
        ShadowView view;
        if (isPoint)
        {
            float widened = NBRPShadowUtils.GetPointLightShadowFrustumFovBiasInDegrees(slice.Data.resolution, slice.IsSoft);
            frame.cullResult.ComputePointShadowMatrices(slice.Light, (CubemapFace)slice.Face, widened, out view);
            view.view.SetRow(1, view.view.GetRow(1) * -1f);
        }
        else
            frame.cullResult.ComputeSpotShadowMatrices(slice.Light, out view);
        slice.Data.viewMatrix = view.view;
        slice.Data.projectionMatrix = view.projection;
        slice.Data.splitData = view.split;
        slice.Data.shadowTransform = NBRPShadowUtils.GetShadowTransform(view.projection, NBRPRenderUtils.FromEye(view.view));
        NBRPShadowUtils.ApplySliceTransform(ref slice.Data, renderTargetWidth, renderTargetHeight);
        if (slice.Face > 0)
            return;
        bool isSoft = slice.IsSoft && frame.shadowData.supportsSoftShadows;
        m_AdditionalLightIndexToShadowParams[frame.lightData.AdditionalNumberOf(slice.Light)] = new(
            Mathf.Clamp01(light.light!.shadowStrength) * light.share * slice.Share,
            isSoft ? 1f : 0f,
            isPoint ? 1f : 0f,
            index
        );
    }
}

/// <summary>A tile that a lamp's shadow is drawn into.</summary>
struct ShadowSlice
{
    /// <summary>The place of the lamp among the visible lights.</summary>
    public int Light;

    /// <summary>The side of the cube around a point light.</summary>
    public int Face;

    /// <summary>The side of the tile that the lamp asks for; the data has the one it gets.</summary>
    public int Wanted;
    public bool IsSoft;

    /// <summary>Less than 1 while the shadow fades.</summary>
    public float Share;
    public ShadowSliceData Data;
}
