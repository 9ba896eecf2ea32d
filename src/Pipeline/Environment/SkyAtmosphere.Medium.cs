using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// The values for the shaders, which the sky feature calculates from the settings, the main light and the camera in each frame.
public sealed partial class SkyAtmosphere
{
    const float Epsilon = 1e-5f;
    const float MaxScattering = 1e38f;
    const float GroundClearance = 0.005f;
    const float SunSolidAngle = 7.1156341e-5f;
    const int SampleCount = 15;

    static float intensity2Lux = 10f;

    public static float Intensity2Lux => intensity2Lux;

    public float MToSkyUnit = 0.001f;
    public float SkyUnitToM = 999.99994f;
    public Vector3 PlanetCenterKm;

    /// <summary>Rotates world-space directions to the axes of the sky lookup table: north (+z), up and west (-x).</summary>
    public Matrix4x4 SkyViewLutReferential;

    public float RayleighDensityExpScale { get; set; }
    public Vector4 uRayleighScattering { get; set; }
    public Vector4 uMieScattering { get; set; }
    public Vector4 uMieAbsorption { get; set; }
    public Vector4 MieExtinction { get; set; }
    public float MieDensityExpScale { get; set; }
    public Vector4 uOtherAbsorption { get; set; }
    public float TopRadiusKm { get; set; }

    // The density of the absorbing layer at high altitude is a linear function of the height, with different coefficients below
    // and above its center.
    public float AbsorptionDensity0LayerWidth { get; set; }
    public float AbsorptionDensity0LinearTerm { get; set; }
    public float AbsorptionDensity1LinearTerm { get; set; }
    public float AbsorptionDensity0ConstantTerm { get; set; }
    public float AbsorptionDensity1ConstantTerm { get; set; }

    /// <summary>Gets or sets the center of the planet and the distance of the camera from it, in meters.</summary>
    public Vector4 SkyPlanetCenterAndViewHeight { get; set; }

    /// <summary>Gets or sets the camera position. It is moved up if it is below the ground of the planet.</summary>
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

    /// <summary>Calculates the composition of the atmosphere from the settings.</summary>
    public void AtmosphereSetup()
    {
        TopRadiusKm = BottomRadius.value + MathF.Max(AtmosphereHeight.value, 0.1f);
        PlanetCenterKm = new(0f, -BottomRadius.value, 0f);
        RayleighDensityExpScale = -1f / RayleighExponentialDistribution.value;
        uRayleighScattering = Scale(RayleighScattering.value, RayleighScatteringScale.value);
        uMieAbsorption = Scale(MieAbsorption.value, MieAbsorptionScale.value);
        uMieScattering = Scale(MieScattering.value, MieScatteringScale.value);
        MieExtinction = uMieScattering + uMieAbsorption;
        MieDensityExpScale = -1f / MieExponentialDistribution.value;
        uOtherAbsorption = Scale(OtherAbsorption.value, OtherAbsorptionScale.value);

        bool hasLayer = TipValue.value > 0f && Width.value > 0f;
        float tip = hasLayer ? TipValue.value : 0f;
        float altitude = hasLayer ? TipAltitude.value : 0f;
        float slope = hasLayer ? tip / Width.value : 0f;
        AbsorptionDensity0LayerWidth = altitude;
        (AbsorptionDensity0LinearTerm, AbsorptionDensity1LinearTerm) = (slope, -slope);
        (AbsorptionDensity0ConstantTerm, AbsorptionDensity1ConstantTerm) = (tip - altitude * slope, tip + altitude * slope);

        static Vector4 Scale(Color color, float scale) =>
            new(ClampScattering(color.r * scale), ClampScattering(color.g * scale), ClampScattering(color.b * scale), 1f);
        static float ClampScattering(float value) => Math.Clamp(value, 0f, MaxScattering);
    }

