using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Calculates the lookup tables of the atmosphere: the transmittance of the air, the multiple scattering, and the colors of the
// sky as seen from the camera.
public sealed partial class RenderFeatureSkyAtmosphere
{
    internal const string DistantSkylight = "DistantSkylightLutTexture";
    const string MultiScattering = "MULTISCATTERING_APPROX_SAMPLING_ENABLED";
    const int SphereSamplesAcross = 8;

    static readonly int uniformSphereSamples = Shader.PropertyToID("UniformSphereSamplesBuffer");
    static readonly int skyLuminanceFactor = Shader.PropertyToID("SkyLuminanceFactor");
    static readonly int skyViewLutReferential = Shader.PropertyToID("SkyViewLutReferential");
    static readonly int skyPlanetCenterAndViewHeight = Shader.PropertyToID("SkyPlanetCenterAndViewHeight");
    static readonly int skyWorldCameraOrigin = Shader.PropertyToID("SkyWorldCameraOrigin");
    static readonly int light0Illuminance = Shader.PropertyToID("Light0Illuminance");
    static readonly int skyViewLutSize = Shader.PropertyToID("SkyViewLutSizeAndInvSize");
    static readonly int bottomRadius = Shader.PropertyToID("BottomRadiusKm");
    static readonly int topRadius = Shader.PropertyToID("TopRadiusKm");

    static readonly Vector4[] m_SampleDir = new Vector4[SphereSamplesAcross * SphereSamplesAcross];

    /// <summary>Calculates the lookup tables. Each table has its own kernel.</summary>
    public ComputeShader? m_lutShader;

    /// <summary>Gets a buffer with 64 evenly distributed directions.</summary>
    public static ComputeBuffer UniformSphereSamplesBuffer => field.Exists() ? field : field = CreateSphereSamples();

    static ComputeBuffer CreateSphereSamples()
    {
        const int Across = SphereSamplesAcross;
        // Stratified sampling: a random direction in each of 64 equal parts of the sphere.
        var random = new System.Random(20210331);
        for (int i = 0; i < Across; i++)
        for (int j = 0; j < Across; j++)
        {
            float up = 1f - 2f * (i + random.NextSingle()) / Across;
            float level = MathF.Sqrt(MathF.Max(1f - up * up, 0f));
            var (sin, cos) = MathF.SinCos(2f * MathF.PI * (j + random.NextSingle()) / Across);
            m_SampleDir[i + Across * j] = new(cos * level, up, sin * level, 0f);
        }
        var buffer = new ComputeBuffer(m_SampleDir.Length, 4 * sizeof(float));
        buffer.SetData(m_SampleDir);
        return buffer;
    }

    static void SetUpTables(PassSetUpContext ctx, ref LutData data)
    {
        SkyAtmosphere air = Air;
        int medium = HashOfMedium(air);
        int sky = HashOfSky(ctx.graph);
        data.Transmittance = Table(RTNameConst.TransmittanceLut, air.TransmittranceLutSize, medium, out data.IsMediumNew);
        data.MultiScattering = Table(
            RTNameConst.MultiScatteredLuminanceLut,
            air.MultiScatteredLuminanceLutSize,
            medium,
            out bool isScatteringNew
        );
        data.IsMediumNew |= isScatteringNew;
        data.SkyView = Table(RTNameConst.SkyViewLut, air.SkyViewLutSize, sky, out data.IsSkyNew);
        data.Distant = Table(DistantSkylight, Vector2Int.one, sky, out bool isDistantNew);
        data.IsSkyNew |= isDistantNew;
        ctx.pass.AsyncCompute = true;

        ResourceProxy Table(string name, Vector2Int size, int madeFrom, out bool isNew)
        {
            // The sky table is magnified on the screen. In the smaller format, with 6 bits per color, banding would be visible.
            bool isSeen = name == RTNameConst.SkyViewLut;
            var desc = new TextureDesc(size.x, size.y)
            {
                colorFormat = isSeen ? GraphicsFormat.R16G16B16A16_SFloat : GraphicsFormat.B10G11R11_UFloat,
                enableRandomWrite = true,
            };
            return ctx.pass.OutputTexture(ctx.graph.CreateLastingTexture(name, desc, out isNew, madeFrom));
        }
    }

    void RenderTables(PassRenderContext ctx, ref LutData data)
    {
        ctx.graph.FrameData.airLight.Read();
        if (data.IsMediumNew || data.IsSkyNew)
        {
            // The shader parameters may have been set for another camera.
            SetMedium(ctx.cmd, Air);
            if (data.IsMediumNew)
                FindMedium(ctx, data);
            RenderView(ctx, data);
        }
        ctx.graph.FrameData.isPassRendered[(int)InjectPoint.RenderSkyAtmosphereLUTs] = true;
    }

    void FindMedium(PassRenderContext ctx, in LutData data)
    {
        int values = HashOfMedium(Air);
        RenderTexture transmittance = ctx.pass.ResM.GetRenderTexture(data.Transmittance)!;
        RenderTexture multiScattering = ctx.pass.ResM.GetRenderTexture(data.MultiScattering)!;
        if (KnownMedium.TryCopy(ctx.cmd, values, transmittance, multiScattering))
            return;
        long missing = ctx.context.Missing;
        RenderMedium(ctx, data);
        ctx.Execute();
        if (ctx.context.Missing == missing)
            KnownMedium.Keep(ctx.cmd, values, transmittance, multiScattering);
    }

