using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>One tile of a shadow map: where it lies, and how the light sees what it shows.</summary>
public struct ShadowSliceData
{
    public Matrix4x4 viewMatrix;
    public Matrix4x4 projectionMatrix;

    /// <summary>From the world to the place in the texture.</summary>
    public Matrix4x4 shadowTransform;
    public int offsetX;
    public int offsetY;

    /// <summary>The tile's side in texels.</summary>
    public int resolution;
    public ShadowSplitData splitData;

    public void Clear()
    {
        (offsetX, offsetY) = (0, 0);
        resolution = 1024;
    }
}
