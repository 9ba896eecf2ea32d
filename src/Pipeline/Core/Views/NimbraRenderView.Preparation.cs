using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Prepares the data of a frame before the render features are evaluated.
public sealed partial class NimbraRenderView
{
    const int AllLights = 65535;
    const int MostAdditionalLights = 1000;

    // The render size of the previous frame. It is stored separately, because features can reduce the size in the camera data.
    (float, float) m_PixelSize;

    // The active scene of the previous frame.
    Scene? m_Scene;

    bool PrepareRenderingData(RenderContext context, Camera camera, int frameCount)
    {
        NBRPShadowConfig shadows = ShadowConfig.Of(m_RenderConfig!);
        float shadowDistance = ShadowConfig.DistanceOf(shadows);
        if (!Cull(context, camera, shadowDistance))
            return false;
        m_RenderData.isFirstFrame = frameCount - m_RenderData.frameCount > 1 || m_Scene != SceneManager.activeScene;
        m_RenderData.frameCount = frameCount;
        m_Scene = SceneManager.activeScene;
        PrepareCameraData(camera);
        PrepareLightData(camera, m_RenderData.cullResult, m_RenderData.lightData);
        PrepareShadowData(m_RenderData.addtionalCameraData, shadows, m_RenderData.lightData, m_RenderData.shadowData);
        m_RenderData.shadowData.maxShadowDistance = shadowDistance;
        if (m_RenderData.lightData.supportsLightCookie)
            PrepareLightCookies();
        return true;
    }

    void PrepareLightCookies()
    {
        if (m_RenderData.lightCookieManager?.IsFor(m_RenderConfig!) == true)
            return;
        m_RenderData.lightCookieManager?.Dispose();
        m_RenderData.lightCookieManager = new(m_RenderConfig!);
    }

    bool Cull(RenderContext context, Camera camera, float maxShadowDistance)
    {
        if (!camera.TryGetCullingParameters(out CullingParameters parameters))
            return false;
        parameters.shadowDistance = MathF.Min(camera.farClipPlane, maxShadowDistance);
        parameters.coarseDistance = m_RenderConfig!.m_CoarseDistance;
        if (Mathf.Approximately(parameters.shadowDistance, 0f))
            parameters.cullingOptions &= ~CullingOptions.ShadowCasters;
        // In the deferred path, only few objects need individual light lists.
        if (m_RenderConfig!.m_RenderPath == NBRPRenderPath.Defer)
            parameters.cullingOptions &= ~CullingOptions.NeedsLighting;
        parameters.maximumVisibleLights =
            m_RenderConfig!.m_RenderPath == NBRPRenderPath.Defer ? AllLights : DeviceUtils.GetForwardMaxLightCountSupported();
        m_RenderData.cullResult = context.Cull(ref parameters);
        m_RenderData.visibleLayerMasks = m_RenderData.cullResult.visibleLayerMask;
        return true;
    }

    void PrepareCameraData(Camera camera)
    {
        NBRPRenderConfig config = m_RenderConfig!;
        CameraData data = m_RenderData.cameraData;
        data.camera = camera;
        if (camera == Camera.main)
        {
            LandSurface.reachShare = config.m_LandReach;
            GraphicsSettings.blendsTextureLevels = config.m_BlendTextureLevels;
        }
        data.targetTexture = camera.targetTexture.Exists() ? camera.targetTexture : null;
        if (data.targetTexture is { graphicsFormat: GraphicsFormat.None })
            throw new InvalidOperationException(
                $"\"{data.targetTexture.name}\" has only a depth buffer, so the camera cannot render colors to it."
            );
        data.drawsOver = NimbraRenderPipeline.AddsToOthers(camera);
        data.renderScale = NimbraRenderPipeline.IsGameCamera(camera) && !data.drawsOver ? config.Scale : 1f;
        var (width, height) = (WholePixels(camera.pixelWidth), WholePixels(camera.pixelHeight));
        if (m_RenderData.picture is { IsOpen: true, Desc: var others })
            (width, height) = (others.width, others.height);
        data.pixelSizeReset = m_PixelSize != (width, height);
        (data.pixelWidth, data.pixelHeight) = m_PixelSize = (width, height);
        data.aspectRatio = width / height;

        Matrix4x4 view = camera.worldToCameraMatrix;
        Matrix4x4 projection = camera.projectionMatrix;
        bool isFirstFrame = m_RenderData.isFirstFrame |=
            IsOtherShot(data.ViewMatrix, projection * view) || IsOtherLens(data.NoJitterProjectMatrix, projection);
        data.PreViewMatrix = isFirstFrame ? view : data.ViewMatrix;
        data.PreProjectionMatrix = isFirstFrame ? projection : data.NoJitterProjectMatrix;
        Vector3 position = camera.transform.position;
        data.moved = isFirstFrame ? default : position - data.position;
        data.position = position;
        data.ViewMatrix = view;
        data.ProjectionMatrix = data.NoJitterProjectMatrix = projection;

        data.renderPathQuality = config.m_RenderPathQualtiy;
        data.isDirty = config.m_IsDity || isFirstFrame;
        data.needConvertBackBuffer = data.targetTexture is null && DeviceInfo.displayNeedsColorConversion;
        PrepareAdditionalData(camera);

        // Truncate as textures do, because shaders calculate screen positions with this size.
        float WholePixels(int size) => Math.Clamp(MathF.Truncate(size * data.renderScale), 1f, DeviceInfo.maxTextureSize);
    }

