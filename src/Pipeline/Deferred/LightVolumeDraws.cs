using Engine;

namespace NimbraRenderer;

/// <summary>
/// Groups the point and spot lights of a frame into as few instanced draws as possible. Each draw marks the pixels in range with
/// a single stencil bit, so the lights of a draw must not overlap on the screen.
/// </summary>
sealed class LightVolumeDraws
{
    /// <summary>The properties that all lights of a draw must share: the shape and the shader features.</summary>
    public readonly record struct Traits(bool IsSpot, bool HasShadow, bool IsSoft, bool HasCookie);

    public readonly record struct LightVolumeDraw(Traits Traits, int FirstLight, int Count);

    readonly record struct PendingLight(int LightIndex, int AdditionalIndex, Traits Traits, Rect Area);

    /// <summary>
    /// The maximum number of lights per draw. The shader file content/shaders/include/LampVolume.glsl contains the same number.
    /// </summary>
    public const int MaxPerDraw = 256;

    /// <summary>The fraction by which the light volume mesh can extend beyond the light's screen rectangle.</summary>
    const float Margin = 0.06f;

    readonly List<PendingLight> pendingLights = [];

    /// <summary>The screen rectangles of the lights in the current draw.</summary>
    readonly List<Rect> drawAreas = [];
    LocalLightData[] lightData = new LocalLightData[64];
    int lightCount;

    public List<LightVolumeDraw> Draws { get; } = [];
    public ReadOnlySpan<LocalLightData> LightData => lightData.AsSpan(0, lightCount);

    public void Clear()
    {
        pendingLights.Clear();
        Draws.Clear();
        lightCount = 0;
    }

    public void Add(int light, int additionalIndex, Traits traits, Rect area)
    {
        var (x, y) = (area.width * Margin, area.height * Margin);
        pendingLights.Add(
            new(light, additionalIndex, traits, Rect.MinMaxRect(area.xMin - x, area.yMin - y, area.xMax + x, area.yMax + y))
        );
    }

    /// <summary>Creates the draws for all lights that were added since the last call.</summary>
    public void CreateDraws(LightData lights)
    {
        if (lightData.Length < lightCount + pendingLights.Count)
            Array.Resize(ref lightData, (lightCount + pendingLights.Count) * 2);
        while (pendingLights.Count > 0)
        {
            int firstLight = lightCount;
            Traits traits = pendingLights[0].Traits;
            int remainingCount = 0;
            drawAreas.Clear();
            for (int i = 0; i < pendingLights.Count; i++)
            {
                PendingLight candidate = pendingLights[i];
                if (candidate.Traits != traits || drawAreas.Count == MaxPerDraw || OverlapsDraw(candidate.Area))
                {
                    pendingLights[remainingCount++] = candidate;
                    continue;
                }
                drawAreas.Add(candidate.Area);
                lightData[lightCount++] = new(lights, candidate.LightIndex, candidate.AdditionalIndex);
            }
            pendingLights.RemoveRange(remainingCount, pendingLights.Count - remainingCount);
            Draws.Add(new(traits, firstLight, lightCount - firstLight));
        }
    }

    bool OverlapsDraw(Rect area)
    {
        foreach (Rect other in drawAreas)
            if (area.Overlaps(other))
                return true;
        return false;
    }
}
