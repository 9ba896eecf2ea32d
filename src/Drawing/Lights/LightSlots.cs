namespace Engine.Rendering;

/// <summary>A limited resource that local lights share, such as space in a shadow atlas.</summary>
public interface ILightBudget
{
    /// <summary>Reserves the space for a light. Returns false if there is not enough left.</summary>
    /// <param name="lightIndex">The index of the light in the order of importance.</param>
    bool TryReserve(int lightIndex);
}

/// <summary>
/// Assigns a limited number of slots to local lights. When a light loses its slot to another one, it fades out before the other
/// fades in, so that no light appears or disappears suddenly.
/// </summary>
public sealed class LightSlots
{
    /// <summary>
    /// The factor for the importance of a light that already has a slot. It prevents two similar lights from alternating.
    /// </summary>
    internal const float HysteresisFactor = 1.25f;

    /// <summary>The duration of a fade in seconds.</summary>
    const float FadeDuration = 0.2f;

    // The fade weight of each light in the view, 0 for lights without a slot.
    Dictionary<Light, float> previousWeights = [];
    Dictionary<Light, float> currentWeights = [];
    int frame;

    /// <summary>Gets by how much fade weights change in this frame.</summary>
    internal float FadeStep { get; private set; }

    /// <summary>Starts a new frame. Must be called before each rendering of the camera.</summary>
    public void Begin()
    {
        if (frame == Time.frameCount)
            return;
        (previousWeights, currentWeights) = (currentWeights, previousWeights);
        currentWeights.Clear();
        // If the camera did not render in the last frame or no time has passed, all lights get their final weight immediately.
        bool isContinuous = frame == Time.frameCount - 1 && Time.unscaledDeltaTime > 0f;
        if (!isContinuous)
            previousWeights.Clear();
        // Shaders receive the weights in steps of 1/255.
        FadeStep = isContinuous ? MathF.Max(Time.unscaledDeltaTime / FadeDuration, 1f / 255f) : 1f;
        frame = Time.frameCount;
    }

    /// <summary>Returns whether the light was in the view in the previous frame, with or without a slot.</summary>
    internal bool WasInView(Light light) => previousWeights.ContainsKey(light);

    /// <summary>
    /// Returns the factor for the importance of a light. It is higher for lights that had a slot in the previous frame.
    /// </summary>
    public float GetImportanceFactor(Light light) => HadSlot(light) ? HysteresisFactor : 1f;

    /// <summary>Calculates the fade weight of each light, from 0 to 1.</summary>
    /// <param name="lights">The lights that need a slot, sorted by importance.</param>
    public void AssignSlots<TBudget>(ReadOnlySpan<Light> lights, TBudget budget, Span<float> weights)
        where TBudget : struct, ILightBudget
    {
        TBudget targetBudget = budget;
        for (int i = 0; i < lights.Length; i++)
            weights[i] = targetBudget.TryReserve(i) ? 1f : 0f;
        for (int i = 0; i < lights.Length; i++)
        {
            if (!HadSlot(lights[i]))
                continue;
            float weight = previousWeights[lights[i]] + (weights[i] > 0f ? FadeStep : -FadeStep);
            weights[i] = weight > 0f && budget.TryReserve(i) ? MathF.Min(weight, 1f) : 0f;
        }
        for (int i = 0; i < lights.Length; i++)
        {
            // A light that was not in the view before does not fade in.
            if (!HadSlot(lights[i]) && weights[i] > 0f)
                weights[i] =
                    !budget.TryReserve(i) ? 0f
                    : WasInView(lights[i]) ? MathF.Min(FadeStep, 1f)
                    : 1f;
            currentWeights[lights[i]] = weights[i];
        }
    }

    bool HadSlot(Light light) => previousWeights.GetValueOrDefault(light) > 0f;
}
