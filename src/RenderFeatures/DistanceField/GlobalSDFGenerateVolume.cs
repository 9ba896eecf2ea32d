using Engine;
using Engine.Rendering;

namespace NimbraRenderer.GlobalSDF;

/// <summary>How the distances are stored. The numbers are those of <see cref="GraphicsFormat"/>.</summary>
[ScriptApi]
public enum GlobalSDFColorFormat
{
    R8 = GraphicsFormat.R8_UNorm,
    RGBA8 = GraphicsFormat.R8G8B8A8_UNorm,
    R16 = GraphicsFormat.R16_SFloat,
    RGBA16 = GraphicsFormat.R16G16B16A16_SFloat,
    R32 = GraphicsFormat.R32_SFloat,
    RGBA32 = GraphicsFormat.R32G32B32A32_SFloat,
}

[ScriptApi]
public sealed class GlobalSDFColorFormatParametor(GlobalSDFColorFormat value, bool overrideState = false)
    : VolumeParameter<GlobalSDFColorFormat>(value, overrideState);

/// <summary>
/// The distances to the nearest surfaces around the main camera, in clip maps: cubes of voxels around it, each twice as wide as the one
/// before.
/// </summary>
[ScriptApi]
public sealed class GlobalSDFGenerateVolume : NBRPVolumeData
{
    /// <summary>The edge of a page, the piece that is worked out at once, in voxels.</summary>
    public const int GGlobalDistanceFieldPageResolution = 16;

    public BoolParameter Enable = new(false, true);
    public GlobalSDFColorFormatParametor ColorFormat = new(GlobalSDFColorFormat.R16);

    /// <summary>Voxels along each edge of a clip map.</summary>
    public ClampedIntParameter GlobalSDFResolution = new(256, 128, 512);

    /// <summary>How many voxels around an object are worked out.</summary>
    public ClampedIntParameter GGlobalDistanceFieldInfluenceRangeInVoxels = new(2, 1, 8);
    public ClampedIntParameter ClipMaps = new(4, 1, 4);

    /// <summary>How far the first clip map reaches from the camera.</summary>
    public ClampedFloatParameter ClipMap0AreaSize = new(25f, 8f, 128f);

    /// <summary>The field is brought up to date once in so many frames.</summary>
    public ClampedIntParameter UpdateFrequency = new(8, 1, 64);

    public override bool IsActive() => Enable.value;

    /// <summary>How far a clip map reaches from the camera, along each axis.</summary>
    internal float ReachOf(int clipMap) => ClipMap0AreaSize.value * (1 << clipMap);

    internal float VoxelSizeOf(int clipMap) => 2f * ReachOf(clipMap) / GlobalSDFResolution.value;

    /// <summary>Pages along each edge of a clip map, the last one cut off where they do not fit.</summary>
    internal int Pages => GlobalSDFUtils.DivideAndRoundUp(GlobalSDFResolution.value, GGlobalDistanceFieldPageResolution);
}
