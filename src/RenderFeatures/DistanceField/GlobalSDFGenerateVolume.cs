using Engine;
using Engine.Rendering;

namespace NimbraRenderer.GlobalSDF;

/// <summary>The storage format of the distances. The values equal those of <see cref="GraphicsFormat"/>.</summary>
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
/// Volume settings of the global distance field, which contains the distances to the nearest surfaces around the main camera. It
/// consists of clip maps: voxel cubes around the camera, each twice as wide as the previous one.
/// </summary>
[ScriptApi]
public sealed class GlobalSDFGenerateVolume : NBRPVolumeData
{
    /// <summary>The edge length in voxels of a page, the smallest unit that is updated.</summary>
    public const int GGlobalDistanceFieldPageResolution = 16;

    public BoolParameter Enable = new(false, true);
    public GlobalSDFColorFormatParametor ColorFormat = new(GlobalSDFColorFormat.R16);

    /// <summary>The number of voxels on each axis of a clip map.</summary>
    public ClampedIntParameter GlobalSDFResolution = new(256, 128, 512);

    /// <summary>The distance in voxels around an object within which the field is updated.</summary>
    public ClampedIntParameter GGlobalDistanceFieldInfluenceRangeInVoxels = new(2, 1, 8);
    public ClampedIntParameter ClipMaps = new(4, 1, 4);

    /// <summary>The distance from the camera to the sides of the first clip map.</summary>
    public ClampedFloatParameter ClipMap0AreaSize = new(25f, 8f, 128f);

    /// <summary>The number of frames from one update of the field to the next.</summary>
    public ClampedIntParameter UpdateFrequency = new(8, 1, 64);

    public override bool IsActive() => Enable.value;

    /// <summary>Returns the distance from the camera to the sides of a clip map.</summary>
    internal float GetClipMapExtent(int clipMap) => ClipMap0AreaSize.value * (1 << clipMap);

    internal float GetVoxelSize(int clipMap) => 2f * GetClipMapExtent(clipMap) / GlobalSDFResolution.value;

    /// <summary>Gets the number of pages on each axis of a clip map. The last page can be incomplete.</summary>
    internal int PagesPerAxis => GlobalSDFUtils.DivideAndRoundUp(GlobalSDFResolution.value, GGlobalDistanceFieldPageResolution);
}
