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

    [InlineArray(MaxPlanes)]
    struct Planes
    {
        Plane first;
    }

    Planes planes;
    Planes litSides;
    int litSideCount;

    /// <summary>Centre and radius.</summary>
    public Vector4 cullingSphere;

    /// <summary>That of the next finer cascade, which receivers there use; none for the first.</summary>
    public Vector4 finerSphere;

    /// <summary>The way of the light while it falls by 1.</summary>
    public Vector3 lightWay;

    /// <summary>How wide a texel of a cascade is in the world.</summary>
    public float texelSize;

    public int cullingPlaneCount { get; private set; }

    [UnscopedRef]
    public ReadOnlySpan<Plane> cullingPlanes => ((ReadOnlySpan<Plane>)planes)[..cullingPlaneCount];

    public void AddCullingPlane(Plane plane) => planes[cullingPlaneCount++] = plane;

    /// <summary>Adds a side of the picture through which the light comes in, and with it the shadows of what stands beside it.</summary>
    public void AddLitSide(Plane side) => litSides[litSideCount++] = side;

    /// <summary>
    /// Whether the cascade is asked for a shadow: of something that reaches no farther than <paramref name="size"/> from its middle, nor
    /// twice as far from the ground. Where a finer cascade has all of it, that one is asked.
    /// </summary>
    internal readonly bool Shows(Vector3 middle, float size)
    {
        Vector3 way = lightWay * (2f * size);
        Vector3 toCenter = (Vector3)cullingSphere - middle;
        float along = Mathf.Clamp01(Vector3.Dot(toCenter, way) / way.sqrMagnitude);
        if ((toCenter - way * along).magnitude > cullingSphere.w + size)
            return false;
        foreach (ref readonly Plane side in ((ReadOnlySpan<Plane>)litSides)[..litSideCount])
            if (side.GetDistanceToPoint(middle + way) < -size)
                return false;
        float farthest = MathF.Max(Vector3.Distance(middle, finerSphere), Vector3.Distance(middle + way, finerSphere));
        return farthest + size >= finerSphere.w;
    }
}