    /// <summary>
    /// Returns whether the camera has jumped: the point 10 m in front of its previous position is no longer visible.
    /// </summary>
    static bool IsOtherShot(in Matrix4x4 lastView, in Matrix4x4 viewProjection)
    {
        const float Ahead = 10f;
        Vector4 place = viewProjection * (lastView.inverse * new Vector4(0f, 0f, -Ahead, 1f));
        return MathF.Max(MathF.Abs(place.x), MathF.Abs(place.y)) > place.w;
    }

    /// <summary>Returns whether the projection has changed its aspect ratio or its type (perspective or orthographic).</summary>
    static bool IsOtherLens(in Matrix4x4 last, in Matrix4x4 projection)
    {
        const float Tolerance = 0.01f;
        float proportion = last.m11 * projection.m00;
        return last.m32 != projection.m32
            || MathF.Abs(last.m00 * projection.m11 - proportion) > Tolerance * MathF.Abs(proportion);
    }

    void PrepareAdditionalData(Camera camera)
    {
        AddtionlaCameraData data = m_RenderData.addtionalCameraData;
        var own = camera.GetComponent<NimbraAdditionalCameraData>();
        // Both the component and the camera can specify a background color. The component takes precedence.
        bool isCameraColor = own?.backgroundType != BackgroundType.SolidColor && camera.clearFlags == CameraClearFlags.SolidColor;
        data.backgroundType = isCameraColor ? BackgroundType.SolidColor : own?.backgroundType ?? BackgroundType.Skybox;
        data.backgroundColor = isCameraColor || own is null ? camera.backgroundColor : own.backgroundColor;
        data.useStaticBackground = own is { useStaticBackground: true };
        // A background that was stored at another size, in another scene or at another position is unusable.
        data.hasStaticBackground &=
            data.useStaticBackground && !m_RenderData.cameraData.pixelSizeReset && !m_RenderData.isFirstFrame;
        // Only the camera that finishes the frame applies post effects.
        data.isEnablPostProcessing = own is { renderPostProcessing: true } && !m_RenderData.cameraData.drawsOver;
        if (m_RenderData.picture == OwnPicture)
            OwnPicture.HasPostEffects = data.isEnablPostProcessing && m_RenderConfig!.m_PostEffectEnable;
        data.renderShadows = own is not { renderShadows: false };
        if (own is null)
            return;
        data.cullingLayerMask = own.cullingLayerMask;
        data.volumeMask = own.volumeLayerMask;
    }

