using Engine;

namespace NimbraRenderer;

/// <summary>What a box of fog is like.</summary>
[Stored]
public struct LocalVolumetricFogArtistParameters
{
    /// <summary>Offsets of the wind begin anew at this length.</summary>
    const float Farthest = 10000f;

    /// <summary>Thicker fog looks no different.</summary>
    const float HighestExtinction = 10f;

    public Color albedo;

    /// <summary>How much light is lost on a metre, as an exponent.</summary>
    public float extinction;
    public Vector3 size;

    /// <summary>Makes the fog patchy, seen from above.</summary>
    public Texture2D? noiseTexture;

    /// <summary>The metres that the picture covers.</summary>
    public float noiseScale;

    /// <summary>In metres a second.</summary>
    public Vector3 windDirection;
    public Vector3 windAcum;
    public float noiseStrength;
    public float noiseFinalMutiplier;

    /// <summary>The share of the way from the middle to the sides on which the fog fades.</summary>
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

    /// <summary>Brings the values into the range that fog in nature has.</summary>
    public void Constrain()
    {
        albedo = new(Mathf.Clamp01(albedo.r), Mathf.Clamp01(albedo.g), Mathf.Clamp01(albedo.b));
        extinction = Math.Clamp(extinction, 0.1f, 10f);
    }

    /// <summary>The fog in the form that shaders read, moved on by the wind once in a frame.</summary>
    internal LocalVolumetricFogEngineData ConvertToEngineData(in OrientedBBox obb)
    {
        if (windFrame != Time.frameCount + 1)
        {
            Vector3 moved = windAcum + windDirection * Time.deltaTime;
            windAcum = new(moved.x % Farthest, moved.y % Farthest, moved.z % Farthest);
            windFrame = Time.frameCount + 1;
        }
        // What is no number counts as no fog.
        float thick = extinction > 0f ? MathF.Min(extinction, HighestExtinction) : 0f;
        return new()
        {
            scattering = new Vector3(albedo.r, albedo.g, albedo.b) * thick,
            extinction = thick,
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
