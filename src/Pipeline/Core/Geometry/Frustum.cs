using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>A view frustum, given by its six inward-facing planes and its eight corners.</summary>
public sealed class Frustum
{
    // The planes that meet in each corner, as indices in the order of FrustumPlanes: left, right, bottom, top, near, far.
    static readonly (int, int, int)[] cornerPlanes =
    [
        (0, 3, 4),
        (1, 3, 4),
        (0, 2, 4),
        (1, 2, 4),
        (0, 3, 5),
        (1, 3, 5),
        (0, 2, 5),
        (1, 2, 5),
    ];

    /// <summary>Gets the planes in the order left, right, bottom, top, near, far.</summary>
    public Plane[] planes { get; } = new Plane[6];

    /// <summary>
    /// Gets the corners: left top, right top, left bottom and right bottom of the near plane, then those of the far plane.
    /// </summary>
    public Vector3[] corners { get; } = new Vector3[8];

    /// <summary>
    /// Calculates the planes and corners of a frustum. Only the four side planes are taken from the matrix, because the depth
    /// range of the matrix can differ from the clip distances.
    /// </summary>
    public static void Create(
        Frustum frustum,
        in Matrix4x4 viewProjMatrix,
        Vector3 viewPos,
        Vector3 viewDir,
        float nearClipPlane,
        float farClipPlane
    )
    {
        Plane[] planes = frustum.planes;
        var frustumPlanes = FrustumPlanes.From(viewProjMatrix);
        for (int i = 0; i < 4; i++)
            planes[i] = frustumPlanes[i];
        float viewDepth = Vector3.Dot(viewDir, viewPos);
        planes[4] = new(viewDir, -viewDepth - nearClipPlane);
        planes[5] = new(-viewDir, viewDepth + farClipPlane);
        for (int i = 0; i < cornerPlanes.Length; i++)
        {
            var (a, b, c) = cornerPlanes[i];
            frustum.corners[i] = Intersect(planes[a], planes[b], planes[c]);
        }
    }

    static Vector3 Intersect(in Plane a, in Plane b, in Plane c)
    {
        Vector3 sum =
            Vector3.Cross(c.normal, b.normal) * a.distance
            + Vector3.Cross(a.normal, c.normal) * b.distance
            - Vector3.Cross(a.normal, b.normal) * c.distance;
        return sum / Vector3.Dot(Vector3.Cross(a.normal, b.normal), c.normal);
    }
}
