using Engine;

namespace NimbraRenderer;

public static class FrameCount
{
    /// <summary>Returns the number of frames since the start of the client.</summary>
    public static int GetFrameCount() => Time.frameCount;
}
