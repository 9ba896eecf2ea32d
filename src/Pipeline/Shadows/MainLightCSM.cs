using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// The shadow map of the main light: up to four cascades, each a tile of one texture, the nearer ones finer. Its values are
/// those of the camera whose frame is being made.
/// </summary>
public static partial class MainLightCSM
{
    public const int k_MaxCascades = 4;
    public const int k_ShadowmapBufferBits = 16;

    // One more than there are cascades: where no shadow is.
    static readonly Matrix4x4[] m_MainLightShadowMatrices = new Matrix4x4[k_MaxCascades + 1];
    static int m_ShadowCasterCascadesCount;
    static float m_MaxShadowDistanceSq;
    static float m_CascadeBorder;

    public static int renderTargetWidth { get; private set; }
    public static int renderTargetHeight { get; private set; }

    /// <summary>One for each cascade; those that are not used are empty.</summary>
    public static ShadowSliceData[] shadowSliceData { get; } = new ShadowSliceData[k_MaxCascades];

    /// <summary>The camera whose passes are being added or drawn has a shadow map.</summary>
    public static bool isCreate { get; set; }

    /// <summary>Lays out the cascades for a frame; false when the main light casts no shadow in it.</summary>
    public static bool InitFeature(NBRPRenderGraph graph)
    {
        NBRPRenderingData frame = graph.FrameData;
        NBRPShadowConfig settings = frame.shadowData.settings;
        int light = frame.lightData.mainLightIndex;
        bool hasCasters =
            frame.shadowData.supportsMainLightShadows
            && HasReceivers(graph)
            && light >= 0
            && frame.lightData.visibleLights[light].light is { shadows: not LightShadows.None }
            && frame.cullResult.HasShadowCasters(light);
        if (!hasCasters)
            return false;

        int count = Math.Clamp(settings.mainLightShadowCascadesCount, 1, k_MaxCascades);
        renderTargetWidth = frame.shadowData.mainLightShadowmapWidth;
        renderTargetHeight = count == 2 ? (renderTargetWidth + 1) / 2 : frame.shadowData.mainLightShadowmapHeight;
        int resolution = NBRPShadowUtils.GetMaxTileResolutionInAtlas(renderTargetWidth, renderTargetHeight, count);
        shadowSliceData.AsSpan().Clear();
        for (int i = 0; i < count; i++)
            if (!FindCascade(frame, i, count, resolution, out shadowSliceData[i]))
                return false;
        m_ShadowCasterCascadesCount = count;
        float distance = MathF.Min(frame.shadowData.maxShadowDistance, frame.cameraData.camera.farClipPlane);
        m_MaxShadowDistanceSq = distance * distance;
        m_CascadeBorder = settings.mainLightShadowCascadeBorder;
        return true;
    }

    /// <summary>The cascades of this frame.</summary>
    internal static Span<ShadowSliceData> Cascades => shadowSliceData.AsSpan(0, m_ShadowCasterCascadesCount);

    /// <summary>Draws the casters on the layers into all cascades and tells lit shaders where to find them.</summary>
    /// <param name="isKept">The map is kept for later frames, so what others draw in every frame has no place there.</param>
    public static void RenderMainLightCascadeShadowmap(PassRenderContext ctx, LayerMask mask, bool isKept) =>
        RenderMainLightCascadeShadowmap(ctx, mask, isKept, null);

    /// <summary>The same for what moves and the whole nearest cascade, or else for what stands still in the cascades whose turn it is.</summary>
    internal static void RenderInTurn(PassRenderContext ctx, bool onlyMoving) =>
        RenderMainLightCascadeShadowmap(
            ctx,
            LayerMask.All,
            isKept: !onlyMoving,
            ctx.graph.FrameData.shadowData.cascadesInTurn,
            onlyMoving
        );

    static void RenderMainLightCascadeShadowmap(
        PassRenderContext ctx,
        LayerMask mask,
        bool isKept,
        CascadesInTurn? turns,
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
        Vector3 sunlight = light.localToWorldMatrix.GetColumn(2);
        // At the frame's end another camera may have left its own cascades here.
        ReadOnlySpan<ShadowSliceData> cascades = turns is null ? Cascades : turns.Cascades;
        for (int i = 0; i < cascades.Length; i++)
        {
            ref readonly ShadowSliceData slice = ref cascades[i];
            if (!onlyMoving && turns?.IsDue(i) == false)
                continue;
            // The nearest is drawn whole.
            settings.onlyMoving = onlyMoving && i > 0;
            if (!settings.onlyMoving && turns is not null)
                ctx.cmd.ClearDepth(new(slice.offsetX, slice.offsetY, slice.resolution, slice.resolution));
            settings.restingFrames = turns is null || i == 0 ? 0 : turns.RestingFrames(i);
            settings.splitData = WithoutUnseen(
                slice,
                frame.cameraData,
                sunlight,
                turns is null || onlyMoving || i == 0 ? 0f : CascadesInTurn.MarginOf(slice)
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
            NBRPShadowUtils.RenderShadowSlice(ctx, slice, settings, isKept);
        }
        // What moves is drawn last.
        if (turns is not null && !onlyMoving)
            return;
        bool isSoft = frame.shadowData.supportsSoftShadows && light.light!.shadows == LightShadows.Soft;
        frame.shadowData.isKeywordSoftShadowsEnabled = isSoft;
        SetupMainLightShadowReceiverConstants(ctx.cmd, light, isSoft);
    }

    /// <summary>
    /// Leaves out casters beside the picture that throw their shadows beside it too: behind those of its sides that the light does not
    /// pass on its way in.
    /// </summary>
    static ShadowSplitData WithoutUnseen(in ShadowSliceData slice, CameraData camera, Vector3 lightWay, float margin)
    {
        // Soft shadows reach some texels further.
        margin += 4f * 2f * slice.splitData.cullingSphere.w / slice.resolution;
        ShadowSplitData split = slice.splitData;
        var sides = FrustumPlanes.From(camera.NoJitterProjectMatrix * camera.ViewMatrix);
        foreach (Plane side in sides)
            if (Vector3.Dot(side.normal, lightWay) <= 0f)
                split.AddCullingPlane(new(side.normal, side.distance + margin));
        return split;
    }

    /// <summary>Without objects in the picture there is nothing to be in the shadow, unless the air is lit.</summary>
    static bool HasReceivers(NBRPRenderGraph graph) =>
        graph.FrameData.cullResult.lightIndexCount > 0
        || graph.GetActiveRenderFeature<RenderFeatureExponentialHeightFog>() is { HasVolumetricFog: true };

    static bool FindCascade(NBRPRenderingData frame, int cascade, int count, int resolution, out ShadowSliceData slice)
    {
        slice = default;
        int light = frame.lightData.mainLightIndex;
        bool isFound = frame.cullResult.ComputeDirectionalShadowMatrices(
            light,
            cascade,
            count,
            SplitsOf(frame.shadowData),
            resolution,
            frame.lightData.visibleLights[light].light!.shadowNearPlane,
            out ShadowView view
        );
        // Two in a row, unless the texture is too low for a second row or too narrow for a second column.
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
        return isFound;
    }

    /// <summary>Where cascades end. Settings that still have the split for one cascade get the usual one for their number.</summary>
    static Vector3 SplitsOf(ShadowData data)
    {
        Vector3 own = data.settings.mainLightShadowCascadesSplit;
        return data.mainLightShadowCascadesCount > 1 && own == Vector3.right ? data.mainLightShadowCascadesSplit : own;
    }
}
