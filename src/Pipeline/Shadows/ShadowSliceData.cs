using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>A tile of a shadow map: its position in the texture and the view of the light.</summary>
public struct ShadowSliceData
{
    public Matrix4x4 viewMatrix;
    public Matrix4x4 projectionMatrix;

    /// <summary>
    /// The matrix from world space to texture coordinates. For spot and point lights, positions are relative to the light.
    /// </summary>
    public Matrix4x4 shadowTransform;
    public int offsetX;
    public int offsetY;

    /// <summary>The side length of the tile in texels.</summary>
    public int resolution;
    public ShadowSplitData splitData;

    public void Clear()
    {
        (offsetX, offsetY) = (0, 0);
        resolution = 1024;
    }
}
