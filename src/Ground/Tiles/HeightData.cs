using Engine;

namespace NimbraRenderer.RVT;

/// <summary>The heights of a piece of ground that was exported.</summary>
public sealed class HeightData(Texture2D heights)
{
    /// <summary>Two channels: the low and the high byte of a height.</summary>
    public Texture2D Texture() => heights;
}
