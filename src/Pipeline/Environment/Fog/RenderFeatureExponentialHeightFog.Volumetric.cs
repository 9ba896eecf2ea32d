/*
 * Computes volumetric fog in a 3D grid of cells in front of the camera. SetUpVolumetricFog chooses
 * the grid size and declares the textures and lighting inputs. RenderVolumetricFog then sets the
 * parameters and runs three kernels, each reading the result of the one before: material, light
 * scattering and integration along the depth. The scattered light is finally copied to a
 * persistent texture, which the next frame blends in. The grid size, slice parameters and UV scale
 * are kept in fields that the helper methods read, so they must be assigned before those methods
 * are called.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Volumetric fog near the camera. Each cell is lit by the sun, the other lights and the sky, and blended with its light in the
// previous frame.
public sealed partial class RenderFeatureExponentialHeightFog
{
    const string VolumetricPass = "VolumetricFog";
    const string ApplyVolumetricFog = "ApplyVolumetricFog";
    const string IntegratedLightScattering = "IntegratedLightScattering";
    const float GVolumetricFogHistoryWeight = 0.9f;

    static readonly int integratedLightScattering = Shader.PropertyToID(IntegratedLightScattering);
    static readonly int gridZParams = Shader.PropertyToID("GridZParams");
    static readonly int gridSize = Shader.PropertyToID("GridSize");
    static readonly int volumeUV = Shader.PropertyToID("SVPosToVolumeUV");
    static readonly int maxDistance = Shader.PropertyToID("VolumetricFogMaxDistance");

    static readonly int globalAlbedo = Shader.PropertyToID("GlobalAlbedo");
    static readonly int globalEmissive = Shader.PropertyToID("GlobalEmissive");
    static readonly int globalExtinctionScale = Shader.PropertyToID("GlobalExtinctionScale");
    static readonly int gridToPixel = Shader.PropertyToID("FogGridToPixel");
    static readonly int jitterOffsets = Shader.PropertyToID("FrameJitterOffsets");
    static readonly int historyWeight = Shader.PropertyToID("HistoryWeight");
    static readonly int phaseG = Shader.PropertyToID("PhaseG");
    static readonly int hasDirectionalLight = Shader.PropertyToID("HasDirectionalLight");
    static readonly int useDirectionalShadow = Shader.PropertyToID("UseDirectionalLightShadowing");
    static readonly int useLightGrid = Shader.PropertyToID("UseLightGrid");
    static readonly int useFogColors = Shader.PropertyToID("UseHeightFogColors");
    static readonly int skyScattering = Shader.PropertyToID("SkyLightVolumetricScatteringIntensity");
    static readonly int sunInFogColors = Shader.PropertyToID("HeightFogDirectionalLightInscatteringColor");

    static readonly int vBufferA = Shader.PropertyToID("VBufferA");
    static readonly int writtenVBufferA = Shader.PropertyToID("RWVBufferA");
    static readonly int lightScattering = Shader.PropertyToID("LightScattering");
    static readonly int writtenLightScattering = Shader.PropertyToID("RWLightScattering");
    static readonly int lightScatteringHistory = Shader.PropertyToID("LightScatteringHistory");
    static readonly int writtenIntegratedScattering = Shader.PropertyToID("RWIntegratedLightScattering");

    /// <summary>
    /// Entry 0 is for the current frame and entries 1 to 3 are for the three frames before it. The
    /// array is reused to avoid an allocation per frame.
    /// </summary>
    readonly Vector4[] frameJitterOffsetValues = new Vector4[4];

    // The grid parameters of the camera that is being rendered.
    Vector3Int volumetricFogGridSize;
    /// <summary>
    /// Holds the scale and offset of the distance and the scale of its logarithm. With a near plane
    /// of 0.1 m and a range of 60 m, they are about 0.245, 0.952 and 32: log2(60 * 0.245 + 0.952) *
    /// 32 gives slice 127, the last of 128, and a distance of 0.195 m gives slice 0.
    /// </summary>
    Vector3 depthSliceParams;
    /// <summary>
    /// Divides by the pixels that the whole grid covers, not by the screen size, because the last
    /// column can extend past the screen edge. With 68 rows of 16 pixels, the grid covers 1088
    /// pixels, so the bottom of a 1080 pixel screen is at 0.993 instead of 1.
    /// </summary>
    Vector2 screenToVolumeUV;

    /// <summary>
    /// Gets whether volumetric fog is enabled. Because it shows light shafts, it needs shadow maps even if no object receives
    /// shadows.
    /// </summary>
    public bool HasVolumetricFog => Fog.VolumetricFog.blendFactor > 0f && m_volumetricShader.Exists();

    /// <summary>
    /// Gets whether larger cells are used. With software rendering, small cells would take ten times as long as the rest of the
    /// frame.
    /// </summary>
    static bool UsesLargeCells => Screen.window is { Driver.IsSoftware: true };

    /// <summary>
    /// Gets the range of the cells in meters. It grows from 0 while a volume with volumetric fog is blended in.
    /// </summary>
    static float GridRange => Fog.ViewDistance.value * Fog.VolumetricFog.blendFactor;

    /// <summary>
    /// Runs before rendering and stores everything that RenderVolumetricFog needs in the pass data,
    /// so both steps agree on the grid size and on the available inputs.
    /// </summary>
    static void SetUpVolumetricFog(PassSetUpContext ctx, ref VolumetricFogData data)
    {
        CameraData camera = ctx.graph.FrameData.cameraData;
        int cellScale = UsesLargeCells ? 4 : 1;
        var size = new Vector2Int(
            (int)MathF.Ceiling(camera.pixelWidth / cellScale),
            (int)MathF.Ceiling(camera.pixelHeight / cellScale)
        );
        data.GridSize = GetVolumetricFogGridSize(size, out data.PixelSize);
        // The grid was calculated for the reduced size, so the column width is converted back to
        // screen pixels. For 1920 x 1080 with a cell scale of 4, the reduced size is 480 x 270,
        // which gives 120 x 68 columns of 4 reduced pixels, or 16 screen pixels.
        data.PixelSize *= cellScale;
        var desc = new TextureDesc(data.GridSize.x, data.GridSize.y)
        {
            slices = data.GridSize.z,
            dimension = TextureDimension.Tex3D,
            colorFormat = GraphicsFormat.R16G16B16A16_SFloat,
            enableRandomWrite = true,
        };
        // This texture and LightScattering only carry data between the kernels of this pass. The
        // integrated result and the history are declared as outputs instead.
        data.VBufferA = ctx.graph.CreateInternalTexture("VBufferA", desc, ctx.pass);
        data.LightScattering = ctx.graph.CreateInternalTexture("LightScattering", desc, ctx.pass);
        data.Integrated = ctx.pass.OutputTexture(ctx.graph.CreateTexture(IntegratedLightScattering, desc));
        ResourceProxy history = ctx.graph.CreatePersistentTexture("LightScatteringHistory", desc, out data.IsFirst);
        data.History = ctx.pass.OutputTexture(history);
        // After a change of the render size, the history no longer matches the picture, so it is
        // treated like a newly created one.
        data.IsFirst |= camera.pixelSizeReset;

        LightingInputs.DeclareShadows(ctx);
        LightingInputs.DeclareSkylight(ctx);
        DeclareSkylight(ctx);
        // The result is kept because the shader must be told during rendering whether it can read
        // the light grid.
        data.HasLightGrid = LightingInputs.DeclareLightGrid(ctx);
        ctx.pass.AsyncCompute = true;
    }

    /// <summary>
    /// Assigns the grid fields first, because SetGridParameters and DispatchKernel read them.
    /// </summary>
    void RenderVolumetricFog(PassRenderContext ctx, ref VolumetricFogData data)
    {
        Camera camera = ctx.graph.FrameData.cameraData.camera;
        Vector3Int size = volumetricFogGridSize = data.GridSize;
        // GridRange can be close to 0 while a volume is blended in. The called method keeps the
        // far distance at least 1 m beyond the near one, so it does not divide by zero.
        depthSliceParams = GetVolumetricFogGridZParams(camera.nearClipPlane, GridRange, size.z);
        screenToVolumeUV = new(1f / (size.x * data.PixelSize), 1f / (size.y * data.PixelSize));
        SetGridParameters(ctx.cmd);
        SetFog(ctx, camera.transform.position.y);
        SetMaterial(ctx, data.PixelSize);
        SetLights(ctx, data);

        RenderTargetId material = ctx.pass.GetGraphicIdentier(data.VBufferA);
        RenderTargetId scattering = ctx.pass.GetGraphicIdentier(data.LightScattering);
        RenderTargetId history = ctx.pass.GetGraphicIdentier(data.History);
        RenderTargetId integrated = ctx.pass.GetGraphicIdentier(data.Integrated);
        // The group sizes passed here must match those declared in the kernels. Otherwise cells
        // would be left out or calculated more than once.
        DispatchKernel(ctx.cmd, "MaterialSetupCS", new(4, 4, 4), (writtenVBufferA, material));
        DispatchKernel(
            ctx.cmd,
            "LightScatteringCS",
            new(4, 4, 4),
            (vBufferA, material),
            (lightScatteringHistory, history),
            (writtenLightScattering, scattering)
        );
        // The group is as deep as the grid, so one group covers all slices of its columns and can
        // add up the light from front to back.
        DispatchKernel(
            ctx.cmd,
            "FinalIntegrationCS",
            new(8, 8, size.z),
            (lightScattering, scattering),
            (writtenIntegratedScattering, integrated)
        );
        // Stores the light before integration, since the next frame blends individual cells and
        // not sums along the view ray.
        ctx.cmd.CopyTexture(scattering, history);
    }

    /// <summary>Runs a compute kernel for all cells.</summary>
    void DispatchKernel(
        CommandBuffer cmd,
        string name,
        Vector3Int groupSize,
        params ReadOnlySpan<(int Property, RenderTargetId Texture)> textures
    )
    {
        int kernel = m_volumetricShader!.FindKernel(name);
        // Texture bindings belong to a single kernel, so they are set again for each one.
        foreach (var (property, texture) in textures)
            cmd.SetComputeTexture(m_volumetricShader, kernel, property, texture);
        Vector3Int size = volumetricFogGridSize;
        // Rounds up so that partly filled groups at the edges are included. A grid of 480 x 270 x
        // 128 cells needs 120 x 68 x 32 groups of 4 x 4 x 4 cells.
        cmd.Dispatch(
            m_volumetricShader,
            kernel,
            (size.x + groupSize.x - 1) / groupSize.x,
            (size.y + groupSize.y - 1) / groupSize.y,
            (size.z + groupSize.z - 1) / groupSize.z
        );
    }

    /// <summary>Sets the shader parameters for reading the volumetric fog.</summary>
    void SetGridParameters(CommandBuffer cmd)
    {
        cmd.SetGlobalVector(gridZParams, depthSliceParams);
        Vector3Int size = volumetricFogGridSize;
        cmd.SetGlobalVector(gridSize, new(size.x, size.y, size.z, 0f));
        cmd.SetGlobalVector(volumeUV, new(screenToVolumeUV.x, screenToVolumeUV.y, 0f, 0f));
        cmd.SetGlobalFloat(maxDistance, GridRange);
    }

    void SetMaterial(PassRenderContext ctx, int pixelSize)
    {
        ExponentialHeightFog fog = Fog;
        ComputeShader shader = m_volumetricShader!;
        ctx.cmd.SetComputeVector(shader, globalAlbedo, fog.Albedo.value.linear);
        ctx.cmd.SetComputeVector(shader, globalEmissive, fog.Emissive.value.linear / 10000f);
        ctx.cmd.SetComputeFloat(shader, globalExtinctionScale, fog.ExtinctionScale.value);
        ctx.cmd.SetComputeInt(shader, gridToPixel, pixelSize);
        for (int i = 0; i < frameJitterOffsetValues.Length; i++)
        {
            // For the first frames the number can be negative. The mask in
            // VolumetricFogTemporalRandom wraps it into the range 0 to 1023, so -1 becomes 1023.
            Vector4 samplePosition = VolumetricFogTemporalRandom(ctx.graph.FrameData.frameCount - i);
            // Large cells are not jittered horizontally, because the edges of fog boxes would flicker.
            frameJitterOffsetValues[i] = UsesLargeCells ? new(0.5f, 0.5f, samplePosition.z, 0f) : samplePosition;
        }
        ctx.cmd.SetComputeVectorArray(shader, jitterOffsets, frameJitterOffsetValues);
        SetLocalFog(ctx.cmd, shader);
    }

    void SetLights(PassRenderContext ctx, in VolumetricFogData data)
    {
        ExponentialHeightFog fog = Fog;
        ComputeShader shader = m_volumetricShader!;
        CommandBuffer cmd = ctx.cmd;
        bool hasSky = HasSky(ctx.graph);
        var (toLight, light) = GetSunlightOnGround(ctx.graph, hasSky);
        // A zero direction means that there is no sun.
        bool hasSun = toLight != Vector3.zero;
        // The fog colors replace the scene's light only if both a sun and a sky exist. Otherwise
        // the setting has no effect.
        bool usesFogColors = hasSun && hasSky && fog.OverrideLightColorsWithFogInscatteringColors.value;
        LightingInputs.SetSkylightKeyword(ctx);
        // A weight of 0 keeps undefined or outdated history out of the result.
        cmd.SetComputeFloat(shader, historyWeight, data.IsFirst ? 0f : GVolumetricFogHistoryWeight);
        cmd.SetComputeFloat(shader, phaseG, fog.ScatteringDistribution.value);
        cmd.SetComputeInt(shader, hasDirectionalLight, hasSun ? 1 : 0);
        // Sun shadows are used only if the graph contains the pass that renders the shadow maps of
        // the main light.
        cmd.SetComputeInt(shader, useDirectionalShadow, ctx.graph.HasRenderPass(RenderPassNameConst.MainLightCSMPass) ? 1 : 0);
        cmd.SetComputeInt(shader, useLightGrid, data.HasLightGrid ? 1 : 0);
        cmd.SetComputeVector(shader, useFogColors, usesFogColors ? new(1f, 1f, 0f, 0f) : default);
        // Scales the color by the luminance of the sunlight, so the glow follows the sun's
        // brightness but keeps the hue from the settings.
        cmd.SetComputeVector(shader, sunInFogColors, fog.DirectionalInscatteringColor.value.linear * GetLuminance(light));
        cmd.SetComputeFloat(shader, skyScattering, fog.SkyLightVolumetricScatteringIntensity.value);
    }

    struct VolumetricFogData
    {
        public ResourceProxy VBufferA;
        public ResourceProxy LightScattering;
        public ResourceProxy Integrated;
        public ResourceProxy History;
        public Vector3Int GridSize;
        public int PixelSize;
        public bool HasLightGrid;

        /// <summary>Whether there is no usable light data from the previous frame.</summary>
        public bool IsFirst;
    }
}
