namespace Engine.Rendering;

/// <summary>The view that a light draws one of its shadow tiles with.</summary>
public struct ShadowView
{
    public Matrix4x4 view;
    public Matrix4x4 projection;
    public ShadowSplitData split;

    /// <summary>The whole cone of a spot light.</summary>
    public static ShadowView Spot(Vector3 position, Quaternion rotation, float angle, float near, float range)
    {
        ShadowView result = default;
        result.view = Camera.ViewFrom(position, rotation);
        result.projection = Matrix4x4.Perspective(angle, 1f, Near(near, range), range);
        result.CullByFrustum(result.projection * result.view);
        return result;
    }

    /// <summary>
    /// One side of the cube around a point light, widened by <paramref name="extraAngle"/> degrees so that filtering does
    /// not run over its edge. As in a cube map the picture stands on its head; who draws it into a flat tile negates the
    /// view's second row.
    /// </summary>
    public static ShadowView PointFace(Vector3 position, CubemapFace face, float extraAngle, float near, float range)
    {
        ShadowView result = default;
        result.view = Camera.ViewFrom(position, Camera.FaceRotation(face));
        result.projection = Matrix4x4.Perspective(90f + extraAngle, 1f, Near(near, range), range);
        result.CullByFrustum(result.projection * result.view);
        result.view.SetRow(1, result.view.GetRow(1) * -1f);
        return result;
    }

    /// <summary>
    /// A square view along a directional light that covers a sphere. The view moves in whole texels, so that shadows do
    /// not crawl while the camera does. Casters count however near to the light they are; <paramref name="depthToLight"/>
    /// says how far from the sphere's centre towards the light they are drawn, farther ones being flattened.
    /// </summary>
    public static ShadowView Directional(Vector4 sphere, Quaternion rotation, int resolution, float depthToLight)
    {
        float radius = sphere.w;
        float texel = 2f * radius / Math.Max(resolution, 1);
        Vector3 right = rotation * Vector3.right;
        Vector3 up = rotation * Vector3.up;
        Vector3 forward = rotation * Vector3.forward;
        Vector3 center = sphere;
        Vector3 eye =
            right * Snap(Vector3.Dot(center, right), texel)
            + up * Snap(Vector3.Dot(center, up), texel)
            + forward * (Vector3.Dot(center, forward) - depthToLight);

        ShadowView result = default;
        result.view = Camera.ViewFrom(eye, rotation);
        result.projection = Matrix4x4.Ortho(-radius, radius, -radius, radius, 0f, depthToLight + radius);
        var planes = FrustumPlanes.From(result.projection * result.view);
        for (int side = 0; side < 4; side++)
            result.split.AddCullingPlane(planes[side]);
        result.split.AddCullingPlane(planes[5]);
        result.split.cullingSphere = sphere;
        result.split.texelSize = texel;
        return result;
    }

    /// <summary>
    /// The smallest sphere around the part of a view between two distances, whose centre lies on the line of sight. The
    /// corners lie <paramref name="nearCorner"/> and <paramref name="farCorner"/> away from that line.
    /// </summary>
    public static (float distance, float radius) SphereAroundSlice(float near, float far, float nearCorner, float farCorner)
    {
        float n = nearCorner * nearCorner;
        float f = farCorner * farCorner;
        float distance = far > near ? (far * far - near * near + f - n) / (2f * (far - near)) : near;
        distance = Math.Clamp(distance, near, MathF.Max(near, far));
        float toNear = (distance - near) * (distance - near) + n;
        float toFar = (far - distance) * (far - distance) + f;
        return (distance, MathF.Sqrt(MathF.Max(toNear, toFar)));
    }

    static float Near(float near, float range) => Math.Clamp(near, range * 1e-3f, range * 0.9f);

    static float Snap(float value, float step) => step > 0f ? MathF.Floor(value / step) * step : value;

    void CullByFrustum(in Matrix4x4 viewProjection)
    {
        var planes = FrustumPlanes.From(viewProjection);
        foreach (Plane plane in planes)
            split.AddCullingPlane(plane);
    }
}