    void RenderMedium(PassRenderContext ctx, in LutData data)
    {
        SkyAtmosphere air = Air;
        ctx.cmd.SetGlobalBuffer(uniformSphereSamples, UniformSphereSamplesBuffer);
        ctx.cmd.DisableKeyword(MultiScattering);
        Make(ctx, "RenderTransmittanceLutCS", "TransmittanceLut", data.Transmittance, air.TransmittranceLutSize, data);
        Make(
            ctx,
            "RenderMultiScatteredLuminanceLutCS",
            "MultiScatteredLuminanceLut",
            data.MultiScattering,
            air.MultiScatteredLuminanceLutSize,
            data
        );
    }

    void RenderView(PassRenderContext ctx, in LutData data)
    {
        AirLight airLight = ctx.graph.FrameData.airLight;
        SkyAtmosphere air = Air;
        CommandBuffer cmd = ctx.cmd;
        cmd.SetComputeVector(m_lutShader!, skyPlanetCenterAndViewHeight, air.SkyPlanetCenterAndViewHeight);
        cmd.SetComputeVector(m_lutShader!, skyWorldCameraOrigin, air.SkyWorldCameraOrigin);
        cmd.SetComputeVector(m_lutShader!, light0Illuminance, air.Light0Illuminance);
        cmd.SetComputeMatrix(m_lutShader!, skyViewLutReferential, air.SkyViewLutReferential);
        cmd.SetComputeFloat(m_lutShader!, topRadius, air.TopRadiusKm);
        cmd.SetGlobalVector(skyLuminanceFactor, air.uSkyLuminanceFactor);
        cmd.EnableKeyword(MultiScattering);
        Make(ctx, "RenderSkyViewLutCS", "SkyViewLut", data.SkyView, air.SkyViewLutSize, data);
        int distant = m_lutShader!.FindKernel("RenderDistantSkyLightLutCS");
        cmd.SetComputeBuffer(m_lutShader, distant, AirLight.Property, airLight.Next());
        Make(ctx, "RenderDistantSkyLightLutCS", "DistantSkyLightLut", data.Distant, Vector2Int.one, data);
        Vector3 toSun = Sun(ctx.graph).localToWorldMatrix.GetColumn(2);
        if (!airLight.HasJumped(toSun * ((Vector3)air.Light0Illuminance).magnitude))
            return;
        ctx.Execute();
        airLight.ReadNow();
    }

    /// <summary>Fills a lookup table. The kernel can read the tables that were filled before.</summary>
    void Make(PassRenderContext ctx, string kernelName, string name, ResourceProxy table, Vector2Int size, in LutData data)
    {
        ComputeShader shader = m_lutShader!;
        int kernel = shader.FindKernel(kernelName);
        if (table != data.Transmittance)
            ctx.cmd.SetComputeTexture(shader, kernel, InputIDConst.TransmittanceLut, Identifier(data.Transmittance));
        if (table != data.Transmittance && table != data.MultiScattering)
            ctx.cmd.SetComputeTexture(shader, kernel, InputIDConst.MultiScatteredLuminanceLut, Identifier(data.MultiScattering));
        ctx.cmd.SetComputeVector(shader, Shader.PropertyToID(name + "SizeAndInvSize"), SizeAndInverse(size));
        ctx.cmd.SetComputeTexture(shader, kernel, Shader.PropertyToID(name + "UAV"), Identifier(table));
        ctx.cmd.Dispatch(shader, kernel, (size.x + 7) / 8, (size.y + 7) / 8, 1);

        RenderTargetId Identifier(ResourceProxy handle) => ctx.pass.GetGraphicIdentier(handle);
    }

    void SetMedium(CommandBuffer cmd, SkyAtmosphere air)
    {
        Number("BottomRadiusKm", air.BottomRadiusKm);
        Number("TopRadiusKm", air.TopRadiusKm);
        Number("MultiScatteringFactor", air.uMultiScatteringFactor);
        Number("RayleighDensityExpScale", air.RayleighDensityExpScale);
        Number("MiePhaseG", air.uMieAnisotropy);
        Number("MieDensityExpScale", air.MieDensityExpScale);
        Number("AbsorptionDensity0LayerWidth", air.AbsorptionDensity0LayerWidth);
        Number("AbsorptionDensity0LinearTerm", air.AbsorptionDensity0LinearTerm);
        Number("AbsorptionDensity1LinearTerm", air.AbsorptionDensity1LinearTerm);
        Number("AbsorptionDensity0ConstantTerm", air.AbsorptionDensity0ConstantTerm);
        Number("AbsorptionDensity1ConstantTerm", air.AbsorptionDensity1ConstantTerm);
        Shade("MieScattering", air.uMieScattering);
        Shade("MieAbsorption", air.uMieAbsorption);
        Shade("MieExtinction", air.MieExtinction);
        Shade("GroundAlbedo", air.uGroundAlbedo);
        Shade("RayleighScattering", air.uRayleighScattering);
        Shade("AbsorptionExtinction", air.uOtherAbsorption);

        void Number(string name, float value) => cmd.SetComputeFloat(m_lutShader!, Shader.PropertyToID(name), value);
        void Shade(string name, Vector4 value) =>
            cmd.SetComputeVector(m_lutShader!, Shader.PropertyToID(name), value with { w = 1f });
    }

    static Vector4 SizeAndInverse(Vector2Int size) => new(size.x, size.y, 1f / size.x, 1f / size.y);

    struct LutData
    {
        public ResourceProxy Transmittance;
        public ResourceProxy MultiScattering;
        public ResourceProxy SkyView;

        /// <summary>The average light of the whole sky, as a single texel.</summary>
        public ResourceProxy Distant;
        public bool IsMediumNew;
        public bool IsSkyNew;
    }
}
