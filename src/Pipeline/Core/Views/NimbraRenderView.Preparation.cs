/*
 * Fills the view's persistent renderData with the camera, light and shadow data of one frame
 * before the render graph runs. Render calls PrepareRenderingData first and skips the graph when
 * it returns false. Culling comes first because lights and shadows are built from its result;
 * camera data follows, then lights, then shadows, which read both. Because renderData outlives the
 * frame, it still holds the previous matrices, position and frame number, and each step must read
 * these before overwriting them. A renderConfig must be set, which holds from the constructor
 * until CleanUp.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Prepares the data of a frame before the render features are evaluated.
public sealed partial class NimbraRenderView
{
    /// <summary>
    /// Visible light indices then run from 0 to 65534. They fit the ushort arrays of
    /// DeferLightRenderData, and no offset can equal its marker for a missing light type, 65535.
    /// </summary>
    const int UnlimitedLights = 65535;
    /// <summary>
    /// Limits additionalLightsCount only; the list of visible lights keeps its full length.
    /// </summary>
    const int MaxAdditionalLights = 1000;

    // The render size of the previous frame. It is stored separately, because features can reduce the size in the camera data.
    (float, float) previousPixelSize;

    // The active scene of the previous frame.
    Scene? previousScene;

    /// <summary>
    /// Returns false when the camera yields no culling parameters. Nothing but the shared frame
    /// reference has changed in renderData by then.
    /// </summary>
    bool PrepareRenderingData(RenderContext context, Camera camera, int frameCount)
    {
        NBRPShadowConfig shadows = ShadowConfig.Of(renderConfig!);
        float shadowDistance = ShadowConfig.DistanceOf(shadows);
        if (!Cull(context, camera, shadowDistance))
            return false;
        // History counts as lost after a gap or a scene change. Rendered in frames 10 and 11, the
        // difference is 1 and history is kept; if culling fails in frame 11, frameCount stays 10
        // and frame 12 gives 2, a first frame. PrepareCameraData can still turn this to true.
        renderData.isFirstFrame = frameCount - renderData.frameCount > 1 || previousScene != SceneManager.activeScene;
        renderData.frameCount = frameCount;
        previousScene = SceneManager.activeScene;
        PrepareCameraData(camera);
        PrepareLightData(camera, renderData.cullResult, renderData.lightData);
        // Needs renderShadows from PrepareCameraData and the light list and main light index from
        // PrepareLightData, so it must stay after both.
        PrepareShadowData(renderData.addtionalCameraData, shadows, renderData.lightData, renderData.shadowData);
        // This is the configured distance, not the one that Cull limits to the far clip plane.
        renderData.shadowData.maxShadowDistance = shadowDistance;
        if (renderData.lightData.supportsLightCookie)
            PrepareLightCookies();
        return true;
    }

    /// <summary>
    /// Keeps the manager across frames and replaces it only when it does not match the current
    /// configuration. The old one is disposed first, since the view owns it and CleanUp releases
    /// only the latest.
    /// </summary>
    void PrepareLightCookies()
    {
        if (renderData.lightCookieManager?.Matches(renderConfig!) == true)
            return;
        renderData.lightCookieManager?.Dispose();
        renderData.lightCookieManager = new(renderConfig!);
    }

    bool Cull(RenderContext context, Camera camera, float maxShadowDistance)
    {
        if (!camera.TryGetCullingParameters(out CullingParameters parameters))
            return false;
        // Shadows beyond the far plane would not be seen: a far plane at 100 with a shadow
        // distance of 150 culls casters at 100.
        parameters.shadowDistance = MathF.Min(camera.farClipPlane, maxShadowDistance);
        parameters.coarseDistance = renderConfig!.m_CoarseDistance;
        // With no shadow distance there is nothing to cast into, so the search for casters is
        // dropped.
        if (Mathf.Approximately(parameters.shadowDistance, 0f))
            parameters.cullingOptions &= ~CullingOptions.ShadowCasters;
        // In the deferred path, only few objects need individual light lists.
        if (renderConfig!.m_RenderPath == NBRPRenderPath.Defer)
            parameters.cullingOptions &= ~CullingOptions.NeedsLighting;
        parameters.maximumVisibleLights =
            renderConfig!.m_RenderPath == NBRPRenderPath.Defer ? UnlimitedLights : DeviceUtils.GetForwardMaxLightCountSupported();
        renderData.cullResult = context.Cull(ref parameters);
        renderData.visibleLayerMasks = renderData.cullResult.visibleLayerMask;
        return true;
    }

    void PrepareCameraData(Camera camera)
    {
        NBRPRenderConfig config = renderConfig!;
        CameraData data = renderData.cameraData;
        data.camera = camera;
        // These two settings are static and shared by all cameras, so only the main camera may
        // write them.
        if (camera == Camera.main)
        {
            LandSurface.reachShare = config.m_LandReach;
            GraphicsSettings.blendsTextureLevels = config.m_BlendTextureLevels;
        }
        data.targetTexture = camera.targetTexture.Exists() ? camera.targetTexture : null;
        // The exception ends this camera's frame; RenderUpTo logs it and goes on with the next
        // camera.
        if (data.targetTexture is { graphicsFormat: GraphicsFormat.None })
            throw new InvalidOperationException(
                $"\"{data.targetTexture.name}\" has only a depth buffer, so the camera cannot render colors to it."
            );
        data.drawsOverOthers = NimbraRenderPipeline.DrawsOverOthers(camera);
        data.renderScale = NimbraRenderPipeline.IsGameCamera(camera) && !data.drawsOverOthers ? config.RenderScale : 1f;
        // At a scale of 0.75, 1281 pixels give 960.75 and become 960. The lower limit of 1 keeps
        // the aspect ratio from dividing by zero.
        var (width, height) = (ToPixels(camera.pixelWidth), ToPixels(camera.pixelHeight));
        // The frame is open only while its starter lets others draw, so this camera is joining it
        // and must match the size of the textures it draws into. A camera's own frame is still
        // closed here.
        if (renderData.sharedFrame is { IsOpen: true, Desc: var sharedDesc })
            (width, height) = (sharedDesc.width, sharedDesc.height);
        // The stored size starts at zero and a computed size is at least 1, so the first frame of
        // a view counts as a reset.
        data.pixelSizeReset = previousPixelSize != (width, height);
        (data.pixelWidth, data.pixelHeight) = previousPixelSize = (width, height);
        data.aspectRatio = width / height;

        Matrix4x4 view = camera.worldToCameraMatrix;
        Matrix4x4 projection = camera.projectionMatrix;
        // Until they are assigned below, ViewMatrix and NoJitterProjectMatrix hold the values of
        // the previous frame.
        bool isFirstFrame = renderData.isFirstFrame |=
            HasCameraJumped(data.ViewMatrix, projection * view) || HasProjectionChanged(data.NoJitterProjectMatrix, projection);
        // Without usable history the previous matrices equal the current ones, so comparing the
        // two shows no motion.
        data.PreViewMatrix = isFirstFrame ? view : data.ViewMatrix;
        data.PreProjectionMatrix = isFirstFrame ? projection : data.NoJitterProjectMatrix;
        Vector3 position = camera.transform.position;
        data.movement = isFirstFrame ? default : position - data.position;
        data.position = position;
        data.ViewMatrix = view;
        data.ProjectionMatrix = data.NoJitterProjectMatrix = projection;

        data.renderPathQuality = config.m_RenderPathQualtiy;
        data.isDirty = config.m_IsDity || isFirstFrame;
        data.needConvertBackBuffer = data.targetTexture is null && DeviceInfo.displayNeedsColorConversion;
        PrepareAdditionalData(camera);

        // Truncate as textures do, because shaders calculate screen positions with this size.
        float ToPixels(int size) => Math.Clamp(MathF.Truncate(size * data.renderScale), 1f, DeviceInfo.maxTextureSize);
    }

    /// <summary>
    /// Returns whether the camera has jumped: the point 10 m in front of its previous position is no longer visible.
    /// </summary>
    static bool HasCameraJumped(in Matrix4x4 lastView, in Matrix4x4 viewProjection)
    {
        // The camera looks along negative z in view space. The inverse of the last view takes the
        // point to world space, and the new matrices take it to clip space, where it is outside if
        // |x| or |y| exceeds w. With a 90° field of view, a turn of 50° gives x = 7.7 and w = 6.4,
        // a jump; 40° gives the reverse. A point behind a perspective camera has a negative w and
        // also counts.
        const float TestDistance = 10f;
        Vector4 clipPosition = viewProjection * (lastView.inverse * new Vector4(0f, 0f, -TestDistance, 1f));
        return MathF.Max(MathF.Abs(clipPosition.x), MathF.Abs(clipPosition.y)) > clipPosition.w;
    }

    /// <summary>Returns whether the projection has changed its aspect ratio or its type (perspective or orthographic).</summary>
    static bool HasProjectionChanged(in Matrix4x4 previous, in Matrix4x4 projection)
    {
        const float Tolerance = 0.01f;
        // Compares the ratio m00 / m11 of both matrices by cross-multiplying, so a zoom, which
        // scales both, is no change: (1, 2) to (2, 4) gives 4 and 4. From (1, 2) to (1, 1) gives 2
        // and 1, which is beyond the 1% tolerance.
        float product = previous.m11 * projection.m00;
        return previous.m32 != projection.m32
            || MathF.Abs(previous.m00 * projection.m11 - product) > Tolerance * MathF.Abs(product);
    }

    /// <summary>
    /// Runs at the end of PrepareCameraData, because it reads the final isFirstFrame,
    /// pixelSizeReset and drawsOverOthers.
    /// </summary>
    void PrepareAdditionalData(Camera camera)
    {
        AddtionlaCameraData data = renderData.addtionalCameraData;
        var component = camera.GetComponent<NimbraAdditionalCameraData>();
        // Both the component and the camera can specify a background color. The component takes precedence.
        bool isCameraColor =
            component?.backgroundType != BackgroundType.SolidColor && camera.clearFlags == CameraClearFlags.SolidColor;
        // If the camera clears to a solid color and the component asks for another type, the
        // result is a solid background in the camera's color. The component's own color is used
        // whenever isCameraColor is false.
        data.backgroundType = isCameraColor ? BackgroundType.SolidColor : component?.backgroundType ?? BackgroundType.Skybox;
        data.backgroundColor = isCameraColor || component is null ? camera.backgroundColor : component.backgroundColor;
        data.useStaticBackground = component is { useStaticBackground: true };
        // A background that was stored at another size, in another scene or at another position is unusable.
        data.hasStaticBackground &= data.useStaticBackground && !renderData.cameraData.pixelSizeReset && !renderData.isFirstFrame;
        // Only the camera that finishes the frame applies post effects.
        data.isEnablPostProcessing = component is { renderPostProcessing: true } && !renderData.cameraData.drawsOverOthers;
        // A camera that joins another camera's frame must not change the flag of the one that
        // finishes it.
        if (renderData.sharedFrame == OwnFrame)
            OwnFrame.HasPostEffects = data.isEnablPostProcessing && renderConfig!.m_PostEffectEnable;
        // A camera without the component renders shadows.
        data.renderShadows = component is not { renderShadows: false };
        if (component is null)
            return;
        data.cullingLayerMask = component.cullingLayerMask;
        data.volumeMask = component.volumeLayerMask;
    }

    void PrepareLightData(Camera camera, CullingResults cullingResults, LightData data)
    {
        NBRPRenderConfig config = renderConfig!;
        data.visibleLights = cullingResults.visibleLights;
        data.mainLightIndex = NBRPLightUtils.GetMainLightIndex(data.visibleLights);
        // The main light index is negative when there is none: five visible lights give four
        // additional ones with a main light, five without.
        int additionalCount = data.visibleLights.Count - (data.mainLightIndex >= 0 ? 1 : 0);
        data.additionalLightsCount = Math.Min(additionalCount, MaxAdditionalLights);
        data.maxPerObjectAdditionalLightsCount = Math.Min(
            DeviceUtils.GetForwardPerObjectMaxLightSupported(),
            config.m_ForwardPerObjectLightCount
        );
        data.reflectionProbeBlending = config.m_ReflectionProbeBlending;
        data.reflectionProbeBoxProjection = config.m_ReflectionProbeBoxProjection;
        data.supportsLightLayers = NBRPRenderUtils.SupportLightLayers(config);
        // Cameras other than game and VR cameras get light cookies even if the configuration
        // disables them.
        data.supportsLightCookie = config.m_EnableRealtimeLightCookie || !NimbraRenderPipeline.IsGameCamera(camera);
        data.originalIndices.Clear();
        // Starts as the identity mapping, so entry i is i for each visible light.
        for (int i = 0; i < data.visibleLights.Count; i++)
            data.originalIndices.Add(i);
    }

    static void PrepareShadowData(AddtionlaCameraData camera, NBRPShadowConfig settings, LightData lights, ShadowData data)
    {
        bool hasShadows = DeviceInfo.supportsShadows && camera.renderShadows;
        data.settings = settings;
        // These lists are reused between frames and run parallel to visibleLights, so each light
        // must add exactly one entry to each, whether or not it casts shadows.
        data.bias.Clear();
        data.resolution.Clear();
        data.casterLayers.Clear();
        bool hasAdditionalCasters = false;
        for (int i = 0; i < lights.visibleLights.Count; i++)
        {
            Light light = lights.visibleLights[i].light!;
            hasAdditionalCasters |= i != lights.mainLightIndex && light.shadows != LightShadows.None;
            var additionalData = light.GetComponent<NimbraAdditionalLightData>();
            // The light's own bias applies only if its component opts out of the pipeline
            // settings; a light without the component uses the pipeline's.
            data.bias.Add(
                additionalData is { usePipelineSettings: false }
                    ? new(light.shadowBias, light.shadowNormalBias, 0f, 0f)
                    : new(settings.shadowDepthBias, settings.shadowNormalBias, 0f, 0f)
            );
            data.resolution.Add(GetShadowResolution(light, additionalData, settings));
            data.casterLayers.Add(additionalData?.CasterLayers ?? light.renderingLayerMask);
        }
        data.supportsMainLightShadows =
            hasShadows
            && settings is { supportsMainLightShadows: true, mainLightShadowmapWidth: > 0, mainLightShadowmapHeight: > 0 };
        data.mainLightShadowmapWidth = Math.Min(settings.mainLightShadowmapWidth, DeviceInfo.maxTextureSize);
        data.mainLightShadowmapHeight = Math.Min(settings.mainLightShadowmapHeight, DeviceInfo.maxTextureSize);
        data.mainLightShadowCascadesCount = settings.mainLightShadowCascadesCount;
        // One cascade covers the full range. For two, a cascade2Split of 0.25 gives (0.25, 1, 0).
        // Any count other than 1 to 3 takes cascade4Split.
        data.mainLightShadowCascadesSplit = settings.mainLightShadowCascadesCount switch
        {
            1 => new(1f, 0f, 0f),
            2 => new(settings.cascade2Split, 1f, 0f),
            3 => new(settings.cascade3Split.x, settings.cascade3Split.y, 0f),
            _ => settings.cascade4Split,
        };
        data.mainLightShadowCascadeBorder = settings.mainLightShadowCascadeBorder;
        // Requires a shadow-casting light besides the main one.
        data.supportsAdditionalLightShadows =
            hasShadows
            && hasAdditionalCasters
            && settings is { supportsAdditionalLightShadows: true, additionalLightsShadowmapWidth: > 0 };
        data.additionalLightsShadowmapWidth = Math.Min(settings.additionalLightsShadowmapWidth, DeviceInfo.maxTextureSize);
        data.additionalLightsShadowmapHeight = Math.Min(settings.additionalLightsShadowmapHeight, DeviceInfo.maxTextureSize);
        data.supportsSoftShadows =
            settings.supportsSoftShadows && (data.supportsMainLightShadows || data.supportsAdditionalLightShadows);
        data.shadowmapDepthBufferBits = MainLightCSM.k_ShadowmapBufferBits;
        data.maxShadowSlicesCount = settings.maxShadowSlicesCount;
        // Clears what the previous frame left in this reused object.
        data.isKeywordAdditionalLightShadowsEnabled = data.isKeywordSoftShadowsEnabled = false;
    }

    /// <summary>
    /// A light without the component uses the default tier. Only the custom tier reads the
    /// resolution from the light itself; others are looked up in the settings.
    /// </summary>
    static int GetShadowResolution(Light light, NimbraAdditionalLightData? additionalData, NBRPShadowConfig settings)
    {
        int tier =
            additionalData?.additionalLightsShadowResolutionTier
            ?? NimbraAdditionalLightData.AdditionalLightsShadowDefaultResolutionTier;
        return tier == NimbraAdditionalLightData.AdditionalLightsShadowResolutionTierCustom
            ? light.shadowResolution
            : settings.GetAdditionalLightsShadowResolution(tier);
    }
}
