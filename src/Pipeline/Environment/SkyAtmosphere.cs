using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// The air of the whole planet: the sky is what it makes of the main light. Heights and lengths are in kilometres, the shares of light
/// that are scattered or swallowed are those of one kilometre.
/// </summary>
[ScriptApi]
public sealed partial class SkyAtmosphere : NBRPVolumeData
{
    public BoolParameter Enable = new(false, true);

    /// <summary>Things are lit by this sky and reflect it.</summary>
    public BoolParameter CaptureSkylight = new(true);

    /// <summary>Draws a sphere with a material in the place of the computed sky.</summary>
    public BoolParameter UseSkybox = new(false, true);
    public MaterialParameter SkyboxMaterial = new(null);

    /// <summary>The radius of that sphere, in metres.</summary>
    public ClampedFloatParameter MeshScale = new(40f, 40f, 10000f);

    public ClampedFloatParameter BottomRadius = new(6360f, 1f, 7000f);
    public ClampedFloatParameter AtmosphereHeight = new(60f, 1f, 200f);
    public ColorParameter GroundAlbedo = new(new(0.401978f, 0.401978f, 0.401978f));

    /// <summary>How large the sun or moon is, in degrees.</summary>
    public ClampedFloatParameter LightSourceAngle = new(0.5357f, 0f, 5f);
    public ColorParameter AtmosphereSunDiskColorScale = new(Color.white, hdr: true);
    public ClampedFloatParameter MultiScatteringFactor = new(1f, 0f, 1f);

    // The air itself, which makes the sky blue. Its density falls to a third at the height that is called its distribution.
    public ClampedFloatParameter RayleighExponentialDistribution = new(8f, 0.01f, 20f);
    public ColorParameter RayleighScattering = new(new(0.175287f, 0.409607f, 1f));
    public ClampedFloatParameter RayleighScatteringScale = new(0.0331f, 0f, 2f);

    // Dust and droplets, which make it white around the sun.
    public ColorParameter MieScattering = new(Color.white);
    public ClampedFloatParameter MieScatteringScale = new(0.003996f, 0f, 5f);
    public ColorParameter MieAbsorption = new(Color.white);
    public ClampedFloatParameter MieAbsorptionScale = new(0.000444f, 0f, 5f);
    public ClampedFloatParameter MieAnisotropy = new(0.8f, 0f, 0.999f);
    public ClampedFloatParameter MieExponentialDistribution = new(1.2f, 0.01f, 10f);

    // A layer high above, densest in its middle, that keeps the evening sky blue.
    public ColorParameter OtherAbsorption = new(new(0.345561f, 1f, 0.045189f));
    public ClampedFloatParameter OtherAbsorptionScale = new(0.001881f, 0f, 0.2f);
    public ClampedFloatParameter TipAltitude = new(25f, 0f, 60f);
    public ClampedFloatParameter TipValue = new(1f, 0f, 1f);
    public ClampedFloatParameter Width = new(15f, 0.01f, 20f);

    public ColorParameter SkyLuminanceFactor = new(Color.white, hdr: true);

    /// <summary>So many times as far away as they are things seem to be by their <see cref="Haze"/>.</summary>
    public ClampedFloatParameter AerialPespectiveViewDistanceScale = new(1f, 0f, 3f);

    /// <summary>Nearer to the eye there is no haze.</summary>
    public ClampedFloatParameter AerialPerspectiveStartDepth = new(0.1f, 0.001f, 10f);

    /// <summary>In degrees: a sun that stands lower lights the ground as if it stood there.</summary>
    public ClampedFloatParameter TransmittanceMinLightElevationAngle = new(-90f, -90f, 90f);

    // The sizes of the tables that the sky is looked up in.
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
        set => Resize(transmittance, value);
    }
    public Vector2Int MultiScatteredLuminanceLutSize
    {
        get => multiScattered.value;
        set => Resize(multiScattered, value);
    }
    public Vector2Int SkyViewLutSize
    {
        get => skyView.value;
        set => Resize(skyView, value);
    }
    public Vector2Int SkylightCubemapSize
    {
        get => skylight.value;
        set => Resize(skylight, value);
    }

    public override bool IsActive() => Enable.value;

    public override bool IsTileCompatible() => false;

    static void Resize(VolumeParameter<Vector2Int> table, Vector2Int size)
    {
        const int Least = 8;
        Limits.SkyTable.Check(size.x);
        Limits.SkyTable.Check(size.y);
        table.Override(new(Math.Max(size.x, Least), Math.Max(size.y, Least)));
    }
}
