/*
 * Records shader globals into a command buffer that the caller supplies, so the values reach later
 * draws only when that buffer is executed. SetView writes what follows from the camera's matrices,
 * clip distances and target size, and SetCommonValues adds clip planes, billboard axes, ambient
 * light and reflections. Both read the camera at the time of the call, so they must run again
 * after it moves or its projection changes. The class keeps no state except the shader property
 * IDs.
 */
namespace Engine.Rendering;

/// <summary>
/// Sets the global shader values that describe a camera: the values of Camera.glsl that do not depend on the pipeline, and the
/// ambient light and reflections of Environment.glsl.
/// </summary>
static class CameraProperties
{
    static readonly int projectionParams = Shader.PropertyToID("_ProjectionParams");
    static readonly int zBufferParams = Shader.PropertyToID("_ZBufferParams");
    static readonly int screenParams = Shader.PropertyToID("_ScreenParams");
    static readonly int screenSize = Shader.PropertyToID("_ScreenSize");
    static readonly int ambientProbe = Shader.PropertyToID("_AmbientProbe");
    static readonly int reflectionCubemap = Shader.PropertyToID("_ReflectionCube");
    static readonly int reflectionParams = Shader.PropertyToID("_ReflectionParams");

    /// <summary>Sets the position, matrices, near and far distances and target size of the camera.</summary>
    public static void SetView(CommandBuffer commands, Camera camera)
    {
        Matrix4x4 view = camera.worldToCameraMatrix;
        Matrix4x4 projection = camera.projectionMatrix;
        commands.SetGlobalVector(BuiltinProperties.CameraPosition, camera.transform.position);
        commands.SetViewProjection(view, projection);
        commands.SetGlobalMatrix(BuiltinProperties.InverseViewMatrix, view.inverse);
        commands.SetGlobalMatrix(BuiltinProperties.InverseProjectionMatrix, projection.inverse);
        commands.SetGlobalMatrix(BuiltinProperties.InverseViewProjectionMatrix, (projection * view).inverse);
        commands.SetGlobalMatrix(BuiltinProperties.CameraProjectionMatrix, projection);
        // The view matrix looks along -z. Negating its z row makes the depth positive in front of
        // the camera: a point 5 units ahead has z = -5 in view and z = 5 here.
        Matrix4x4 worldToCamera = Matrix4x4.Scale(new(1f, 1f, -1f)) * view;
        commands.SetGlobalMatrix(BuiltinProperties.WorldToCameraMatrix, worldToCamera);
        commands.SetGlobalMatrix(BuiltinProperties.CameraToWorldMatrix, worldToCamera.inverse);

        float near = camera.nearClipPlane;
        float far = camera.farClipPlane;
        float width = camera.pixelWidth;
        float height = camera.pixelHeight;
        // An orthographic camera may have a near distance of 0 or less, so the ratio falls back to
        // 0 instead of dividing by it.
        float ratio = near > 0f ? far / near : 0f;
        commands.SetGlobalVector(projectionParams, new(1f, near, far, 1f / far));
        // For a perspective depth d from 0 at the near plane to 1 at the far plane, 1 / (x * d +
        // y) is the distance as a fraction of far. With near 0.3 and far 1000, y is about 3333, so
        // d = 0 gives 0.0003 and d = 1 gives 1. The components z and w are x and y divided by far,
        // which yields the distance itself.
        commands.SetGlobalVector(zBufferParams, new(1f - ratio, ratio, (1f - ratio) / far, ratio / far));
        commands.SetGlobalVector(screenParams, new(width, height, 1f + 1f / width, 1f + 1f / height));
        commands.SetGlobalVector(screenSize, new(width, height, 1f / width, 1f / height));
        commands.SetGlobalVector(
            BuiltinProperties.OrthoParams,
            new(camera.orthographicSize * camera.aspect, camera.orthographicSize, 0f, camera.orthographic ? 1f : 0f)
        );
    }

    /// <summary>
    /// Sets the values that are independent of the target size and of changes that the pipeline makes to the projection.
    /// </summary>
    public static void SetCommonValues(CommandBuffer commands, Camera camera)
    {
        Matrix4x4 projection = camera.projectionMatrix;
        commands.SetGlobalMatrix(BuiltinProperties.InverseCameraProjectionMatrix, projection.inverse);
        SetClipPlanes(commands, projection * camera.worldToCameraMatrix);
        commands.SetGlobalVector(BuiltinProperties.BillboardNormal, -camera.transform.forward);
        commands.SetGlobalVector(BuiltinProperties.BillboardTangent, camera.transform.right);
        SetEnvironment(commands);
        ReflectionBoxes.Set(commands, camera.transform.position);
    }

    /// <summary>
    /// Packs each frustum plane into one vector, with the normal in xyz and the distance in w.
    /// </summary>
    static void SetClipPlanes(CommandBuffer commands, in Matrix4x4 viewProjection)
    {
        Span<Vector4> planes = stackalloc Vector4[6];
        var frustum = FrustumPlanes.From(viewProjection);
        for (int i = 0; i < planes.Length; i++)
            planes[i] = new(frustum[i].normal, frustum[i].distance);
        commands.SetGlobalVectorArray(BuiltinProperties.CameraWorldClipPlanes, planes);
    }

    static void SetEnvironment(CommandBuffer commands)
    {
        Span<Vector4> coefficients = stackalloc Vector4[9];
        SceneLighting.ambientProbe.CopyTo(coefficients);
        commands.SetGlobalVectorArray(ambientProbe, coefficients);
        // The ambient colors are converted to linear values before they are set.
        commands.SetGlobalColor(BuiltinProperties.AmbientSkyColor, SceneLighting.ambientLight.linear);
        commands.SetGlobalColor(BuiltinProperties.AmbientEquatorColor, SceneLighting.ambientEquatorColor.linear);
        commands.SetGlobalColor(BuiltinProperties.AmbientGroundColor, SceneLighting.ambientGroundColor.linear);
        // Without a current probe, or if its texture does not exist, the ambient cubemap takes
        // over, so the mipmap count below always comes from the texture that is bound.
        Texture? cubemap = ReflectionProbe.Current?.texture;
        if (!cubemap.Exists())
            cubemap = AmbientCubemap.Texture;
        // Without a probe the factor is 1, which leaves only the scene's reflection intensity.
        float intensity = SceneLighting.reflectionIntensity * (ReflectionProbe.Current?.intensity ?? 1f);
        commands.SetGlobalTexture(reflectionCubemap, cubemap);
        commands.SetGlobalVector(reflectionParams, new(intensity, cubemap.mipmapCount, 0f, 0f));
    }
}
