using System.Diagnostics.CodeAnalysis;
using System.Runtime.CompilerServices;

namespace Engine.Rendering;

/// <summary>
/// What one shadow tile covers: the planes that a caster must touch to be drawn into it, and for a cascade the sphere in
/// which receivers use it.
/// </summary>
public struct ShadowSplitData
{
    public const int MaxPlanes = 12;

    /// <summary>With such texels a figure's shadow is a few dots.</summary>
    const float CoarseTexel = 0.1f;

    [InlineArray(MaxPlanes)]
    struct Planes
    {
        Plane first;
    }

    Planes planes;

    /// <summary>Centre and radius.</summary>
    public Vector4 cullingSphere;

    /// <summary>How wide a texel of a cascade is in the world.</summary>
    public float texelSize;

    /// <summary>
    /// Where the picture is to cost little, figures throw shadows that are as coarse as if they were seen from so far away. With small
    /// texels that is near: a figure has dark spots where a much coarser form of it throws a sharp shadow.
    /// </summary>
    internal readonly float DistanceOfForms => texelSize * (texelSize < CoarseTexel ? 50f : 450f);

    public int cullingPlaneCount { get; private set; }

    [UnscopedRef]
    public ReadOnlySpan<Plane> cullingPlanes => ((ReadOnlySpan<Plane>)planes)[..cullingPlaneCount];

    public void AddCullingPlane(Plane plane) => planes[cullingPlaneCount++] = plane;
}
