using Engine;

namespace NimbraRenderer;

/// <summary>What scene-view cameras show of the surfaces in the place of their light.</summary>
public enum NBRPDebugMode
{
    None = 0,
    Abedo = 1,
    Normal = 2,
    VertexNormal = 3,
    VertexBinormal = 4,
    OverrideDraw = 5,
    UVDebug = 6,
    VertorColor = 7,
    Specular = 8,
    Indirect = 9,
    AlphaTest = 10,
    Smoothness = 11,
    Occlusion = 12,
    GIOnly = 13,
    LODColoration = 14,
    MipMap = 15,
    SDFVisualize = 16,
}

/// <summary>Switches scene-view cameras into a view for developers. The game's own cameras never change.</summary>
public static class NBRPDebugManager
{
    static NBRPDebugMode m_DebugMode;

    /// <summary>The passes of the debug shader.</summary>
    public static readonly IReadOnlyDictionary<NBRPDebugMode, int> debugPassIndex = new Dictionary<NBRPDebugMode, int>
    {
        [NBRPDebugMode.Normal] = 1,
        [NBRPDebugMode.OverrideDraw] = 2,
        [NBRPDebugMode.VertorColor] = 3,
        [NBRPDebugMode.Specular] = 4,
        [NBRPDebugMode.Indirect] = 4,
        [NBRPDebugMode.VertexNormal] = 5,
        [NBRPDebugMode.VertexBinormal] = 6,
        [NBRPDebugMode.LODColoration] = 7,
    };

    public static void SetDebugMode(NBRPDebugMode mode) => m_DebugMode = mode;

    /// <summary>The view of the camera whose frame the graph is making.</summary>
    public static NBRPDebugMode GetDebugMode(NBRPRenderGraph? graph) => IsDebuging(graph) ? m_DebugMode : NBRPDebugMode.None;

    public static bool IsDebuging(NBRPRenderGraph? graph) =>
        m_DebugMode != NBRPDebugMode.None && graph?.FrameData?.cameraData.camera.cameraType == CameraType.SceneView;
}
