using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// The cascaded shadow map of the main light. It has up to four cascades, each in one tile of a texture. Near cascades have a
/// higher resolution. The values belong to the camera that is being rendered.
/// </summary>
public static partial class MainLightCSM
{
    public const int k_MaxCascades = 4;
    public const int k_ShadowmapBufferBits = 16;

    // One more matrix than cascades: the last one is used for positions without shadows.
    static readonly Matrix4x4[] mainLightShadowMatrices = new Matrix4x4[k_MaxCascades + 1];
    static int shadowCasterCascadesCount;
    static float maxShadowDistanceSq;
    static float cascadeBorder;

    public static int renderTargetWidth { get; private set; }
    public static int renderTargetHeight { get; private set; }

    /// <summary>Gets the data of all cascades. The elements of unused cascades are empty.</summary>
    public static ShadowSliceData[] shadowSliceData { get; } = new ShadowSliceData[k_MaxCascades];

    /// <summary>Gets or sets whether the camera that is being rendered has a shadow map.</summary>
    public static bool isCreate { get; set; }

    /// <summary>Calculates the cascades for a frame. Returns false if the main light casts no shadow in it.</summary>
    public static bool InitFeature(NBRPRenderGraph graph)
    {
        NBRPRenderingData frame = graph.FrameData;
        NBRPShadowConfig settings = frame.shadowData.settings;
        int lightIndex = frame.lightData.mainLightIndex;
        bool hasCasters =
            frame.shadowData.supportsMainLightShadows
            && HasReceivers(graph)
            && lightIndex >= 0
            && frame.lightData.visibleLights[lightIndex].light is { shadows: not LightShadows.None }
            && frame.cullResult.HasShadowCasters(lightIndex);
        if (!hasCasters)
            return false;

        int count = Math.Clamp(settings.mainLightShadowCascadesCount, 1, k_MaxCascades);
        renderTargetWidth = frame.shadowData.mainLightShadowmapWidth;
        renderTargetHeight = count == 2 ? (renderTargetWidth + 1) / 2 : frame.shadowData.mainLightShadowmapHeight;
        int resolution = NBRPShadowUtils.GetMaxTileResolutionInAtlas(renderTargetWidth, renderTargetHeight, count);
        shadowSliceData.AsSpan().Clear();
        for (int i = 0; i < count; i++)
            if (!TryCreateCascade(frame, i, count, resolution, out shadowSliceData[i]))
                return false;
        shadowCasterCascadesCount = count;
        float distance = MathF.Min(frame.shadowData.maxShadowDistance, frame.cameraData.camera.farClipPlane);
        maxShadowDistanceSq = distance * distance;
        cascadeBorder = settings.mainLightShadowCascadeBorder;
        return true;
    }

    /// <summary>Gets the cascades that are used in this frame.</summary>
    internal static Span<ShadowSliceData> Cascades => shadowSliceData.AsSpan(0, shadowCasterCascadesCount);

    /// <summary>
    /// Draws the shadow casters on the given layers to all cascades, and sets the shader parameters for reading them.
    /// </summary>
    /// <param name="isStored">
    /// Whether the shadow map is stored for later frames. If so, casters that listeners draw in each frame are excluded.
    /// </param>
    public static void RenderMainLightCascadeShadowmap(PassRenderContext ctx, LayerMask mask, bool isStored) =>
        RenderMainLightCascadeShadowmap(ctx, mask, isStored, null);

    /// <summary>
    /// Draws the cascades if they are updated alternately. With <paramref name="onlyMoving"/>, draws the moving objects to all
    /// cascades and everything to the nearest one. Otherwise, draws the static objects to the cascades that must be updated.
    /// </summary>
    internal static void RenderAlternating(PassRenderContext ctx, bool onlyMoving) =>
        RenderMainLightCascadeShadowmap(
            ctx,
            LayerMask.All,
            isStored: !onlyMoving,
            ctx.graph.FrameData.shadowData.alternatingCascades,
            onlyMoving
        );

