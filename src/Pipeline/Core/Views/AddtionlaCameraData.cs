using Engine;
using NimbraRenderer.RVT;

namespace NimbraRenderer;

public enum BackgroundType
{
    Skybox = 0,
    SolidColor = 1,
    DontCare = 2,
}

/// <summary>What the camera's component for this pipeline adds to the camera, and what features have stored for it.</summary>
public sealed class AddtionlaCameraData
{
    public bool isEnablPostProcessing;
    public bool renderShadows = true;

    /// <summary>The camera wants to keep its background while it stands still, and there is one to show.</summary>
    public bool useStaticBackground;
    public bool hasStaticBackground;

    /// <summary>The layers whose opaque objects the camera shows, of those that it sees.</summary>
    public LayerMask cullingLayerMask = LayerMask.All;
    public BackgroundType backgroundType;
    public Color backgroundColor;
    public LayerMask volumeMask = LayerMask.All;

    /// <summary>The ground of the active scene.</summary>
    public VirtualTextureSystem? rvtSys => VirtualTextureSystem.InUse;
}
