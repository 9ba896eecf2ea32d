using Engine;

namespace NimbraRenderer;

/// <summary>
/// Groups the point and spot lights of a frame into as few instanced draws as possible. Each draw marks the pixels in range with
/// a single stencil bit, so the lights of a draw must not overlap on the screen.
/// </summary>
sealed class LampDraws
{
    /// <summary>The properties that all lights of a draw must share: the shape and the shader features.</summary>
    public readonly record struct Traits(bool IsSpot, bool HasShadow, bool IsSoft, bool HasCookie);

    public readonly record struct LampDraw(Traits Traits, int First, int Count);

    readonly record struct Candidate(int Light, int Number, Traits Traits, Rect Area);

    /// <summary>The size of the uniform array in content/shaders/include/LampVolume.glsl.</summary>
    public const int MostPerDraw = 256;

    /// <summary>The fraction by which the light volume mesh can extend beyond the light's screen rectangle.</summary>
    const float Margin = 0.06f;

    readonly List<Candidate> waiting = [];

    /// <summary>The screen rectangles of the lights in the current draw.</summary>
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

    /// <summary>Creates the draws for all lights that were added since the last call.</summary>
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
