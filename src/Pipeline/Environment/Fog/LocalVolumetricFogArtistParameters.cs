using Engine;

namespace NimbraRenderer;

/// <summary>The settings of a <see cref="LocalVolumetricFog"/> box.</summary>
[Stored]
public struct LocalVolumetricFogArtistParameters
{
    /// <summary>The distance in meters after which the wind offset wraps around.</summary>
    const float MaxWindOffset = 10000f;

    /// <summary>The maximum extinction. Higher values make no visible difference.</summary>
    const float MaxExtinction = 10f;

    public Color albedo;

    /// <summary>The extinction coefficient per meter.</summary>
    public float extinction;
    public Vector3 size;

    /// <summary>A texture that varies the density of the fog horizontally, or null.</summary>
    public Texture2D? noiseTexture;

    /// <summary>The size in meters that the noise texture covers.</summary>
    public float noiseScale;

    /// <summary>The wind velocity in meters per second.</summary>
    public Vector3 windDirection;
    public Vector3 windAcum;
    public float noiseStrength;
    public float noiseFinalMutiplier;

    /// <summary>The fraction of the distance from the center to the sides over which the fog fades out.</summary>
    public float border;

    int windFrame;

    public LocalVolumetricFogArtistParameters(Color color, float extinction)
    {
        (albedo, this.extinction) = (color, extinction);
        size = Vector3.one;
        (noiseScale, noiseStrength, noiseFinalMutiplier) = (1f, 1f, 1f);
        windDirection = new(0.02f, 0f, 0f);
        border = 0.2f;
    }

    /// <summary>Clamps the values to the physically plausible range.</summary>
    public void Constrain()
    {
        albedo = new(Mathf.Clamp01(albedo.r), Mathf.Clamp01(albedo.g), Mathf.Clamp01(albedo.b));
        extinction = Math.Clamp(extinction, 0.1f, 10f);
    }

    /// <summary>Converts the settings to the format of the shaders. Moves the noise with the wind once per frame.</summary>
    internal LocalVolumetricFogEngineData ConvertToEngineData(in OrientedBBox obb)
    {
        if (windFrame != Time.frameCount + 1)
        {
            Vector3 windOffset = windAcum + windDirection * Time.deltaTime;
            windAcum = new(windOffset.x % MaxWindOffset, windOffset.y % MaxWindOffset, windOffset.z % MaxWindOffset);
            windFrame = Time.frameCount + 1;
        }
        // Treat NaN as no fog.
        float limitedExtinction = extinction > 0f ? MathF.Min(extinction, MaxExtinction) : 0f;
        return new()
        {
            scattering = new Vector3(albedo.r, albedo.g, albedo.b) * limitedExtinction,
            extinction = limitedExtinction,
            border = new(
                obb.extentX * border + 0.0001f,
                obb.extentX * (1f - border),
                obb.extentZ * border + 0.0001f,
                obb.extentZ * (1f - border)
            ),
            noiseScale = 1f / noiseScale,
            windDirection = windAcum,
            noiseStrength = noiseStrength,
            noiseFinalMutiplier = noiseFinalMutiplier,
            useNoise = noiseTexture.Exists() ? 1 : 0,
        };
    }
}
