using Engine;

namespace NimbraRenderer;

/// <summary>The surface property that the debug view of an editor displays instead of the lit scene.</summary>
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

/// <summary>
/// Stores the debug mode of scene-view cameras. The client has no debug view: while a mode is set, these cameras only skip the
/// final blit. Game cameras are never affected.
/// </summary>
public static class NBRPDebugManager
{
    static NBRPDebugMode debugMode;

    /// <summary>The pass index in the debug shader, for each mode that this shader can display.</summary>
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

    public static void SetDebugMode(NBRPDebugMode mode) => debugMode = mode;

    /// <summary>Returns the debug mode of the camera that the graph is rendering. It is None for game cameras.</summary>
    public static NBRPDebugMode GetDebugMode(NBRPRenderGraph? graph) => IsDebuging(graph) ? debugMode : NBRPDebugMode.None;

    public static bool IsDebuging(NBRPRenderGraph? graph) =>
        debugMode != NBRPDebugMode.None && graph?.FrameData?.cameraData.camera.cameraType == CameraType.SceneView;
}
