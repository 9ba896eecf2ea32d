using System.Runtime.CompilerServices;

namespace Engine.Rendering;

/// <summary>
/// The local lights of a camera's view and of its objects in the previous frame, which are needed to fade lights in and out.
/// </summary>
sealed class LightHistory
{
    Dictionary<int, FadingLights> previousLights = [];
    Dictionary<int, FadingLights> currentLights = [];
    int frame;

    public LightSlots ViewSlots { get; } = new();

    public void BeginView()
    {
        ViewSlots.Begin();
        if (frame == Time.frameCount)
            return;
        (previousLights, currentLights) = (currentLights, previousLights);
        currentLights.Clear();
        if (frame != Time.frameCount - 1 || ViewSlots.FadeStep >= 1f)
            previousLights.Clear();
        frame = Time.frameCount;
    }

    /// <summary>
    /// Gets the lights that an object had in the previous frame. Returns false unless all its slots were used or lights were
    /// fading.
    /// </summary>
    public bool TryGetLights(int row, out FadingLights lights)
    {
        lights = default;
        return previousLights.Count > 0 && previousLights.TryGetValue(row, out lights);
    }

    public void SetLights(int row, in FadingLights lights) => currentLights[row] = lights;
}

/// <summary>Up to eight local lights of an object, with their fade weights.</summary>
struct FadingLights
{
    public const int MaxCount = 8;

    [InlineArray(MaxCount)]
    struct LightArray
    {
        (Light Light, float Weight) first;
    }

    LightArray lights;

    public int Count { get; private set; }

    public readonly (Light Light, float Weight) this[int index] => lights[index];

    public void Add(Light light, float weight) => lights[Count++] = (light, weight);

    public readonly float GetWeight(Light light)
    {
        for (int i = 0; i < Count; i++)
            if (lights[i].Light == light)
                return lights[i].Weight;
        return 0f;
    }
}
