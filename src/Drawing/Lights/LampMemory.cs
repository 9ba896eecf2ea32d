namespace Engine.Rendering;

/// <summary>
/// What a camera remembers of its lamps from one frame to the next. Where there are more than fit, a quick turn of the camera would
/// switch them: so none gains weight, or a place that another leaves, faster than the eye takes for fading.
/// </summary>
sealed class LampMemory
{
    /// <summary>The logarithm of what a second may multiply a weight by.</summary>
    const float Rate = 3f;

    /// <summary>The part of its weight with which a lamp comes into the picture.</summary>
    const float First = 0.02f;

    Dictionary<Light, float> before = [];
    Dictionary<Light, float> now = [];
    Threshold ofPicture;
    Threshold[] ofObjects = [];
    float growth = float.PositiveInfinity;
    int frame;

    public void BeginPicture()
    {
        // Objects may have come since the last picture of the same frame.
        if (ofObjects.Length < RendererTable.Count)
            Array.Resize(ref ofObjects, RendererTable.Count * 2);
        if (frame == Time.frameCount)
            return;
        // What was not drawn in the last frame begins anew, and where no time passes everything is in its place at once.
        bool goesOn = frame == Time.frameCount - 1 && Time.unscaledDeltaTime > 0f;
        growth = goesOn ? MathF.Exp(Rate * Time.unscaledDeltaTime) : float.PositiveInfinity;
        frame = Time.frameCount;
        (before, now) = (now, before);
        now.Clear();
    }

    /// <summary>The weight that a lamp has now, when it would have this one by its place.</summary>
    public float WeightOf(Light lamp, float weight) =>
        now[lamp] = MathF.Min(weight, growth * (before.TryGetValue(lamp, out float last) ? last : weight * First));

    /// <summary>What the lamps of the picture have to count more than, when the first one that is left out counts so much.</summary>
    public float ThresholdOfPicture(float dropped) => Lower(ref ofPicture, dropped);

    /// <summary>The same for the lamps of one object.</summary>
    public float ThresholdOf(int row, float dropped) => Lower(ref ofObjects[row], dropped);

    float Lower(ref Threshold threshold, float dropped)
    {
        if (threshold.Frame == frame - 1)
            dropped = MathF.Max(dropped, threshold.Value / growth);
        threshold = new(dropped, frame);
        return dropped;
    }

    readonly record struct Threshold(float Value, int Frame);
}
