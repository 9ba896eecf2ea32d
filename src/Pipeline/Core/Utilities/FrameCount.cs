using Engine;

namespace NimbraRenderer;

public static class FrameCount
{
    /// <summary>The number of the engine's frame since the start.</summary>
    public static int GetFrameCount() => Time.frameCount;
}