    static void RenderMainLightCascadeShadowmap(
        PassRenderContext ctx,
        LayerMask mask,
        bool isStored,
        AlternatingCascades? alternating,
        bool onlyMoving = false
    )
    {
        NBRPRenderingData frame = ctx.graph.FrameData;
        int lightIndex = frame.lightData.mainLightIndex;
        VisibleLight light = frame.lightData.visibleLights[lightIndex];
        var settings = new ShadowDrawingSettings(frame.cullResult, lightIndex)
        {
            layerMask = mask,
            useRenderingLayerMaskTest = frame.lightData.supportsLightLayers,
            renderingLayerMask = frame.shadowData.casterLayers[lightIndex],
        };
        Vector3 lightDirection = light.localToWorldMatrix.GetColumn(2);
        // At the end of the frame, the shared data may contain the cascades of another camera.
        ReadOnlySpan<ShadowSliceData> cascades = alternating is null ? Cascades : alternating.Cascades;
        for (int i = 0; i < cascades.Length; i++)
        {
            ref readonly ShadowSliceData slice = ref cascades[i];
            if (!onlyMoving && alternating?.NeedsUpdate(i) == false)
                continue;
            // The nearest cascade stores no static objects, so draw everything to it.
            settings.onlyMoving = onlyMoving && i > 0;
            if (!settings.onlyMoving && alternating is not null)
                ctx.cmd.ClearDepth(new(slice.offsetX, slice.offsetY, slice.resolution, slice.resolution));
            settings.staticAfterFrames = alternating is null || i == 0 ? 0 : alternating.GetStaticAfterFrames(i);
            settings.splitData = AddViewCullingPlanes(
                slice,
                frame.cameraData,
                lightDirection,
                alternating is null || onlyMoving || i == 0 ? 0f : AlternatingCascades.GetCullingMargin(slice)
            );
            Vector4 bias = NBRPShadowUtils.GetShadowBias(
                light,
                lightIndex,
                frame.shadowData,
                slice.projectionMatrix,
                slice.resolution
            );
            NBRPShadowUtils.SetupShadowCasterConstantBuffer(ctx.cmd, light, bias);
            ctx.cmd.DisableKeyword(NBRPShaderKeywords.CastingPunctualLightShadow);
            NBRPShadowUtils.RenderShadowSlice(ctx, slice, settings, isStored);
        }
        // Moving objects are drawn last, so the shader parameters are set then.
        if (alternating is not null && !onlyMoving)
            return;
        bool isSoft = frame.shadowData.supportsSoftShadows && light.light!.shadows == LightShadows.Soft;
        frame.shadowData.isKeywordSoftShadowsEnabled = isSoft;
        SetupMainLightShadowReceiverConstants(ctx.cmd, light, isSoft);
    }

    /// <summary>Adds planes that cull shadow casters outside the view frustum whose shadows cannot fall into it.</summary>
    static ShadowSplitData AddViewCullingPlanes(in ShadowSliceData slice, CameraData camera, Vector3 lightDirection, float margin)
    {
        // Soft shadows sample texels in a larger area.
        margin += 4f * 2f * slice.splitData.cullingSphere.w / slice.resolution;
        ShadowSplitData split = slice.splitData;
        var sides = FrustumPlanes.From(camera.NoJitterProjectMatrix * camera.ViewMatrix);
        foreach (Plane side in sides)
            if (Vector3.Dot(side.normal, lightDirection) <= 0f)
                split.AddCullingPlane(new(side.normal, side.distance + margin));
        return split;
    }

    /// <summary>Returns whether anything can receive shadows: a visible lit object or volumetric fog.</summary>
    static bool HasReceivers(NBRPRenderGraph graph) =>
        graph.FrameData.cullResult.lightIndexCount > 0
        || graph.GetActiveRenderFeature<RenderFeatureExponentialHeightFog>() is { HasVolumetricFog: true };

    static bool TryCreateCascade(NBRPRenderingData frame, int cascade, int count, int resolution, out ShadowSliceData slice)
    {
        slice = default;
        int lightIndex = frame.lightData.mainLightIndex;
        bool isValid = frame.cullResult.ComputeDirectionalShadowMatrices(
            lightIndex,
            cascade,
            count,
            GetSplits(frame.shadowData),
            resolution,
            frame.lightData.visibleLights[lightIndex].light!.shadowNearPlane,
            out ShadowView view
        );
        // Arrange the tiles in two columns, unless the texture has no space for a second row or a second column.
        int columns = renderTargetWidth / resolution;
        if (2 * resolution <= renderTargetHeight)
            columns = Math.Min(columns, 2);
        slice.offsetX = cascade % columns * resolution;
        slice.offsetY = cascade / columns * resolution;
        slice.resolution = resolution;
        slice.viewMatrix = view.view;
        slice.projectionMatrix = view.projection;
        slice.splitData = view.split;
        slice.shadowTransform = NBRPShadowUtils.GetShadowTransform(view.projection, view.view);
        if (resolution != renderTargetWidth || resolution != renderTargetHeight)
            NBRPShadowUtils.ApplySliceTransform(ref slice, renderTargetWidth, renderTargetHeight);
        return isValid;
    }

    /// <summary>
    /// Returns the end of each cascade as a fraction of the shadow distance. If the settings contain the split for a single
    /// cascade, the default split for the number of cascades is used.
    /// </summary>
    static Vector3 GetSplits(ShadowData data)
    {
        Vector3 configuredSplits = data.settings.mainLightShadowCascadesSplit;
        return data.mainLightShadowCascadesCount > 1 && configuredSplits == Vector3.right
            ? data.mainLightShadowCascadesSplit
            : configuredSplits;
    }
}
