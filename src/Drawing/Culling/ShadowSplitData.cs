using System.Diagnostics.CodeAnalysis;
using System.Runtime.CompilerServices;

namespace Engine.Rendering;

/// <summary>
/// The area of one shadow map tile: the planes that determine which casters are drawn into it and, for a cascade, the sphere in
/// which shadow receivers use it.
/// </summary>
public struct ShadowSplitData
{
    public const int MaxPlanes = 12;

    /// <summary>The texel size in world units from which on the shadow of a character consists of only a few texels.</summary>
    const float CoarseTexelSize = 0.1f;

    [InlineArray(MaxPlanes)]
    struct Planes
    {
        Plane first;
    }

    Planes planes;

    /// <summary>The sphere in which shadow receivers use the cascade: its center (x, y, z) and radius (w).</summary>
    public Vector4 cullingSphere;

    /// <summary>The size of a cascade's texel in world units.</summary>
    public float texelSize;

    /// <summary>
    /// Gets the minimum distance for selecting the level of detail of instances and skinned characters that cast shadows. It is
    /// short for small texels: the sharp shadow of a much coarser mesh would cause dark spots on a character.
    /// </summary>
    internal readonly float LodDistance => texelSize * (texelSize < CoarseTexelSize ? 50f : 450f);

    public int cullingPlaneCount { get; private set; }

    [UnscopedRef]
    public ReadOnlySpan<Plane> cullingPlanes => ((ReadOnlySpan<Plane>)planes)[..cullingPlaneCount];

    public void AddCullingPlane(Plane plane) => planes[cullingPlaneCount++] = plane;
}
