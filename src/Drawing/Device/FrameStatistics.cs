namespace Engine.Rendering;

/// <summary>What a frame handed to the device.</summary>
public static class FrameStatistics
{
    internal static int Draws;
    internal static int PassChanges;
    internal static long Primitives;

    /// <summary>Of the last whole frame.</summary>
    public static int drawCalls { get; private set; }

    /// <summary>How often a draw needed another material or pass than the one before.</summary>
    public static int setPassCalls { get; private set; }
    public static long triangles { get; private set; }

    internal static void EndFrame()
    {
        (drawCalls, setPassCalls, triangles) = (Draws, PassChanges, Primitives);
        Draws = PassChanges = 0;
        Primitives = 0;
    }
}
