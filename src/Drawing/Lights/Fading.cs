namespace Engine.Rendering;

/// <summary>Lets things fade out that are about to be left out for want of room.</summary>
static class Fading
{
    /// <summary>So much more than the first one that is left out has to count what is there in full.</summary>
    const float Band = 0.5f;

    /// <param name="dropped">How much the first one that is left out counts; 0 when there is room for all.</param>
    public static float Share(float weight, float dropped) => dropped > 0f ? Mathf.Clamp01((weight / dropped - 1f) / Band) : 1f;
}
