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

    static readonly int m_integratedLightScattering = Shader.PropertyToID(IntegratedLightScattering);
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

    readonly Vector4[] m_frameJitterOffsetValues = new Vector4[4];

    // The grid parameters of the camera that is being rendered.
    Vector3Int m_volumetricFogGridSize;
    Vector3 m_gridZParams;
    Vector2 m_SVPosToVolumeUV;

    /// <summary>
    /// Gets whether volumetric fog is enabled. Because it shows light shafts, it needs shadow maps even if no object receives
    /// shadows.
    /// </summary>
    public bool HasVolumetricFog => Fog.VolumetricFog.share > 0f && m_volumetricShader.Exists();

    /// <summary>
    /// Gets whether larger cells are used. With software rendering, small cells would take ten times as long as the rest of the
    /// frame.
    /// </summary>
    static bool IsCoarse => Screen.window is { Driver.IsSoftware: true };

    /// <summary>
    /// Gets the range of the cells in meters. It grows from 0 while a volume with volumetric fog is blended in.
    /// </summary>
    static float Reach => Fog.ViewDistance.value * Fog.VolumetricFog.share;

    static void SetUpVolumetricFog(PassSetUpContext ctx, ref VolumetricFogData data)
    {
        CameraData camera = ctx.graph.FrameData.cameraData;
        int coarser = IsCoarse ? 4 : 1;
        var size = new Vector2Int(
            (int)MathF.Ceiling(camera.pixelWidth / coarser),
            (int)MathF.Ceiling(camera.pixelHeight / coarser)
        );
        data.GridSize = GetVolumetricFogGridSize(size, out data.PixelSize);
        data.PixelSize *= coarser;
        var desc = new TextureDesc(data.GridSize.x, data.GridSize.y)
        {
            slices = data.GridSize.z,
            dimension = TextureDimension.Tex3D,
            colorFormat = GraphicsFormat.R16G16B16A16_SFloat,
            enableRandomWrite = true,
        };
        data.VBufferA = ctx.graph.CreateInternalTexture("VBufferA", desc, ctx.pass);
        data.LightScattering = ctx.graph.CreateInternalTexture("LightScattering", desc, ctx.pass);
        data.Integrated = ctx.pass.OutputTexture(ctx.graph.CreateTexture(IntegratedLightScattering, desc));
        ResourceProxy history = ctx.graph.CreateLastingTexture("LightScatteringHistory", desc, out data.IsFirst);
        data.History = ctx.pass.OutputTexture(history);
        data.IsFirst |= camera.pixelSizeReset;

        LitInputs.DeclareShadows(ctx);
        LitInputs.DeclareSkylight(ctx);
        DeclareSkylight(ctx);
        data.HasLamps = LitInputs.DeclareLightGrid(ctx);
        ctx.pass.AsyncCompute = true;
    }

    void RenderVolumetricFog(PassRenderContext ctx, ref VolumetricFogData data)
    {
        Camera camera = ctx.graph.FrameData.cameraData.camera;
        Vector3Int size = m_volumetricFogGridSize = data.GridSize;
        m_gridZParams = GetVolumetricFogGridZParams(camera.nearClipPlane, Reach, size.z);
        m_SVPosToVolumeUV = new(1f / (size.x * data.PixelSize), 1f / (size.y * data.PixelSize));
        SetVolume(ctx.cmd);
        SetFog(ctx, camera.transform.position.y);
        SetMaterial(ctx, data.PixelSize);
        SetLights(ctx, data);

        RenderTargetId material = ctx.pass.GetGraphicIdentier(data.VBufferA);
        RenderTargetId lit = ctx.pass.GetGraphicIdentier(data.LightScattering);
        RenderTargetId history = ctx.pass.GetGraphicIdentier(data.History);
        RenderTargetId sum = ctx.pass.GetGraphicIdentier(data.Integrated);
        Run(ctx.cmd, "MaterialSetupCS", new(4, 4, 4), (writtenVBufferA, material));
        Run(
            ctx.cmd,
            "LightScatteringCS",
            new(4, 4, 4),
            (vBufferA, material),
            (lightScatteringHistory, history),
            (writtenLightScattering, lit)
        );
        Run(ctx.cmd, "FinalIntegrationCS", new(8, 8, size.z), (lightScattering, lit), (writtenIntegratedScattering, sum));
        ctx.cmd.CopyTexture(lit, history);
    }

    /// <summary>Runs a compute kernel for all cells.</summary>
    void Run(
        CommandBuffer cmd,
        string name,
        Vector3Int group,
        params ReadOnlySpan<(int Property, RenderTargetId Texture)> textures
    )
    {
        int kernel = m_volumetricShader!.FindKernel(name);
        foreach (var (property, texture) in textures)
            cmd.SetComputeTexture(m_volumetricShader, kernel, property, texture);
        Vector3Int size = m_volumetricFogGridSize;
        cmd.Dispatch(
            m_volumetricShader,
            kernel,
            (size.x + group.x - 1) / group.x,
            (size.y + group.y - 1) / group.y,
            (size.z + group.z - 1) / group.z
        );
    }

    /// <summary>Sets the shader parameters for reading the volumetric fog.</summary>
    void SetVolume(CommandBuffer cmd)
    {
        cmd.SetGlobalVector(gridZParams, m_gridZParams);
        Vector3Int size = m_volumetricFogGridSize;
        cmd.SetGlobalVector(gridSize, new(size.x, size.y, size.z, 0f));
        cmd.SetGlobalVector(volumeUV, new(m_SVPosToVolumeUV.x, m_SVPosToVolumeUV.y, 0f, 0f));
        cmd.SetGlobalFloat(maxDistance, Reach);
    }

    void SetMaterial(PassRenderContext ctx, int pixelSize)
    {
        ExponentialHeightFog fog = Fog;
        ComputeShader shader = m_volumetricShader!;
        ctx.cmd.SetComputeVector(shader, globalAlbedo, fog.Albedo.value.linear);
        ctx.cmd.SetComputeVector(shader, globalEmissive, fog.Emissive.value.linear / 10000f);
        ctx.cmd.SetComputeFloat(shader, globalExtinctionScale, fog.ExtinctionScale.value);
        ctx.cmd.SetComputeInt(shader, gridToPixel, pixelSize);
        for (int i = 0; i < m_frameJitterOffsetValues.Length; i++)
        {
            Vector4 place = VolumetricFogTemporalRandom(ctx.graph.FrameData.frameCount - i);
            // Large cells are not jittered horizontally, because the edges of fog boxes would flicker.
            m_frameJitterOffsetValues[i] = IsCoarse ? new(0.5f, 0.5f, place.z, 0f) : place;
        }
        ctx.cmd.SetComputeVectorArray(shader, jitterOffsets, m_frameJitterOffsetValues);
        SetLocalFog(ctx.cmd, shader);
    }

    void SetLights(PassRenderContext ctx, in VolumetricFogData data)
    {
        ExponentialHeightFog fog = Fog;
        ComputeShader shader = m_volumetricShader!;
        CommandBuffer cmd = ctx.cmd;
        bool hasSky = HasSky(ctx.graph);
        var (toLight, light) = SunOnGround(ctx.graph, hasSky);
        bool hasSun = toLight != Vector3.zero;
        bool inFogColors = hasSun && hasSky && fog.OverrideLightColorsWithFogInscatteringColors.value;
        LitInputs.SetSkylightKeyword(ctx);
        cmd.SetComputeFloat(shader, historyWeight, data.IsFirst ? 0f : GVolumetricFogHistoryWeight);
        cmd.SetComputeFloat(shader, phaseG, fog.ScatteringDistribution.value);
        cmd.SetComputeInt(shader, hasDirectionalLight, hasSun ? 1 : 0);
        cmd.SetComputeInt(shader, useDirectionalShadow, ctx.graph.HasRenderPass(RenderPassNameConst.MainLightCSMPass) ? 1 : 0);
        cmd.SetComputeInt(shader, useLightGrid, data.HasLamps ? 1 : 0);
        cmd.SetComputeVector(shader, useFogColors, inFogColors ? new(1f, 1f, 0f, 0f) : default);
        cmd.SetComputeVector(shader, sunInFogColors, fog.DirectionalInscatteringColor.value.linear * Luminance(light));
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
        public bool HasLamps;

        /// <summary>Whether there is no usable light data from the previous frame.</summary>
        public bool IsFirst;
    }
}
