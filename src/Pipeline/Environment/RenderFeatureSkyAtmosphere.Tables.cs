/*
 * Fills four lookup tables with compute kernels and supplies the sphere samples and size vectors
 * that the sky drawing also uses. Two tables, transmittance and multiple scattering, depend only
 * on the medium; the sky view and the distant light are calculated from them. SetUpTables creates
 * all four as persistent textures with a content hash, and RenderTables recalculates only what is
 * out of date, in the order of these dependencies. Medium tables are copied from
 * AtmosphereTableCache if it has a match. The kernel for the distant light also writes to a
 * buffer, through which AtmosphereColorReadback returns colors to the CPU.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Calculates the lookup tables of the atmosphere: the transmittance of the air, the multiple scattering, and the colors of the
// sky as seen from the camera.
public sealed partial class RenderFeatureSkyAtmosphere
{
    /// <summary>
    /// The name of the table in the render graph. It is internal because the fog declares the table
    /// as its input, and it differs from the shader property that the fog binds it to.
    /// </summary>
    internal const string DistantSkylight = "DistantSkylightLutTexture";
    /// <summary>
    /// Must be off while the medium tables are calculated, since the scattering table is not ready
    /// then, and on for the sky tables, which read it.
    /// </summary>
    const string MultiScattering = "MULTISCATTERING_APPROX_SAMPLING_ENABLED";
    /// <summary>
    /// Squared, this gives the 64 samples on which SampleSolidAngle relies.
    /// </summary>
    const int SphereSamplesPerAxis = 8;

    static readonly int uniformSphereSamples = Shader.PropertyToID("UniformSphereSamplesBuffer");
    static readonly int skyLuminanceFactor = Shader.PropertyToID("SkyLuminanceFactor");
    static readonly int skyViewLutReferential = Shader.PropertyToID("SkyViewLutReferential");
    static readonly int skyPlanetCenterAndViewHeight = Shader.PropertyToID("SkyPlanetCenterAndViewHeight");
    static readonly int skyWorldCameraOrigin = Shader.PropertyToID("SkyWorldCameraOrigin");
    static readonly int light0Illuminance = Shader.PropertyToID("Light0Illuminance");
    static readonly int skyViewLutSize = Shader.PropertyToID("SkyViewLutSizeAndInvSize");
    static readonly int bottomRadius = Shader.PropertyToID("BottomRadiusKm");
    static readonly int topRadius = Shader.PropertyToID("TopRadiusKm");

    static readonly Vector4[] sampleDir = new Vector4[SphereSamplesPerAxis * SphereSamplesPerAxis];

    /// <summary>The compute shader that calculates the lookup tables. Each table has its own kernel.</summary>
    public ComputeShader? m_lutShader;

    /// <summary>Gets a buffer with 64 evenly distributed directions.</summary>
    public static ComputeBuffer UniformSphereSamplesBuffer => field.Exists() ? field : field = CreateSphereSamples();

    /// <summary>
    /// Runs again whenever the buffer no longer exists. The fixed seed yields the same directions
    /// each time, so the ambient light does not shift when the buffer is recreated.
    /// </summary>
    static ComputeBuffer CreateSphereSamples()
    {
        const int SamplesPerAxis = SphereSamplesPerAxis;
        // Stratified sampling: a random direction in each of 64 equal parts of the sphere.
        var random = new System.Random(20210331);
        for (int i = 0; i < SamplesPerAxis; i++)
        for (int j = 0; j < SamplesPerAxis; j++)
        {
            // Bands of equal height on a sphere have equal area, so i divides the height evenly.
            // For i = 0 and a random value of 0.5, up is 1 - 2 * 0.5 / 8 = 0.875 and the radius
            // below is about 0.484.
            float up = 1f - 2f * (i + random.NextSingle()) / SamplesPerAxis;
            // Max prevents the square root of a slightly negative number, which would be NaN.
            float radius = MathF.Sqrt(MathF.Max(1f - up * up, 0f));
            // The second axis divides the circle into 8 sectors of 45 degrees, with a random angle
            // inside sector j.
            var (sin, cos) = MathF.SinCos(2f * MathF.PI * (j + random.NextSingle()) / SamplesPerAxis);
            sampleDir[i + SamplesPerAxis * j] = new(cos * radius, up, sin * radius, 0f);
        }
        var buffer = new ComputeBuffer(sampleDir.Length, 4 * sizeof(float));
        buffer.SetData(sampleDir);
        return buffer;
    }

    static void SetUpTables(PassSetUpContext ctx, ref LutData data)
    {
        SkyAtmosphere atmosphere = Atmosphere;
        // Two hashes keep the costs apart: a change that affects only the sky hash leaves the
        // medium tables untouched.
        int mediumHash = GetMediumHash(atmosphere);
        int skyHash = GetSkyHash(ctx.graph);
        data.Transmittance = CreateTable(
            RTNameConst.TransmittanceLut,
            atmosphere.TransmittranceLutSize,
            mediumHash,
            out data.IsMediumNew
        );
        data.MultiScattering = CreateTable(
            RTNameConst.MultiScatteredLuminanceLut,
            atmosphere.MultiScatteredLuminanceLutSize,
            mediumHash,
            out bool isScatteringNew
        );
        // Both medium tables are calculated together, so one new table is enough to redo the pair.
        data.IsMediumNew |= isScatteringNew;
        data.SkyView = CreateTable(RTNameConst.SkyViewLut, atmosphere.SkyViewLutSize, skyHash, out data.IsSkyNew);
        // The same flag covers the sky view and this single texel, because RenderSkyTables fills
        // both.
        data.Distant = CreateTable(DistantSkylight, Vector2Int.one, skyHash, out bool isDistantNew);
        data.IsSkyNew |= isDistantNew;
        ctx.pass.AsyncCompute = true;

        ResourceProxy CreateTable(string name, Vector2Int size, int contentHash, out bool isNew)
        {
            // The sky table is magnified on the screen. In the smaller format, with 6 bits per color, banding would be visible.
            bool isDisplayed = name == RTNameConst.SkyViewLut;
            // Random write access is required because the kernels write to the tables directly.
            var desc = new TextureDesc(size.x, size.y)
            {
                colorFormat = isDisplayed ? GraphicsFormat.R16G16B16A16_SFloat : GraphicsFormat.B10G11R11_UFloat,
                enableRandomWrite = true,
            };
            return ctx.pass.OutputTexture(ctx.graph.CreatePersistentTexture(name, desc, out isNew, contentHash));
        }
    }

    void RenderTables(PassRenderContext ctx, ref LutData data)
    {
        // Called even if no table has changed, so that colors requested in an earlier frame still
        // arrive.
        ctx.graph.FrameData.atmosphereColors.ReadFinished();
        if (data.IsMediumNew || data.IsSkyNew)
        {
            // The shader parameters may have been set for another camera.
            SetMediumParameters(ctx.cmd, Atmosphere);
            // The medium comes first because the sky tables read its results. For the same reason,
            // a new medium always leads to new sky tables, but not the other way round.
            if (data.IsMediumNew)
                UpdateMediumTables(ctx, data);
            RenderSkyTables(ctx, data);
        }
        ctx.graph.FrameData.isPassRendered[(int)InjectPoint.RenderSkyAtmosphereLUTs] = true;
    }

    void UpdateMediumTables(PassRenderContext ctx, in LutData data)
    {
        int mediumHash = GetMediumHash(Atmosphere);
        RenderTexture transmittance = ctx.pass.ResM.GetRenderTexture(data.Transmittance)!;
        RenderTexture multiScattering = ctx.pass.ResM.GetRenderTexture(data.MultiScattering)!;
        if (AtmosphereTableCache.TryCopy(ctx.cmd, mediumHash, transmittance, multiScattering))
            return;
        // The counter is compared before and after the work. If it has changed, draws were missing
        // and the tables may be incomplete, so they are not stored, where other cameras would copy
        // them.
        long missingBefore = ctx.context.MissingDraws;
        RenderMediumTables(ctx, data);
        // The recorded commands must be executed before the comparison, or the counter could not
        // reflect them.
        ctx.Execute();
        if (ctx.context.MissingDraws == missingBefore)
            AtmosphereTableCache.Store(ctx.cmd, mediumHash, transmittance, multiScattering);
    }

    void RenderMediumTables(PassRenderContext ctx, in LutData data)
    {
        SkyAtmosphere atmosphere = Atmosphere;
        ctx.cmd.SetGlobalBuffer(uniformSphereSamples, UniformSphereSamplesBuffer);
        // The keyword is global, and RenderSkyTables leaves it enabled, so it has to be reset
        // here.
        ctx.cmd.DisableKeyword(MultiScattering);
        // Transmittance must be first: the scattering kernel reads it.
        RenderTable(
            ctx,
            "RenderTransmittanceLutCS",
            "TransmittanceLut",
            data.Transmittance,
            atmosphere.TransmittranceLutSize,
            data
        );
        RenderTable(
            ctx,
            "RenderMultiScatteredLuminanceLutCS",
            "MultiScatteredLuminanceLut",
            data.MultiScattering,
            atmosphere.MultiScatteredLuminanceLutSize,
            data
        );
    }

    void RenderSkyTables(PassRenderContext ctx, in LutData data)
    {
        AtmosphereColorReadback atmosphereColors = ctx.graph.FrameData.atmosphereColors;
        SkyAtmosphere atmosphere = Atmosphere;
        CommandBuffer cmd = ctx.cmd;
        cmd.SetComputeVector(m_lutShader!, skyPlanetCenterAndViewHeight, atmosphere.SkyPlanetCenterAndViewHeight);
        cmd.SetComputeVector(m_lutShader!, skyWorldCameraOrigin, atmosphere.SkyWorldCameraOrigin);
        cmd.SetComputeVector(m_lutShader!, light0Illuminance, atmosphere.Light0Illuminance);
        cmd.SetComputeMatrix(m_lutShader!, skyViewLutReferential, atmosphere.SkyViewLutReferential);
        cmd.SetComputeFloat(m_lutShader!, topRadius, atmosphere.TopRadiusKm);
        cmd.SetGlobalVector(skyLuminanceFactor, atmosphere.uSkyLuminanceFactor);
        cmd.EnableKeyword(MultiScattering);
        RenderTable(ctx, "RenderSkyViewLutCS", "SkyViewLut", data.SkyView, atmosphere.SkyViewLutSize, data);
        int distantKernel = m_lutShader!.FindKernel("RenderDistantSkyLightLutCS");
        // RenderTable binds only textures and sizes, so this buffer must be bound before the
        // dispatch below.
        cmd.SetComputeBuffer(
            m_lutShader,
            distantKernel,
            AtmosphereColorReadback.BufferProperty,
            atmosphereColors.GetNextBuffer()
        );
        RenderTable(ctx, "RenderDistantSkyLightLutCS", "DistantSkyLightLut", data.Distant, Vector2Int.one, data);
        // The column is not negated, so the vector points along the light. Scaled by the
        // illuminance, it changes when the sun turns as well as when its brightness changes.
        Vector3 toSun = GetSun(ctx.graph).localToWorldMatrix.GetColumn(2);
        // After a gradual change, the colors may arrive some frames later through ReadFinished.
        // After an abrupt one, outdated colors would be visible, so the code waits for the new
        // ones.
        if (!atmosphereColors.HasChangedAbruptly(toSun * ((Vector3)atmosphere.Light0Illuminance).magnitude))
            return;
        // The dispatch must be submitted first, or the wait below would be for work that has not
        // started.
        ctx.Execute();
        atmosphereColors.WaitAndRead();
    }

    /// <summary>Fills a lookup table. The kernel can read the tables that were filled before.</summary>
    void RenderTable(PassRenderContext ctx, string kernelName, string name, ResourceProxy table, Vector2Int size, in LutData data)
    {
        ComputeShader shader = m_lutShader!;
        int kernel = shader.FindKernel(kernelName);
        // A table is never bound as an input of the kernel that writes it. Transmittance gets no
        // input table, scattering gets transmittance, and the sky tables get both.
        if (table != data.Transmittance)
            ctx.cmd.SetComputeTexture(shader, kernel, InputIDConst.TransmittanceLut, GetIdentifier(data.Transmittance));
        if (table != data.Transmittance && table != data.MultiScattering)
            ctx.cmd.SetComputeTexture(
                shader,
                kernel,
                InputIDConst.MultiScatteredLuminanceLut,
                GetIdentifier(data.MultiScattering)
            );
        // The property names are built from the table name: "SkyViewLut" gives
        // "SkyViewLutSizeAndInvSize" and "SkyViewLutUAV". Renaming a table here therefore requires
        // the same change in the shader.
        ctx.cmd.SetComputeVector(shader, Shader.PropertyToID(name + "SizeAndInvSize"), GetSizeAndInverse(size));
        ctx.cmd.SetComputeTexture(shader, kernel, Shader.PropertyToID(name + "UAV"), GetIdentifier(table));
        // One group per 8 texels on each axis, rounded up so that the edge is covered: 100 texels
        // need 107 / 8 = 13 groups, and the single texel of the distant light needs 1.
        ctx.cmd.Dispatch(shader, kernel, (size.x + 7) / 8, (size.y + 7) / 8, 1);

        RenderTargetId GetIdentifier(ResourceProxy handle) => ctx.pass.GetGraphicIdentier(handle);
    }

    /// <summary>
    /// Sets the parameters on the compute shader itself, where they stay until they are
    /// overwritten. A new setting of the medium must be added here and also to GetMediumHash, or
    /// changing it would not refresh the tables.
    /// </summary>
    void SetMediumParameters(CommandBuffer cmd, SkyAtmosphere atmosphere)
    {
        SetFloat("BottomRadiusKm", atmosphere.BottomRadiusKm);
        SetFloat("TopRadiusKm", atmosphere.TopRadiusKm);
        SetFloat("MultiScatteringFactor", atmosphere.uMultiScatteringFactor);
        SetFloat("RayleighDensityExpScale", atmosphere.RayleighDensityExpScale);
        SetFloat("MiePhaseG", atmosphere.uMieAnisotropy);
        SetFloat("MieDensityExpScale", atmosphere.MieDensityExpScale);
        SetFloat("AbsorptionDensity0LayerWidth", atmosphere.AbsorptionDensity0LayerWidth);
        SetFloat("AbsorptionDensity0LinearTerm", atmosphere.AbsorptionDensity0LinearTerm);
        SetFloat("AbsorptionDensity1LinearTerm", atmosphere.AbsorptionDensity1LinearTerm);
        SetFloat("AbsorptionDensity0ConstantTerm", atmosphere.AbsorptionDensity0ConstantTerm);
        SetFloat("AbsorptionDensity1ConstantTerm", atmosphere.AbsorptionDensity1ConstantTerm);
        SetColor("MieScattering", atmosphere.uMieScattering);
        SetColor("MieAbsorption", atmosphere.uMieAbsorption);
        SetColor("MieExtinction", atmosphere.MieExtinction);
        SetColor("GroundAlbedo", atmosphere.uGroundAlbedo);
        SetColor("RayleighScattering", atmosphere.uRayleighScattering);
        SetColor("AbsorptionExtinction", atmosphere.uOtherAbsorption);

        void SetFloat(string name, float value) => cmd.SetComputeFloat(m_lutShader!, Shader.PropertyToID(name), value);
        // Replaces w with 1, so whatever the setting holds there does not reach the shader.
        void SetColor(string name, Vector4 value) =>
            cmd.SetComputeVector(m_lutShader!, Shader.PropertyToID(name), value with { w = 1f });
    }

    /// <summary>
    /// A size of 256 x 128 gives (256, 128, 0.00390625, 0.0078125). Both sides must be above 0, or
    /// the inverse is infinite.
    /// </summary>
    static Vector4 GetSizeAndInverse(Vector2Int size) => new(size.x, size.y, 1f / size.x, 1f / size.y);

    /// <summary>
    /// Filled by SetUpTables and read by RenderTables and its helpers.
    /// </summary>
    struct LutData
    {
        public ResourceProxy Transmittance;
        public ResourceProxy MultiScattering;
        public ResourceProxy SkyView;

        /// <summary>The average light of the whole sky, as a single texel.</summary>
        public ResourceProxy Distant;
        /// <summary>
        /// True if either medium table needs new content.
        /// </summary>
        public bool IsMediumNew;
        public bool IsSkyNew;
    }
}
