namespace NimbraRenderer;

/// <summary>Names of the render graph's well-known textures and buffers.</summary>
public static class RTNameConst
{
    public const string BackBuffer = "BackBuffer";
    public const string PrePassOut = "PrePassOut";
    public const string ColorBuffer = "ColorBuffer";
    public const string DepthBuffer = "DepthBuffer";
}
