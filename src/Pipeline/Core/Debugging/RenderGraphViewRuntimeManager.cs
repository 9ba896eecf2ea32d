namespace NimbraRenderer;

/// <summary>
/// The settings of the texture debug view, which displays one texture of the render graph as it is after a chosen pass. The
/// fields about passes and requests are for external tools; the client does not fill them.
/// </summary>
public static class RenderGraphViewRuntimeManager
{
    /// <summary>Whether the debug view is enabled.</summary>
    public static bool isDebug;

    /// <summary>The name of the displayed texture.</summary>
    public static string RTName = RTNameConst.ColorBuffer;

    /// <summary>The inject point after which the texture is displayed.</summary>
    public static int passPoint = (int)InjectPoint.RenderFinalBlit;

    public static NBRPRenderGraph? CurrentGraph;
    public static string RenderPassName = "";
    public static readonly List<RenderPassInfo> m_PassInfo = [];
    public static bool Refresh;
    public static bool GetData;
    public static bool isSame;
}
