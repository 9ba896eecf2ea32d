using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// What the settings, the light and the camera come to, in the form that shaders take. The sky feature works it out for every frame.
public sealed partial class SkyAtmosphere
{
    const float Negligible = 1e-5f;
    const float HighestScattering = 1e38f;
    const float GroundClearance = 0.005f;
    const float SolidAngleOfSun = 7.1156341e-5f;
    const int Samples = 15;

    static float m_Intensity2Lux = 10f;

    public static float Intensity2Lux => m_Intensity2Lux;

    public float MToSkyUnit = 0.001f;
    public float SkyUnitToM = 999.99994f;
    public Vector3 PlanetCenterKm;

    /// <summary>Turns directions of the world into those of the table of the sky: north, up and east.</summary>
    public Matrix4x4 SkyViewLutReferential;

    public float RayleighDensityExpScale { get; set; }
    public Vector4 uRayleighScattering { get; set; }
    public Vector4 uMieScattering { get; set; }
    public Vector4 uMieAbsorption { get; set; }
    public Vector4 MieExtinction { get; set; }
    public float MieDensityExpScale { get; set; }
    public Vector4 uOtherAbsorption { get; set; }
    public float TopRadiusKm { get; set; }

    // The density of the layer high above is a line up to its middle, and another one from there on.
    public float AbsorptionDensity0LayerWidth { get; set; }
    public float AbsorptionDensity0LinearTerm { get; set; }
    public float AbsorptionDensity1LinearTerm { get; set; }
    public float AbsorptionDensity0ConstantTerm { get; set; }
    public float AbsorptionDensity1ConstantTerm { get; set; }

    /// <summary>The middle of the planet, and how far from it the eye is, in metres.</summary>
    public Vector4 SkyPlanetCenterAndViewHeight { get; set; }

    /// <summary>The camera's place, lifted out of the ground.</summary>
    public Vector3 SkyWorldCameraOrigin { get; set; }
    public Vector4 Light0Illuminance { get; set; }
    public Vector4 SunDiscOuterSpaceLuminance { get; set; }

    public float BottomRadiusKm => BottomRadius.value;
    public Color uGroundAlbedo => GroundAlbedo.value;
    public float uMultiScatteringFactor => MultiScatteringFactor.value;
    public float uMieAnisotropy => MieAnisotropy.value;
    public Color uSkyLuminanceFactor => SkyLuminanceFactor.value;
    public float uAerialPespectiveViewDistanceScale => AerialPespectiveViewDistanceScale.value;
    public float AerialPerspectiveStartDepthKm => AerialPerspectiveStartDepth.value;

    /// <summary>Works out what the air consists of.</summary>
    public void AtmosphereSetup()
    {
        TopRadiusKm = BottomRadius.value + MathF.Max(AtmosphereHeight.value, 0.1f);
        PlanetCenterKm = new(0f, -BottomRadius.value, 0f);
        RayleighDensityExpScale = -1f / RayleighExponentialDistribution.value;
        uRayleighScattering = Scaled(RayleighScattering.value, RayleighScatteringScale.value);
        uMieAbsorption = Scaled(MieAbsorption.value, MieAbsorptionScale.value);
        uMieScattering = Scaled(MieScattering.value, MieScatteringScale.value);
        MieExtinction = uMieScattering + uMieAbsorption;
        MieDensityExpScale = -1f / MieExponentialDistribution.value;
        uOtherAbsorption = Scaled(OtherAbsorption.value, OtherAbsorptionScale.value);

        bool hasLayer = TipValue.value > 0f && Width.value > 0f;
        float tip = hasLayer ? TipValue.value : 0f;
        float altitude = hasLayer ? TipAltitude.value : 0f;
        float slope = hasLayer ? tip / Width.value : 0f;
        AbsorptionDensity0LayerWidth = altitude;
        (AbsorptionDensity0LinearTerm, AbsorptionDensity1LinearTerm) = (slope, -slope);
        (AbsorptionDensity0ConstantTerm, AbsorptionDensity1ConstantTerm) = (tip - altitude * slope, tip + altitude * slope);

        static Vector4 Scaled(Color color, float scale) =>
            new(Limited(color.r * scale), Limited(color.g * scale), Limited(color.b * scale), 1f);
        static float Limited(float value) => Math.Clamp(value, 0f, HighestScattering);
    }

