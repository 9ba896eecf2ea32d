namespace Engine.Rendering;

/// <summary>What lamps share, and of which there may be too little for all.</summary>
public interface IRoomForLamps
{
    /// <summary>Takes the room that a lamp needs, if there is as much left.</summary>
    /// <param name="lamp">Its place in the order in which the lamps count.</param>
    bool TryTake(int lamp);
}

/// <summary>
/// Gives out places of which there are fewer than lamps. Whoever has one has it in full. A lamp that has to make room for another fades
/// out, and only then the other one fades in, so that none is seen going on or off.
/// </summary>
public sealed class LampPlaces
{
    /// <summary>How much more than usual a lamp counts while it has a place: two that count alike do not take turns.</summary>
    internal const float Favour = 1.25f;

    /// <summary>How long a lamp fades.</summary>
    const float Seconds = 0.2f;

    // What each lamp of the picture has of its place; 0 for those that wait for one.
    Dictionary<Light, float> before = [];
    Dictionary<Light, float> now = [];
    int frame;

    /// <summary>How much of its place a lamp gains or loses in this frame.</summary>
    internal float Step { get; private set; }

    /// <summary>To be called before each picture.</summary>
    public void Begin()
    {
        if (frame == Time.frameCount)
            return;
        (before, now) = (now, before);
        now.Clear();
        // What was not drawn in the last frame begins anew, and where no time passes everything is in its place at once.
        bool goesOn = frame == Time.frameCount - 1 && Time.unscaledDeltaTime > 0f;
        if (!goesOn)
            before.Clear();
        // Shaders get shares in steps of a 255th.
        Step = goesOn ? MathF.Max(Time.unscaledDeltaTime / Seconds, 1f / 255f) : 1f;
        frame = Time.frameCount;
    }

    /// <summary>The lamp was in the picture in the last frame, with a place or without one.</summary>
    internal bool Knows(Light lamp) => before.ContainsKey(lamp);

    /// <summary>How much more than others a lamp counts, because it has had a place in the last frame.</summary>
    public float FavourOf(Light lamp) => Has(lamp) ? Favour : 1f;

    /// <summary>Finds out what each lamp has of its place, from 0 to 1.</summary>
    /// <param name="lamps">All that want one, those that count most first.</param>
    public void Share<TRoom>(ReadOnlySpan<Light> lamps, TRoom room, Span<float> shares)
        where TRoom : struct, IRoomForLamps
    {
        TRoom wanted = room;
        for (int i = 0; i < lamps.Length; i++)
            shares[i] = wanted.TryTake(i) ? 1f : 0f;
        for (int i = 0; i < lamps.Length; i++)
        {
            if (!Has(lamps[i]))
                continue;
            float share = before[lamps[i]] + (shares[i] > 0f ? Step : -Step);
            shares[i] = share > 0f && room.TryTake(i) ? MathF.Min(share, 1f) : 0f;
        }
        for (int i = 0; i < lamps.Length; i++)
        {
            // Nobody has seen a lamp without its place that was not in the picture.
            if (!Has(lamps[i]) && shares[i] > 0f)
                shares[i] =
                    !room.TryTake(i) ? 0f
                    : Knows(lamps[i]) ? MathF.Min(Step, 1f)
                    : 1f;
            now[lamps[i]] = shares[i];
        }
    }

    bool Has(Light lamp) => before.GetValueOrDefault(lamp) > 0f;
}
