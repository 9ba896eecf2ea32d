namespace Engine.Rendering;

// What lights need to draw their shadow maps. A light is named by its place among the visible lights.
public sealed partial class CullingResults
{
    /// <summary>A resolution at which a view's moves in whole texels do not count.</summary>
    const int FineSteps = 1 << 16;

    /// <summary>
    /// How many times its radius a cascade reaches towards the light. The glass that colours it has to lie within; solid things cast
    /// their shadows from anywhere.
    /// </summary>
    const float Reach = 8f;

    /// <summary>Whether anything casts a shadow in this light and into the picture.</summary>
    public bool HasShadowCasters(int lightIndex)
    {
        if (!TryGetShadowLight(lightIndex, out VisibleLight light))
            return false;
        ShadowSplitData space = SpaceOfCasters(light);
        return RendererTable.Bounds.AnyCaster(space.cullingPlanes);
    }

    /// <summary>
    /// The view for one of up to four cascades, which share the shadow distance: each ends at its ratio of it, the last one
    /// at its end.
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
        ReadOnlySpan<float> ends = [0f, splitRatios.x, splitRatios.y, splitRatios.z];
        float from = MathF.Max(parameters.NearDistance, ends[cascade] * parameters.shadowDistance);
        // One that ends before the view begins has next to nothing to show, but those behind it have.
        float to = MathF.Max(from, (cascade == cascadeCount - 1 ? 1f : ends[cascade + 1]) * parameters.shadowDistance);

        Vector4 sphere = SphereAround(from, to);
        Quaternion rotation = light.localToWorldMatrix.rotation;
        shadow = ShadowView.Directional(sphere, rotation, resolution, sphere.w * Reach + nearPlaneOffset);
        return true;
    }

    public bool ComputeSpotShadowMatrices(int lightIndex, out ShadowView shadow)
    {
        shadow = default;
        if (!TryGetShadowLight(lightIndex, out VisibleLight light) || light.lightType != LightType.Spot)
            return false;
        Matrix4x4 pose = light.localToWorldMatrix;
        shadow = ShadowView.Spot(pose.GetColumn(3), pose.rotation, light.spotAngle, light.light!.shadowNearPlane, light.range);
        return true;
    }

    /// <summary>The view of one side of the cube around a point light; see <see cref="ShadowView.PointFace"/>.</summary>
    public bool ComputePointShadowMatrices(int lightIndex, CubemapFace face, float fovBias, out ShadowView shadow)
    {
        shadow = default;
        if (!TryGetShadowLight(lightIndex, out VisibleLight light) || light.lightType != LightType.Point)
            return false;
        Vector3 place = light.localToWorldMatrix.GetColumn(3);
        shadow = ShadowView.PointFace(place, face, fovBias, light.light!.shadowNearPlane, light.range);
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

    ShadowSplitData SpaceOfCasters(in VisibleLight light)
    {
        if (light.lightType == LightType.Directional)
        {
            Vector4 sphere = SphereAround(parameters.NearDistance, parameters.shadowDistance);
            return ShadowView.Directional(sphere, light.localToWorldMatrix.rotation, FineSteps, sphere.w).split;
        }
        Vector3 place = light.localToWorldMatrix.GetColumn(3);
        ShadowSplitData around = default;
        foreach (Plane side in FrustumPlanes.Around(new(place, Vector3.one * (2f * light.range))))
            around.AddCullingPlane(side);
        return around;
    }

    /// <summary>Centre and radius of the sphere around the part of the view between two distances.</summary>
    Vector4 SphereAround(float near, float far)
    {
        ref readonly Matrix4x4 p = ref parameters.projectionMatrix;
        float slope = MathF.Sqrt(1f / (p.m00 * p.m00) + 1f / (p.m11 * p.m11));
        var (distance, radius) = ShadowView.SphereAroundSlice(
            near,
            far,
            slope * (p.m33 - p.m32 * near),
            slope * (p.m33 - p.m32 * far)
        );
        Vector3 back = parameters.viewMatrix.GetRow(2);
        return new(parameters.Eye - back * distance, radius);
    }
}
