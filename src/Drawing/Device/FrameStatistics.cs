namespace Engine.Rendering;

/// <summary>Statistics about the draws of the last complete frame.</summary>
public static class FrameStatistics
{
    internal static int PendingDraws;
    internal static int PendingPassChanges;
    internal static long PendingPrimitives;

    /// <summary>Gets the number of draw calls.</summary>
    public static int drawCalls { get; private set; }

    /// <summary>
    /// Gets how often a draw needed a different OpenGL state than the previous draw, for example for another material or pass.
    /// </summary>
    public static int setPassCalls { get; private set; }
    public static long triangles { get; private set; }

    internal static void EndFrame()
    {
        (drawCalls, setPassCalls, triangles) = (PendingDraws, PendingPassChanges, PendingPrimitives);
        PendingDraws = PendingPassChanges = 0;
        PendingPrimitives = 0;
    }
}
