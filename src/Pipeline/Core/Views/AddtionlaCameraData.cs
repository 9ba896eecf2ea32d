using Engine;
using NimbraRenderer.RVT;

namespace NimbraRenderer;

public enum BackgroundType
{
    Skybox = 0,
    SolidColor = 1,
    DontCare = 2,
}

/// <summary>
/// The settings of a camera's <see cref="NimbraAdditionalCameraData"/> component for the current frame, and the state of its
/// stored background.
/// </summary>
public sealed class AddtionlaCameraData
{
    public bool isEnablPostProcessing;
    public bool renderShadows = true;

    /// <summary>Whether the camera displays a stored background instead of rendering the scene in each frame.</summary>
    public bool useStaticBackground;

    /// <summary>Whether a valid stored background exists.</summary>
    public bool hasStaticBackground;

    /// <summary>The layers whose objects are drawn. See <see cref="NimbraAdditionalCameraData.cullingLayerMask"/>.</summary>
    public LayerMask cullingLayerMask = LayerMask.All;
    public BackgroundType backgroundType;
    public Color backgroundColor;
    public LayerMask volumeMask = LayerMask.All;

    /// <summary>Gets the terrain texture system of the active scene, or null.</summary>
    public VirtualTextureSystem? rvtSys => VirtualTextureSystem.Current;
}
