namespace Engine.Rendering;

// The views for shadow maps. A light is identified by its index in the list of visible lights.
public sealed partial class CullingResults
{
    /// <summary>A shadow map resolution that is so high that snapping the view to texels has no effect.</summary>
    const int UnsnappedResolution = 1 << 16;

    /// <summary>
    /// The distance from a cascade's center to the near plane of its view, in multiples of the cascade's radius. Transparent
    /// objects only color the light within this distance; opaque objects cast shadows from any distance.
    /// </summary>
    const float CasterDistanceFactor = 8f;

    /// <summary>Returns whether any object may cast a shadow from a light into the view.</summary>
    public bool HasShadowCasters(int lightIndex)
    {
        if (!TryGetShadowLight(lightIndex, out VisibleLight light))
            return false;
        ShadowSplitData volume = GetCasterVolume(light);
        return RendererTable.Bounds.HasCaster(volume.cullingPlanes);
    }

    /// <summary>
    /// Calculates the view for one of up to four cascades. Each cascade ends at its ratio of the shadow distance, and the last
    /// one at the full distance. Returns false if the light cannot cast such shadows.
    /// </summary>
    public bool ComputeDirectionalShadowMatrices(
        int lightIndex,
        int cascade,
        int cascadeCount,
        Vector3 splitRatios,
        int resolution,
        float nearPlaneOffset,
        out ShadowView shadow
    )
    {
        shadow = default;
        if (!TryGetShadowLight(lightIndex, out VisibleLight light) || light.lightType != LightType.Directional)
            return false;
        if (parameters.shadowDistance <= parameters.NearDistance)
            return false;
        ReadOnlySpan<float> cascadeEnds = [0f, splitRatios.x, splitRatios.y, splitRatios.z];
        float near = MathF.Max(parameters.NearDistance, cascadeEnds[cascade] * parameters.shadowDistance);
        // A cascade that ends before the near plane is almost empty, but later cascades still need to be drawn.
        float far = MathF.Max(near, (cascade == cascadeCount - 1 ? 1f : cascadeEnds[cascade + 1]) * parameters.shadowDistance);

        Vector4 sphere = GetBoundingSphere(near, far);
        Quaternion rotation = light.localToWorldMatrix.rotation;
        shadow = ShadowView.Directional(sphere, rotation, resolution, sphere.w * CasterDistanceFactor + nearPlaneOffset);
        return true;
    }

    public bool ComputeSpotShadowMatrices(int lightIndex, out ShadowView shadow)
    {
        shadow = default;
        if (!TryGetShadowLight(lightIndex, out VisibleLight light) || light.lightType != LightType.Spot)
            return false;
        Matrix4x4 matrix = light.localToWorldMatrix;
        shadow = ShadowView.Spot(
            matrix.GetColumn(3),
            matrix.rotation,
            light.spotAngle,
            light.light!.shadowNearPlane,
            light.range
        );
        return true;
    }

    /// <summary>
    /// Calculates the view for one face of the cube around a point light. See <see cref="ShadowView.PointFace"/>.
    /// </summary>
    public bool ComputePointShadowMatrices(int lightIndex, CubemapFace face, float fovBias, out ShadowView shadow)
    {
        shadow = default;
        if (!TryGetShadowLight(lightIndex, out VisibleLight light) || light.lightType != LightType.Point)
            return false;
        Vector3 position = light.localToWorldMatrix.GetColumn(3);
        shadow = ShadowView.PointFace(position, face, fovBias, light.light!.shadowNearPlane, light.range);
        return true;
    }

    bool TryGetShadowLight(int lightIndex, out VisibleLight light)
    {
        light = default;
        if ((parameters.cullingOptions & CullingOptions.ShadowCasters) == 0 || (uint)lightIndex >= (uint)visibleLights.Count)
            return false;
        light = visibleLights[lightIndex];
        return light.light.Exists();
    }

    ShadowSplitData GetCasterVolume(in VisibleLight light)
    {
        if (light.lightType == LightType.Directional)
        {
            Vector4 sphere = GetBoundingSphere(parameters.NearDistance, parameters.shadowDistance);
            return ShadowView.Directional(sphere, light.localToWorldMatrix.rotation, UnsnappedResolution, sphere.w).split;
        }
        Vector3 position = light.localToWorldMatrix.GetColumn(3);
        ShadowSplitData volume = default;
        foreach (Plane plane in FrustumPlanes.FromBounds(new(position, Vector3.one * (2f * light.range))))
            volume.AddCullingPlane(plane);
        return volume;
    }

    /// <summary>Returns the center and radius of the sphere around the part of the view between two distances.</summary>
    Vector4 GetBoundingSphere(float near, float far)
    {
        ref readonly Matrix4x4 p = ref parameters.projectionMatrix;
        float slope = MathF.Sqrt(1f / (p.m00 * p.m00) + 1f / (p.m11 * p.m11));
        var (distance, radius) = ShadowView.GetSliceSphere(
            near,
            far,
            slope * (p.m33 - p.m32 * near),
            slope * (p.m33 - p.m32 * far)
        );
        Vector3 back = parameters.viewMatrix.GetRow(2);
        return new(parameters.CameraPosition - back * distance, radius);
    }
}