    /// <summary>Works out how bright the light is, and from where the sky is seen.</summary>
    public void ComputeViewAndLightData(CameraData data, VisibleLight light)
    {
        Color color = light.finalColor;
        Light0Illuminance = new(color.r * Intensity2Lux, color.g * Intensity2Lux, color.b * Intensity2Lux, color.a);
        SunDiscOuterSpaceLuminance = Vector4.Scale(AtmosphereSunDiskColorScale.value, Light0Illuminance) / SolidAngleOfSun;

        Vector3 eye = data.camera.transform.position;
        Vector3 center = PlanetCenterKm * SkyUnitToM;
        float lowest = (BottomRadius.value + GroundClearance) * SkyUnitToM;
        if ((eye - center).magnitude < lowest)
            eye = center + Normalized(eye - center) * lowest;
        SkyWorldCameraOrigin = eye;
        SkyPlanetCenterAndViewHeight = new(center, (eye - center).magnitude);

        // Axes that do not turn with the camera: the table is good for all directions.
        Vector3 up = Normalized((eye - center) * MToSkyUnit);
        Vector3 right = Normalized(Vector3.Cross(Vector3.forward, up));
        Matrix4x4 axes = default;
        axes.SetRow(0, Vector3.Cross(up, right));
        axes.SetRow(1, up);
        axes.SetRow(2, right);
        SkyViewLutReferential = axes;
    }

    /// <summary>The share of the sun's light that reaches the ground, by the direction to the sun.</summary>
    public Color GetTransmittanceAtGroundLevel(Vector3 SunDirection)
    {
        float lowest = TransmittanceMinLightElevationAngle.value * Mathf.Deg2Rad;
        float elevation = MathF.Max(MathF.Asin(Math.Clamp(Normalized(SunDirection).y, -1f, 1f)), lowest);
        var from = new Vector3(0f, BottomRadius.value + 0.5f, 0f);
        var way = new Vector3(0f, MathF.Sin(elevation), MathF.Cos(elevation));
        Vector4 depth = OpticalDepth(from, way);
        return new(MathF.Exp(-depth.x), MathF.Exp(-depth.y), MathF.Exp(-depth.z));
    }

    /// <summary>How much air there is between a place and space, with the middle of the planet as the origin.</summary>
    Vector4 OpticalDepth(Vector3 from, Vector3 way)
    {
        float length = DistanceToSphere(from, way, TopRadiusKm);
        Vector4 depth = default;
        if (length <= 0f)
            return depth;
        for (int i = 0; i < Samples; i++)
        {
            float height = (from + way * (length * i / Samples)).magnitude - BottomRadius.value;
            bool isBelowTip = height < AbsorptionDensity0LayerWidth;
            float layer = isBelowTip
                ? height * AbsorptionDensity0LinearTerm + AbsorptionDensity0ConstantTerm
                : height * AbsorptionDensity1LinearTerm + AbsorptionDensity1ConstantTerm;
            depth +=
                MieExtinction * Density(MieDensityExpScale * height)
                + uRayleighScattering * Density(RayleighDensityExpScale * height)
                + uOtherAbsorption * Mathf.Clamp01(layer);
        }
        return depth * (length / Samples);

        // Deep in the planet it would be infinite, and no number for air that has nothing of the kind.
        static float Density(float exponent) => MathF.Exp(MathF.Min(exponent, 80f));
    }

    /// <summary>To the nearest point of a sphere around the origin that lies ahead; -1 when there is none.</summary>
    static float DistanceToSphere(Vector3 from, Vector3 way, float radius)
    {
        float a = Vector3.Dot(way, way);
        float b = 2f * Vector3.Dot(way, from);
        float c = Vector3.Dot(from, from) - radius * radius;
        float discriminant = b * b - 4f * a * c;
        if (discriminant < 0f)
            return -1f;
        float root = MathF.Sqrt(discriminant);
        var (near, far) = ((-b - root) / (2f * a), (root - b) / (2f * a));
        return far < 0f ? -1f
            : near < 0f ? far
            : near;
    }

    static Vector3 Normalized(Vector3 v) => v.magnitude > Negligible ? v / v.magnitude : default;
}
