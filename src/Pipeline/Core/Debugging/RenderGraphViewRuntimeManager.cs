namespace NimbraRenderer;

/// <summary>
/// What the debug view shows: one texture of the graph, as it is after a chosen point of the frame. The fields about passes
/// and requests are for the tool that lists a frame's passes; nothing here fills them.
/// </summary>
public static class RenderGraphViewRuntimeManager
{
    /// <summary>The debug view is on.</summary>
    public static bool isDebug;

    /// <summary>The texture to show.</summary>
    public static string RTName = RTNameConst.ColorBuffer;

    /// <summary>The inject point after which it is shown.</summary>
    public static int passPoint = (int)InjectPoint.RenderFinalBlit;

    public static NBRPRenderGraph? CurrentGraph;
    public static string RenderPassName = "";
    public static readonly List<RenderPassInfo> m_PassInfo = [];
    public static bool Refresh;
    public static bool GetData;
    public static bool isSame;
}