    void PrepareLightData(Camera camera, CullingResults culled, LightData data)
    {
        NBRPRenderConfig config = m_RenderConfig!;
        data.visibleLights = culled.visibleLights;
        data.mainLightIndex = NBRPLightUtils.GetMainLightIndex(data.visibleLights);
        int others = data.visibleLights.Count - (data.mainLightIndex >= 0 ? 1 : 0);
        data.additionalLightsCount = Math.Min(others, MostAdditionalLights);
        data.maxPerObjectAdditionalLightsCount = Math.Min(
            DeviceUtils.GetForwardPerObjectMaxLightSupported(),
            config.m_ForwardPerObjectLightCount
        );
        data.reflectionProbeBlending = config.m_ReflectionProbeBlending;
        data.reflectionProbeBoxProjection = config.m_ReflectionProbeBoxProjection;
        data.supportsLightLayers = NBRPRenderUtils.SupportLightLayers(config);
        data.supportsLightCookie = config.m_EnableRealtimeLightCookie || !NimbraRenderPipeline.IsGameCamera(camera);
        data.originalIndices.Clear();
        for (int i = 0; i < data.visibleLights.Count; i++)
            data.originalIndices.Add(i);
    }

    static void PrepareShadowData(AddtionlaCameraData camera, NBRPShadowConfig settings, LightData lights, ShadowData data)
    {
        bool hasShadows = DeviceInfo.supportsShadows && camera.renderShadows;
        data.settings = settings;
        data.bias.Clear();
        data.resolution.Clear();
        data.casterLayers.Clear();
        bool othersCast = false;
        for (int i = 0; i < lights.visibleLights.Count; i++)
        {
            Light light = lights.visibleLights[i].light!;
            othersCast |= i != lights.mainLightIndex && light.shadows != LightShadows.None;
            var own = light.GetComponent<NimbraAdditionalLightData>();
            data.bias.Add(
                own is { usePipelineSettings: false }
                    ? new(light.shadowBias, light.shadowNormalBias, 0f, 0f)
                    : new(settings.shadowDepthBias, settings.shadowNormalBias, 0f, 0f)
            );
            data.resolution.Add(ResolutionOf(light, own, settings));
            data.casterLayers.Add(own?.CasterLayers ?? light.renderingLayerMask);
        }
        data.supportsMainLightShadows =
            hasShadows
            && settings is { supportsMainLightShadows: true, mainLightShadowmapWidth: > 0, mainLightShadowmapHeight: > 0 };
        data.mainLightShadowmapWidth = Math.Min(settings.mainLightShadowmapWidth, DeviceInfo.maxTextureSize);
        data.mainLightShadowmapHeight = Math.Min(settings.mainLightShadowmapHeight, DeviceInfo.maxTextureSize);
        data.mainLightShadowCascadesCount = settings.mainLightShadowCascadesCount;
        data.mainLightShadowCascadesSplit = settings.mainLightShadowCascadesCount switch
        {
            1 => new(1f, 0f, 0f),
            2 => new(settings.cascade2Split, 1f, 0f),
            3 => new(settings.cascade3Split.x, settings.cascade3Split.y, 0f),
            _ => settings.cascade4Split,
        };
        data.mainLightShadowCascadeBorder = settings.mainLightShadowCascadeBorder;
        data.supportsAdditionalLightShadows =
            hasShadows && othersCast && settings is { supportsAdditionalLightShadows: true, additionalLightsShadowmapWidth: > 0 };
        data.additionalLightsShadowmapWidth = Math.Min(settings.additionalLightsShadowmapWidth, DeviceInfo.maxTextureSize);
        data.additionalLightsShadowmapHeight = Math.Min(settings.additionalLightsShadowmapHeight, DeviceInfo.maxTextureSize);
        data.supportsSoftShadows =
            settings.supportsSoftShadows && (data.supportsMainLightShadows || data.supportsAdditionalLightShadows);
        data.shadowmapDepthBufferBits = MainLightCSM.k_ShadowmapBufferBits;
        data.maxShadowSlicesCount = settings.maxShadowSlicesCount;
        data.isKeywordAdditionalLightShadowsEnabled = data.isKeywordSoftShadowsEnabled = false;
    }

    static int ResolutionOf(Light light, NimbraAdditionalLightData? own, NBRPShadowConfig settings)
    {
        int tier =
            own?.additionalLightsShadowResolutionTier ?? NimbraAdditionalLightData.AdditionalLightsShadowDefaultResolutionTier;
        return tier == NimbraAdditionalLightData.AdditionalLightsShadowResolutionTierCustom
            ? light.shadowResolution
            : settings.GetAdditionalLightsShadowResolution(tier);
    }
}
