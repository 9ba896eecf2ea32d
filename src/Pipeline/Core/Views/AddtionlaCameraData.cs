using Engine;

namespace NimbraRenderer;

public enum BackgroundType
{
    Skybox = 0,
    SolidColor = 1,
    DontCare = 2,
}

/// <summary>What the camera's component for this pipeline adds to the camera.</summary>
public class AddtionlaCameraData
{
    public bool useStaticBackground;
    public bool hasStaticBackground;
    public BackgroundType backgroundType;
    public Color backgroundColor;
}
