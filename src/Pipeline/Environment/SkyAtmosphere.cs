using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// The atmosphere of the planet, from which the sky is calculated. Heights and lengths are in kilometers; scattering and
/// absorption coefficients are per kilometer.
/// </summary>
[ScriptApi]
public sealed partial class SkyAtmosphere : NBRPVolumeData
{
    public BoolParameter Enable = new(false, true);

    /// <summary>Whether the sky provides ambient light and reflections for objects.</summary>
    public BoolParameter CaptureSkylight = new(true);

    /// <summary>Whether a sphere with a material is drawn instead of the calculated sky.</summary>
    public BoolParameter UseSkybox = new(false, true);
    public MaterialParameter SkyboxMaterial = new(null);

    /// <summary>The radius of the sky sphere in meters.</summary>
    public ClampedFloatParameter MeshScale = new(40f, 40f, 10000f);

    public ClampedFloatParameter BottomRadius = new(6360f, 1f, 7000f);
    public ClampedFloatParameter AtmosphereHeight = new(60f, 1f, 200f);
    public ColorParameter GroundAlbedo = new(new(0.401978f, 0.401978f, 0.401978f));

    /// <summary>The angular diameter of the sun or moon in degrees.</summary>
    public ClampedFloatParameter LightSourceAngle = new(0.5357f, 0f, 5f);
    public ColorParameter AtmosphereSunDiskColorScale = new(Color.white, hdr: true);
    public ClampedFloatParameter MultiScatteringFactor = new(1f, 0f, 1f);

    // Rayleigh scattering by air molecules, which makes the sky blue. At the height given by the exponential distribution, the
    // density has fallen to about one third.
    public ClampedFloatParameter RayleighExponentialDistribution = new(8f, 0.01f, 20f);
    public ColorParameter RayleighScattering = new(new(0.175287f, 0.409607f, 1f));
    public ClampedFloatParameter RayleighScatteringScale = new(0.0331f, 0f, 2f);

    // Mie scattering by dust and droplets, which causes the white glow around the sun.
    public ColorParameter MieScattering = new(Color.white);
    public ClampedFloatParameter MieScatteringScale = new(0.003996f, 0f, 5f);
    public ColorParameter MieAbsorption = new(Color.white);
    public ClampedFloatParameter MieAbsorptionScale = new(0.000444f, 0f, 5f);
    public ClampedFloatParameter MieAnisotropy = new(0.8f, 0f, 0.999f);
    public ClampedFloatParameter MieExponentialDistribution = new(1.2f, 0.01f, 10f);

    // The absorbing layer at high altitude (ozone), which keeps the evening sky blue. Its density is highest in the center.
    public ColorParameter OtherAbsorption = new(new(0.345561f, 1f, 0.045189f));
    public ClampedFloatParameter OtherAbsorptionScale = new(0.001881f, 0f, 0.2f);
    public ClampedFloatParameter TipAltitude = new(25f, 0f, 60f);
    public ClampedFloatParameter TipValue = new(1f, 0f, 1f);
    public ClampedFloatParameter Width = new(15f, 0.01f, 20f);

    public ColorParameter SkyLuminanceFactor = new(Color.white, hdr: true);

    /// <summary>A factor for the density of the <see cref="Haze"/>.</summary>
    public ClampedFloatParameter AerialPespectiveViewDistanceScale = new(1f, 0f, 3f);

    /// <summary>The distance from the camera in kilometers at which the haze starts.</summary>
    public ClampedFloatParameter AerialPerspectiveStartDepth = new(0.1f, 0.001f, 10f);

    /// <summary>The minimum elevation of the sun in degrees for calculating the light that reaches the ground.</summary>
    public ClampedFloatParameter TransmittanceMinLightElevationAngle = new(-90f, -90f, 90f);

    // The sizes of the lookup tables in pixels.
    [Stored(nameof(TransmittranceLutSize))]
    readonly VolumeParameter<Vector2Int> transmittance = new(new(256, 64));

    [Stored(nameof(MultiScatteredLuminanceLutSize))]
    readonly VolumeParameter<Vector2Int> multiScattered = new(new(32, 32));

    [Stored(nameof(SkyViewLutSize))]
    readonly VolumeParameter<Vector2Int> skyView = new(new(192, 104));

    [Stored(nameof(SkylightCubemapSize))]
    readonly VolumeParameter<Vector2Int> skylight = new(new(128, 128));

    public Vector2Int TransmittranceLutSize
    {
        get => transmittance.value;
        set => SetTableSize(transmittance, value);
    }
    public Vector2Int MultiScatteredLuminanceLutSize
    {
        get => multiScattered.value;
        set => SetTableSize(multiScattered, value);
    }
    public Vector2Int SkyViewLutSize
    {
        get => skyView.value;
        set => SetTableSize(skyView, value);
    }
    public Vector2Int SkylightCubemapSize
    {
        get => skylight.value;
        set => SetTableSize(skylight, value);
    }

    public override bool IsActive() => Enable.value;

    public override bool IsTileCompatible() => false;

    static void SetTableSize(VolumeParameter<Vector2Int> table, Vector2Int size)
    {
        const int MinSize = 8;
        Limits.SkyTableSize.Check(size.x);
        Limits.SkyTableSize.Check(size.y);
        table.Override(new(Math.Max(size.x, MinSize), Math.Max(size.y, MinSize)));
    }
}
