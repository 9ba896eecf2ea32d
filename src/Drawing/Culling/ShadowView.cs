namespace Engine.Rendering;

/// <summary>The view and projection of a light for one tile of its shadow map.</summary>
public struct ShadowView
{
    public Matrix4x4 view;
    public Matrix4x4 projection;
    public ShadowSplitData split;

    /// <summary>Returns the view of a spot light's entire cone.</summary>
    public static ShadowView Spot(Vector3 position, Quaternion rotation, float angle, float near, float range)
    {
        ShadowView result = default;
        result.view = Camera.CreateViewMatrix(position, rotation);
        result.projection = Matrix4x4.Perspective(angle, 1f, ClampNearPlane(near, range), range);
        result.CullByFrustum(result.projection * result.view);
        return result;
    }

    /// <summary>
    /// Returns the view for one face of the cube around a point light. The field of view is enlarged by
    /// <paramref name="extraAngle"/> degrees, so that filtering does not sample beyond the edge. As in a cubemap, the image is
    /// upside down; to render into a 2D tile, negate the second row of the view matrix.
    /// </summary>
    public static ShadowView PointFace(Vector3 position, CubemapFace face, float extraAngle, float near, float range)
    {
        ShadowView result = default;
        result.view = Camera.CreateViewMatrix(position, Camera.GetFaceRotation(face));
        result.projection = Matrix4x4.Perspective(90f + extraAngle, 1f, ClampNearPlane(near, range), range);
        result.CullByFrustum(result.projection * result.view);
        result.view.SetRow(1, result.view.GetRow(1) * -1f);
        return result;
    }

    /// <summary>
    /// Returns an orthographic view along a directional light that covers a sphere. The view moves in steps of whole texels, so
    /// that shadows do not flicker when the camera moves. All casters on the light's side of the sphere are drawn, but those
    /// farther than <paramref name="depthToLight"/> from the center are flattened onto the near plane.
    /// </summary>
    public static ShadowView Directional(Vector4 sphere, Quaternion rotation, int resolution, float depthToLight)
    {
        float radius = sphere.w;
        float texelSize = 2f * radius / Math.Max(resolution, 1);
        Vector3 right = rotation * Vector3.right;
        Vector3 up = rotation * Vector3.up;
        Vector3 forward = rotation * Vector3.forward;
        Vector3 center = sphere;
        Vector3 position =
            right * Snap(Vector3.Dot(center, right), texelSize)
            + up * Snap(Vector3.Dot(center, up), texelSize)
            + forward * (Vector3.Dot(center, forward) - depthToLight);

        ShadowView result = default;
        result.view = Camera.CreateViewMatrix(position, rotation);
        result.projection = Matrix4x4.Ortho(-radius, radius, -radius, radius, 0f, depthToLight + radius);
        var planes = FrustumPlanes.From(result.projection * result.view);
        for (int side = 0; side < 4; side++)
            result.split.AddCullingPlane(planes[side]);
        result.split.AddCullingPlane(planes[5]);
        result.split.cullingSphere = sphere;
        result.split.texelSize = texelSize;
        return result;
    }

    /// <summary>
    /// Calculates the smallest sphere around a section of the view frustum between two distances, with its center on the view
    /// axis. <paramref name="nearCorner"/> and <paramref name="farCorner"/> are the distances of the section's corners from that
    /// axis.
    /// </summary>
    public static (float distance, float radius) GetSliceSphere(float near, float far, float nearCorner, float farCorner)
    {
        float n = nearCorner * nearCorner;
        float f = farCorner * farCorner;
        float distance = far > near ? (far * far - near * near + f - n) / (2f * (far - near)) : near;
        distance = Math.Clamp(distance, near, MathF.Max(near, far));
        float squaredNearRadius = (distance - near) * (distance - near) + n;
        float squaredFarRadius = (far - distance) * (far - distance) + f;
        return (distance, MathF.Sqrt(MathF.Max(squaredNearRadius, squaredFarRadius)));
    }

    static float ClampNearPlane(float near, float range) => Math.Clamp(near, range * 1e-3f, range * 0.9f);

    static float Snap(float value, float step) => step > 0f ? MathF.Floor(value / step) * step : value;

    void CullByFrustum(in Matrix4x4 viewProjection)
    {
        var planes = FrustumPlanes.From(viewProjection);
        foreach (Plane plane in planes)
            split.AddCullingPlane(plane);
    }
}