    /// <summary>Calculates the illuminance of the main light and the viewpoint of the sky.</summary>
    public void ComputeViewAndLightData(CameraData data, VisibleLight light)
    {
        Color color = light.finalColor;
        Light0Illuminance = new(color.r * Intensity2Lux, color.g * Intensity2Lux, color.b * Intensity2Lux, color.a);
        SunDiscOuterSpaceLuminance = Vector4.Scale(AtmosphereSunDiskColorScale.value, Light0Illuminance) / SunSolidAngle;

        Vector3 cameraPosition = data.camera.transform.position;
        Vector3 center = PlanetCenterKm * SkyUnitToM;
        float minRadius = (BottomRadius.value + GroundClearance) * SkyUnitToM;
        if ((cameraPosition - center).magnitude < minRadius)
            cameraPosition = center + NormalizeOrZero(cameraPosition - center) * minRadius;
        SkyWorldCameraOrigin = cameraPosition;
        SkyPlanetCenterAndViewHeight = new(center, (cameraPosition - center).magnitude);

        // The axes do not depend on the rotation of the camera, because the table contains all directions.
        Vector3 up = NormalizeOrZero((cameraPosition - center) * MToSkyUnit);
        Vector3 right = NormalizeOrZero(Vector3.Cross(Vector3.forward, up));
        Matrix4x4 axes = default;
        axes.SetRow(0, Vector3.Cross(up, right));
        axes.SetRow(1, up);
        axes.SetRow(2, right);
        SkyViewLutReferential = axes;
    }

    /// <summary>
    /// Returns the fraction of the sunlight that reaches the ground, for each color channel. The argument is the direction
    /// towards the sun.
    /// </summary>
    public Color GetTransmittanceAtGroundLevel(Vector3 SunDirection)
    {
        float minElevation = TransmittanceMinLightElevationAngle.value * Mathf.Deg2Rad;
        float elevation = MathF.Max(MathF.Asin(Math.Clamp(NormalizeOrZero(SunDirection).y, -1f, 1f)), minElevation);
        var origin = new Vector3(0f, BottomRadius.value + 0.5f, 0f);
        var direction = new Vector3(0f, MathF.Sin(elevation), MathF.Cos(elevation));
        Vector4 depth = GetOpticalDepth(origin, direction);
        return new(MathF.Exp(-depth.x), MathF.Exp(-depth.y), MathF.Exp(-depth.z));
    }

    /// <summary>
    /// Returns the optical depth of the atmosphere along a ray into space. Positions are in kilometers from the center of the
    /// planet.
    /// </summary>
    Vector4 GetOpticalDepth(Vector3 origin, Vector3 direction)
    {
        float length = GetDistanceToSphere(origin, direction, TopRadiusKm);
        Vector4 depth = default;
        if (length <= 0f)
            return depth;
        for (int i = 0; i < SampleCount; i++)
        {
            float height = (origin + direction * (length * i / SampleCount)).magnitude - BottomRadius.value;
            bool isBelowTip = height < AbsorptionDensity0LayerWidth;
            float absorptionDensity = isBelowTip
                ? height * AbsorptionDensity0LinearTerm + AbsorptionDensity0ConstantTerm
                : height * AbsorptionDensity1LinearTerm + AbsorptionDensity1ConstantTerm;
            depth +=
                MieExtinction * GetDensity(MieDensityExpScale * height)
                + uRayleighScattering * GetDensity(RayleighDensityExpScale * height)
                + uOtherAbsorption * Mathf.Clamp01(absorptionDensity);
        }
        return depth * (length / SampleCount);

        // Limit the exponent. Below the ground, the density would become infinite, and multiplying it by 0 would yield NaN.
        static float GetDensity(float exponent) => MathF.Exp(MathF.Min(exponent, 80f));
    }

    /// <summary>
    /// Returns the distance to the first intersection of a ray with a sphere around the origin, or -1 if there is none.
    /// </summary>
    static float GetDistanceToSphere(Vector3 origin, Vector3 direction, float radius)
    {
        float a = Vector3.Dot(direction, direction);
        float b = 2f * Vector3.Dot(direction, origin);
        float c = Vector3.Dot(origin, origin) - radius * radius;
        float discriminant = b * b - 4f * a * c;
        if (discriminant < 0f)
            return -1f;
        float root = MathF.Sqrt(discriminant);
        var (near, far) = ((-b - root) / (2f * a), (root - b) / (2f * a));
        return far < 0f ? -1f
            : near < 0f ? far
            : near;
    }

    static Vector3 NormalizeOrZero(Vector3 v) => v.magnitude > Epsilon ? v / v.magnitude : default;
}
