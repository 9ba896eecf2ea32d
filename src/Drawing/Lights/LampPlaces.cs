namespace Engine.Rendering;

/// <summary>A limited resource that local lights share, such as space in a shadow atlas.</summary>
public interface IRoomForLamps
{
    /// <summary>Reserves the space for a light. Returns false if there is not enough left.</summary>
    /// <param name="lamp">The index of the light in the order of importance.</param>
    bool TryTake(int lamp);
}

/// <summary>
/// Assigns a limited number of slots to local lights. When a light loses its slot to another one, it fades out before the other
/// fades in, so that no light appears or disappears suddenly.
/// </summary>
public sealed class LampPlaces
{
    /// <summary>
    /// The factor for the importance of a light that already has a slot. It prevents two similar lights from alternating.
    /// </summary>
    internal const float Favour = 1.25f;

    /// <summary>The duration of a fade in seconds.</summary>
    const float Seconds = 0.2f;

    // The fade weight of each light in the view, 0 for lights without a slot.
    Dictionary<Light, float> before = [];
    Dictionary<Light, float> now = [];
    int frame;

    /// <summary>Gets by how much fade weights change in this frame.</summary>
    internal float Step { get; private set; }

    /// <summary>Starts a new frame. Must be called before each rendering of the camera.</summary>
    public void Begin()
    {
        if (frame == Time.frameCount)
            return;
        (before, now) = (now, before);
        now.Clear();
        // If the camera did not render in the last frame or no time has passed, all lights get their final weight immediately.
        bool goesOn = frame == Time.frameCount - 1 && Time.unscaledDeltaTime > 0f;
        if (!goesOn)
            before.Clear();
        // Shaders receive the weights in steps of 1/255.
        Step = goesOn ? MathF.Max(Time.unscaledDeltaTime / Seconds, 1f / 255f) : 1f;
        frame = Time.frameCount;
    }

    /// <summary>Returns whether the light was in the view in the previous frame, with or without a slot.</summary>
    internal bool Knows(Light lamp) => before.ContainsKey(lamp);

    /// <summary>
    /// Returns the factor for the importance of a light. It is higher for lights that had a slot in the previous frame.
    /// </summary>
    public float FavourOf(Light lamp) => Has(lamp) ? Favour : 1f;

    /// <summary>Calculates the fade weight of each light, from 0 to 1.</summary>
    /// <param name="lamps">The lights that need a slot, sorted by importance.</param>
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
            // A light that was not in the view before does not fade in.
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
