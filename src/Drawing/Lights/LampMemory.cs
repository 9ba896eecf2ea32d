using System.Runtime.CompilerServices;

namespace Engine.Rendering;

/// <summary>
/// The local lights of a camera's view and of its objects in the previous frame, which are needed to fade lights in and out.
/// </summary>
sealed class LampMemory
{
    Dictionary<int, LampsOfObject> before = [];
    Dictionary<int, LampsOfObject> now = [];
    int frame;

    /// <summary>Gets the slots for the lights of the view.</summary>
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

    /// <summary>
    /// Gets the lights that an object had in the previous frame. Returns false unless all its slots were used or lights were
    /// fading.
    /// </summary>
    public bool TryGetLamps(int row, out LampsOfObject lamps)
    {
        lamps = default;
        return before.Count > 0 && before.TryGetValue(row, out lamps);
    }

    public void Remember(int row, in LampsOfObject lamps) => now[row] = lamps;
}

/// <summary>Up to eight local lights of an object, with their fade weights.</summary>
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
