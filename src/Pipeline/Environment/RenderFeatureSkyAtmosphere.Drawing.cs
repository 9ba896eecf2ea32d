/*
 * Draws the sky behind the scene and onto the six faces of a cubemap, from which a compute shader
 * derives the ambient light. Both drawings go through DrawSky, which sets the parameters with
 * SetupSkyParameter and then draws either the atmosphere or a sphere with a skybox material. The
 * cubemap is persistent, and RenderCapture redraws it only when the graph reports it as new. It
 * then clears the IrradiancePoint entry of isPassRendered, which makes RenderIrradiance calculate
 * the light again. Each pass pairs a set-up method, which declares resources, with a render
 * method, which records commands.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Draws the sky behind the scene, and the sky cubemap that lights the scene.
public sealed partial class RenderFeatureSkyAtmosphere
{
    const string Stars = "STARS";
    const int FaceCount = 6;
    /// <summary>
    /// Applies to the cubemap only. On the screen, the sky is drawn with the projection of the
    /// camera.
    /// </summary>
    const float FarPlane = 100000f;

    /// <summary>The brightness of the main light below which stars are drawn even if the light is above the horizon.</summary>
    const float MaxNightIlluminance = 0.5f;

    /// <summary>The solid angle in steradians that each sample of the sky represents.</summary>
    const float SampleSolidAngle = 4f * MathF.PI / 64f;

    /// <summary>The view rotations for the six faces of a cubemap: the first three rows of each view matrix.</summary>
    static readonly Vector3[] kCubemapOrthoBases =
    [
        new(0f, 0f, -1f),
        new(0f, -1f, 0f),
        new(-1f, 0f, 0f),
        new(0f, 0f, 1f),
        new(0f, -1f, 0f),
        new(1f, 0f, 0f),
        new(1f, 0f, 0f),
        new(0f, 0f, 1f),
        new(0f, -1f, 0f),
        new(1f, 0f, 0f),
        new(0f, 0f, -1f),
        new(0f, 1f, 0f),
        new(1f, 0f, 0f),
        new(0f, -1f, 0f),
        new(0f, 0f, -1f),
        new(-1f, 0f, 0f),
        new(0f, -1f, 0f),
        new(0f, 0f, 1f),
    ];

    /// <summary>
    /// The names must match those in the shaders exactly, including unusual spellings. Further IDs
    /// that SetupSkyParameter uses are declared next to the lookup tables, because the compute
    /// shader needs them too.
    /// </summary>
    static readonly int worldCameraOrigin = Shader.PropertyToID("WorldCameraOrigin");
    static readonly int discLuminance = Shader.PropertyToID("AtmosphereLightDiscLuminance");
    static readonly int discSize = Shader.PropertyToID("AtmosphereLightDiscCosHalfApexAngle");
    static readonly int aerialStart = Shader.PropertyToID("AerialPerspectiveStartDepthKm");
    static readonly int aerialScale = Shader.PropertyToID("AerialPespectiveViewDistanceScale");
    static readonly int bufferSize = Shader.PropertyToID("BufferSizeAndInvSize");
    static readonly int sourceDiskEnabled = Shader.PropertyToID("SourceDiskEnabled");
    static readonly int sourceCubemap = Shader.PropertyToID("SourceCubemapTexture");
    static readonly int sampleSolidAngle = Shader.PropertyToID("UniformSampleSolidAngle");
    static readonly int irradianceOutput = Shader.PropertyToID("OutIrradianceEnvMapSH");

    /// <summary>The material that draws the sky from the lookup tables.</summary>
    public Material? m_atmosphereMat;

    /// <summary>
    /// The default material for volumes that draw a sky sphere without specifying a material. If it is null, the skybox material
    /// of the scene is used.
    /// </summary>
    public Material? m_skyBoxMat;
    /// <summary>
    /// Drawn instead of the atmosphere if the volume enables UseSkybox. Without this mesh, DrawSky
    /// then draws nothing.
    /// </summary>
    public Mesh? m_skyboxSphere;

    /// <summary>The compute shader that calculates the ambient light from the sky cubemap.</summary>
    public ComputeShader? m_skylightCaptureShader;

    /// <summary>Gets the current amount of rain, from 0 to 1. Rain increases the cloud cover of the sky.</summary>
    static float RainAmount =>
        VolumeManager.stack.GetComponent<SceneSetting>().IsActive()
        && VolumeManager.stack.GetComponent<SceneWeather>() is var weather
        && weather.IsActive()
            ? weather.precipitation.value * weather.isActive.blendFactor
            : 0f;

    /// <summary>Sets the shader parameters of the sky for a view and a projection.</summary>
    internal static void SetupSkyParameter(
        NBRPRenderGraph graph,
        CommandBuffer cmd,
        in Matrix4x4 view,
        in Matrix4x4 projection,
        Vector2Int size
    )
    {
        SkyAtmosphere atmosphere = Atmosphere;
        cmd.SetGlobalVector(worldCameraOrigin, view.GetColumn(3));
        cmd.SetGlobalVector(skyLuminanceFactor, atmosphere.uSkyLuminanceFactor);
        cmd.SetGlobalFloat(bottomRadius, atmosphere.BottomRadiusKm);
        cmd.SetGlobalFloat(topRadius, atmosphere.TopRadiusKm);
        cmd.SetGlobalVector(discLuminance, atmosphere.SunDiscOuterSpaceLuminance);
        cmd.SetGlobalMatrix(skyViewLutReferential, atmosphere.SkyViewLutReferential);
        cmd.SetGlobalVector(skyViewLutSize, GetSizeAndInverse(atmosphere.SkyViewLutSize));
        cmd.SetGlobalVector(skyWorldCameraOrigin, atmosphere.SkyWorldCameraOrigin);
        cmd.SetGlobalVector(skyPlanetCenterAndViewHeight, atmosphere.SkyPlanetCenterAndViewHeight);
        cmd.SetGlobalFloat(aerialStart, atmosphere.AerialPerspectiveStartDepthKm);
        // The setting is the full angle of the disk in degrees, so it is halved before the cosine.
        // For 0.5 degrees, the result is cos(0.25°), about 0.99999.
        cmd.SetGlobalFloat(discSize, MathF.Cos(atmosphere.LightSourceAngle.value * 0.5f * Mathf.Deg2Rad));
        cmd.SetGlobalFloat(aerialScale, atmosphere.uAerialPespectiveViewDistanceScale);
        cmd.SetGlobalVector(light0Illuminance, atmosphere.Light0Illuminance);
        cmd.SetGlobalVector(bufferSize, GetSizeAndInverse(size));
        NBRPRenderUtils.SetScreenToWorld(cmd, view, projection);

        // The brightest channel decides, so a strongly colored light still counts as bright.
        float illuminance = MathF.Max(
            atmosphere.Light0Illuminance.x,
            MathF.Max(atmosphere.Light0Illuminance.y, atmosphere.Light0Illuminance.z)
        );
        // Column 2 is the direction in which the light shines. Negated, it points to the sun, and
        // a negative y means that the sun is below the horizon.
        float sunHeight = -GetSun(graph).localToWorldMatrix.GetColumn(2).y;
        cmd.SetKeyword(Stars, illuminance < MaxNightIlluminance * SkyAtmosphere.Intensity2Lux || sunHeight < 0f);
    }

    /// <summary>Draws the sky to the bound render target.</summary>
    void DrawSky(PassRenderContext ctx, in Matrix4x4 viewMat, Vector2Int size, bool captureSkylight)
    {
        SkyAtmosphere atmosphere = Atmosphere;
        Camera camera = ctx.graph.FrameData.cameraData.camera;
        // A square view of 90 degrees covers exactly one face, so the six faces join without gaps
        // or overlap.
        Matrix4x4 projection = captureSkylight
            ? Matrix4x4.Perspective(90f, 1f, camera.nearClipPlane, FarPlane)
            : ctx.graph.FrameData.cameraData.ProjectionMatrix;
        // The shader parameters need the projection as the GPU uses it, while SetViewProjection
        // below receives the unconverted one.
        SetupSkyParameter(ctx.graph, ctx.cmd, viewMat, CameraData.GetGPUProjectionMatrix(projection), size);
        // The disk is switched off for the cubemap, which keeps it out of the ambient light that
        // is calculated from there.
        ctx.cmd.SetGlobalInt(sourceDiskEnabled, captureSkylight ? 0 : 1);
        ctx.cmd.SetViewProjection(viewMat, projection);
        if (!atmosphere.UseSkybox.value)
            ctx.cmd.DrawProcedural(Matrix4x4.identity, m_atmosphereMat!, 0, MeshTopology.Triangles, 3);
        else if (m_skyboxSphere.Exists() && GetSkyboxMaterial(atmosphere) is { } skyboxMaterial)
        {
            // The sphere is centered on the camera, which is at the origin for the cubemap.
            Vector3 center = captureSkylight ? Vector3.zero : camera.transform.position;
            var model = Matrix4x4.TRS(center, Quaternion.identity, Vector3.one * atmosphere.MeshScale.value);
            ctx.cmd.DrawMesh(m_skyboxSphere, model, skyboxMaterial, 0, 0);
        }
        ctx.Execute();
    }

    /// <summary>
    /// Picks the first existing material in this order: that of the volume, the default of this
    /// feature, the skybox of the scene. Returns null if there is none, and DrawSky then skips the
    /// sphere. SetUpCapture also hashes the result, so another choice here redraws the cubemap.
    /// </summary>
    Material? GetSkyboxMaterial(SkyAtmosphere atmosphere) =>
        atmosphere.SkyboxMaterial.value is { } volumeMaterial && volumeMaterial.Exists() ? volumeMaterial
        : m_skyBoxMat.Exists() ? m_skyBoxMat
        : SceneLighting.skybox is { } sceneMaterial && sceneMaterial.Exists() ? sceneMaterial
        : null;

    static void SetUpSky(PassSetUpContext ctx, ref DummyData data)
    {
        ctx.pass.InputTexture(RTNameConst.SkyViewLut, InputIDConst.SkyViewLut);
        ctx.pass.InputTexture(RTNameConst.TransmittanceLut, InputIDConst.TransmittanceLut);
        ctx.pass.OutputTexture(RTNameConst.PrePassOut, NBRPTextureUsage.ColorBuffer);
        ctx.pass.OutputTexture(RTNameConst.DepthBuffer, NBRPTextureUsage.DepthBuffer);
    }

    void RenderSky(PassRenderContext ctx, ref DummyData data)
    {
        CameraData camera = ctx.graph.FrameData.cameraData;
        DrawSky(ctx, camera.ViewMatrix, new((int)camera.pixelWidth, (int)camera.pixelHeight), captureSkylight: false);
        // DrawSky has replaced the view and projection, so they are restored for the draws that
        // follow.
        ctx.RestoreView();
    }

    void SetUpCapture(PassSetUpContext ctx, ref SkylightData data)
    {
        SkyAtmosphere atmosphere = Atmosphere;
        // Faces are square, so only x of the setting counts.
        int size = atmosphere.SkylightCubemapSize.x;
        // The mip chain goes down to a single texel: a size of 128 gives log2 = 7, plus 1 for the
        // full size, so 8 levels.
        var desc = new TextureDesc(size, size)
        {
            dimension = TextureDimension.Cube,
            colorFormat = GraphicsFormat.R16G16B16A16_SFloat,
            enableRandomWrite = true,
            useMipMap = true,
            mipCount = (int)MathF.Ceiling(MathF.Log2(size)) + 1,
        };
        // Everything that changes the picture in the cubemap must be part of this hash, or the old
        // picture would stay in use. The skybox material counts only while it is drawn, so
        // changing an unused one causes no redraw.
        int contentHash = HashCode.Combine(
            GetSkyHash(ctx.graph),
            atmosphere.UseSkybox.value,
            atmosphere.UseSkybox.value ? GetSkyboxMaterial(atmosphere) : null,
            RenderFeatureExponentialHeightFog.GetFogHash(ctx.graph),
            RainAmount
        );
        data.Sky = ctx.graph.CreatePersistentTexture(RTNameConst.SkylightCaptureReflection, desc, out data.IsNew, contentHash);
        ctx.pass.InputTexture(RTNameConst.SkyViewLut, InputIDConst.SkyViewLut);
        ctx.pass.InputTexture(RTNameConst.TransmittanceLut, InputIDConst.TransmittanceLut);
        // RenderCapture also draws the fog over each face, and the fog reads the distant sky
        // light.
        RenderFeatureExponentialHeightFog.DeclareSkylight(ctx);
        // RenderCapture binds the faces one by one, so the cubemap is not declared as a color
        // buffer here.
        ctx.pass.OutputTexture(data.Sky, NBRPTextureUsage.Uniform);
    }

    void RenderCapture(PassRenderContext ctx, ref SkylightData data)
    {
        // Leaving here also keeps the IrradiancePoint entry as it is, so the ambient light is not
        // recalculated for an unchanged sky.
        if (!data.IsNew)
            return;
        RenderTexture cubemap = ctx.pass.ResM.GetRenderTexture(data.Sky)!;
        for (int face = 0; face < FaceCount; face++)
        {
            ctx.cmd.SetRenderTarget(new RenderTargetId(cubemap, 0, face));
            // Only the first three rows are replaced and their fourth column stays 0, so the view
            // has no translation and looks from the origin. Face 2, for example, takes entries 6
            // to 8 of the table.
            Matrix4x4 view = Matrix4x4.identity;
            for (int row = 0; row < 3; row++)
                view.SetRow(row, kCubemapOrthoBases[face * 3 + row]);
            DrawSky(ctx, view, new(cubemap.width, cubemap.width), captureSkylight: true);
            // The fog is laid over the face that is still bound, so it must follow the sky.
            // Without an active fog feature, the call is skipped.
            ctx.graph.GetActiveRenderFeature<RenderFeatureExponentialHeightFog>()?.DrawOverCapture(ctx, view);
        }
        // Runs after the loop because the smaller levels are made from the finished faces.
        ctx.cmd.GenerateMips(cubemap);
        ctx.RestoreView();
        // Requests new ambient light from RenderIrradiance, which would otherwise return early.
        ctx.graph.FrameData.isPassRendered[IrradiancePoint] = false;
    }

    static void SetUpIrradiance(PassSetUpContext ctx, ref SkylightData data)
    {
        const string Name = RTNameConst.SkyIrradianceEnvironmentMap;
        // Room for 7 vectors of 16 bytes, 112 bytes in total. The layout must match what the
        // kernel writes.
        var desc = new ComputeBufferDesc(Name, 7, 4 * sizeof(float), ComputeBufferType.Default, ComputeBufferMode.Immutable);
        data.Light = ctx.pass.OutputBuffer(ctx.graph.CreateComputeBuffer(Name, desc, global: true));
        // Reading the cubemap makes this pass depend on the capture.
        data.Sky = ctx.pass.InputTexture(RTNameConst.SkylightCaptureReflection);
        ctx.pass.AsyncCompute = true;
    }

    void RenderIrradiance(PassRenderContext ctx, ref SkylightData data)
    {
        // A missing entry counts as false, so the first run always calculates the light.
        if (ctx.graph.FrameData.isPassRendered.GetValueOrDefault(IrradiancePoint))
            return;
        ComputeShader shader = m_skylightCaptureShader!;
        int kernel = shader.FindKernel("ComputeSkyEnvMapDiffuseIrradianceCS");
        ctx.cmd.SetGlobalBuffer(uniformSphereSamples, UniformSphereSamplesBuffer);
        ctx.cmd.SetComputeTexture(shader, kernel, sourceCubemap, ctx.pass.GetGraphicIdentier(data.Sky));
        // The solid angle assumes 64 samples, about 0.196 steradians each. If SphereSamplesPerAxis
        // changes, the constant must change with it, or the ambient light gets too bright or too
        // dark.
        ctx.cmd.SetComputeFloat(shader, sampleSolidAngle, SampleSolidAngle);
        ctx.cmd.SetComputeBuffer(shader, kernel, irradianceOutput, ctx.pass.GetGraphicBuffer(data.Light));
        ctx.cmd.Dispatch(shader, kernel, 1, 1, 1);
        ctx.graph.FrameData.isPassRendered[IrradiancePoint] = true;
    }

    /// <summary>
    /// Shared by two passes: the capture fills Sky and IsNew, the irradiance pass fills Sky and
    /// Light.
    /// </summary>
    struct SkylightData
    {
        public ResourceProxy Sky;
        public ResourceProxy Light;
        public bool IsNew;
    }
}
