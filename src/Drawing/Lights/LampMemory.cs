using System.Runtime.CompilerServices;

namespace Engine.Rendering;

/// <summary>What a camera remembers of its lamps from one frame to the next.</summary>
sealed class LampMemory
{
    Dictionary<int, LampsOfObject> before = [];
    Dictionary<int, LampsOfObject> now = [];
    int frame;

    /// <summary>The lamps that have a place in the picture.</summary>
    public LampPlaces OfPicture { get; } = new();

    public void BeginPicture()
    {
        OfPicture.Begin();
        if (frame == Time.frameCount)
            return;
        (before, now) = (now, before);
        now.Clear();
        if (frame != Time.frameCount - 1 || OfPicture.Step >= 1f)
            before.Clear();
        frame = Time.frameCount;
    }

    /// <summary>The lamps that an object had in the last frame, if it had as many as it can or some were fading.</summary>
    public bool TryGetLamps(int row, out LampsOfObject lamps)
    {
        lamps = default;
        return before.Count > 0 && before.TryGetValue(row, out lamps);
    }

    public void Remember(int row, in LampsOfObject lamps) => now[row] = lamps;
}

/// <summary>Up to eight lamps with what an object gets of each.</summary>
struct LampsOfObject
{
    public const int Most = 8;

    [InlineArray(Most)]
    struct Lamps
    {
        (Light Lamp, float Share) first;
    }

    Lamps lamps;

    public int Count { get; private set; }

    public readonly (Light Lamp, float Share) this[int index] => lamps[index];

    public void Add(Light lamp, float share) => lamps[Count++] = (lamp, share);

    public readonly float ShareOf(Light lamp)
    {
        for (int i = 0; i < Count; i++)
            if (lamps[i].Lamp == lamp)
                return lamps[i].Share;
        return 0f;
    }
}
