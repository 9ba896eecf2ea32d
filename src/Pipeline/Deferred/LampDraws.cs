using Engine;

namespace NimbraRenderer;

/// <summary>
/// Puts the lamps of a frame together into as few draws as possible. A draw marks the pixels in reach of its lamps with a single bit, so
/// it takes only lamps that do not meet in the picture.
/// </summary>
sealed class LampDraws
{
    /// <summary>What all lamps of a draw have in common: their shape, and what the shader has to compute.</summary>
    public readonly record struct Traits(bool IsSpot, bool HasShadow, bool IsSoft, bool HasCookie);

    public readonly record struct LampDraw(Traits Traits, int First, int Count);

    readonly record struct Candidate(int Light, int Number, Traits Traits, Rect Area);

    /// <summary>As many as the block in content/shaders/include/LampVolume.glsl has room for.</summary>
    public const int MostPerDraw = 256;

    /// <summary>The share of its size by which the mesh around a lamp can reach beyond the lamp's area in the picture.</summary>
    const float Margin = 0.06f;

    readonly List<Candidate> waiting = [];

    /// <summary>Where the lamps of the present draw are.</summary>
    readonly List<Rect> areas = [];
    StoredLamp[] lamps = new StoredLamp[64];
    int count;

    public List<LampDraw> Draws { get; } = [];
    public ReadOnlySpan<StoredLamp> Lamps => lamps.AsSpan(0, count);

    public void Clear()
    {
        waiting.Clear();
        Draws.Clear();
        count = 0;
    }

    public void Add(int light, int number, Traits traits, Rect area)
    {
        var (x, y) = (area.width * Margin, area.height * Margin);
        waiting.Add(new(light, number, traits, Rect.MinMaxRect(area.xMin - x, area.yMin - y, area.xMax + x, area.yMax + y)));
    }

    /// <summary>Makes the draws for all lamps added since the last time.</summary>
    public void Close(LightData lights)
    {
        if (lamps.Length < count + waiting.Count)
            Array.Resize(ref lamps, (count + waiting.Count) * 2);
        while (waiting.Count > 0)
        {
            int first = count;
            Traits traits = waiting[0].Traits;
            int left = 0;
            areas.Clear();
            for (int i = 0; i < waiting.Count; i++)
            {
                Candidate lamp = waiting[i];
                if (lamp.Traits != traits || areas.Count == MostPerDraw || MeetsOthers(lamp.Area))
                {
                    waiting[left++] = lamp;
                    continue;
                }
                areas.Add(lamp.Area);
                lamps[count++] = new(lights, lamp.Light, lamp.Number);
            }
            waiting.RemoveRange(left, waiting.Count - left);
            Draws.Add(new(traits, first, count - first));
        }
    }

    bool MeetsOthers(Rect area)
    {
        foreach (Rect other in areas)
            if (area.Overlaps(other))
                return true;
        return false;
    }
}
