using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Renders the lens flares of <see cref="LensFlares"/>. Each bright point is drawn as a sprite with the shape of the aperture.
/// The result is added to the enhanced bloom eight times at different scales around the center of the frame.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureLensFlares : INBRPRenderFeature
{
    static readonly int size = Shader.PropertyToID("BufferSizeAndInvSize");
    static readonly int inputTexture = Shader.PropertyToID("InputTexture");
    static readonly int flareColor = Shader.PropertyToID("FlareColor");
    static readonly int posScaleBias = Shader.PropertyToID("PosScaleBias");

    readonly RenderFunc<LensFlaresData> render;

    /// <summary>The material with two passes: one sprite per bright point, and a scaled copy of all sprites.</summary>
    public Material? m_mat;

    /// <summary>The aperture shape if the volumes specify none.</summary>
    public Texture? m_bokeh;

    public RenderFeatureLensFlares() => render = Render;

    static LensFlares Settings => VolumeManager.stack.GetComponent<LensFlares>();

    /// <summary>
    /// Gets a mesh with two triangles whose vertices only contain their indices. The shader calculates the positions.
    /// </summary>
    static Mesh SpriteMesh =>
        field.Exists()
            ? field
            : field = new()
            {
                name = "Flare Sprite",
                vertices = [default, new(1f, 0f, 0f), new(2f, 0f, 0f), new(3f, 0f, 0f), new(4f, 0f, 0f), new(5f, 0f, 0f)],
                triangles = [0, 1, 2, 3, 4, 5],
            };

    static Mesh SquareMesh =>
        field.Exists()
            ? field
            : field = new()
            {
                name = "Flare Square",
                vertices = [new(1f, 1f, 0f), new(0f, 1f, 0f), new(1f, 0f, 0f), new(1f, 0f, 0f), new(0f, 1f, 0f), default],
                uv = [new(1f, 1f), new(0f, 1f), new(1f, 0f), new(1f, 0f), new(0f, 1f), default],
                triangles = [0, 1, 2, 3, 4, 5],
            };

    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph)
        && m_bokeh.Exists()
        && m_mat.Exists()
        && BloomSettings.Current is { mode.value: BloomMode.EnhancedBloom } bloom
        && bloom.IsActive()
        && Settings.IsActive();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        if (graph.HasActiveRenderFeature<RenderFeatureEnhancedBloom>())
            graph.AddRenderPass(RenderPassNameConst.LensFlares, (int)PostEffectInjectPoint.RenderLensFlares, SetUp, render);
    }

    /// <summary>Returns the scale of the copy with a tint. Negative values mean that the copy is upside down.</summary>
    internal static float GetScale(Color tint) => (tint.a * 7f - 3.5f) * 2f;

    static void SetUp(PassSetUpContext ctx, ref LensFlaresData data)
    {
        data.output = ctx.pass.OutputTexture(RTNameConst.BloomOutput, NBRPTextureUsage.Uniform);
        data.inputSceneColor = ctx.pass.InputTexture(RTNameConst.SceneColorQuarter);
        TextureDesc quarter = NBRPRenderUtils.GetDescription(
            ctx.graph.FrameData.cameraData,
            GraphicsFormat.B10G11R11_UFloat,
            0.25f
        );
        data.lensFlareBlur = ctx.graph.CreateInternalTexture("LensFlareBlur", quarter, ctx.pass);
    }

    void Render(PassRenderContext ctx, ref LensFlaresData data)
    {
        LensFlares settings = Settings;
        CameraData camera = ctx.graph.FrameData.cameraData;
        int width = Math.Max((int)(camera.pixelWidth * 0.25f), 1);
        int height = Math.Max((int)(camera.pixelHeight * 0.25f), 1);
        float kernelSize = settings.BokehSize.value * width * 0.01f;
        Texture? bokehShape = settings.BokehShape.value;
        Material material = m_mat!;
        material.SetVector("TileCount", new(width, height, 0f, 0f));
        material.SetFloat("KernelSize", kernelSize);
        material.SetFloat("KernelAreaInverse", 1f / MathF.Max(kernelSize * kernelSize, 1f));
        material.SetFloat("Threshold", settings.Threshold.value);
        material.SetTexture("BokehTexture", bokehShape.Exists() ? bokehShape : m_bokeh);
        ctx.cmd.SetGlobalVector(size, new(width, height, 1f / width, 1f / height));

        ctx.SetGlobalTexture(data.inputSceneColor, inputTexture);
        ctx.cmd.SetRenderTarget(ctx.pass.GetGraphicIdentier(data.lensFlareBlur));
        ctx.cmd.ClearTargets(depth: false, color: true, Color.black);
        ctx.cmd.DrawMeshInstancedProcedural(SpriteMesh, 0, material, 0, (width + 1) / 2 * ((height + 1) / 2));

        ctx.SetGlobalTexture(data.lensFlareBlur, inputTexture);
        ctx.cmd.SetRenderTarget(ctx.pass.GetGraphicIdentier(data.output));
        Color intensity = settings.Tint.value * (settings.Intensity.value * settings.Enable.blendFactor * 0.25f);
        foreach (Color tint in settings.GetTints())
        {
            float scale = GetScale(tint);
            ctx.cmd.SetGlobalVector(
                posScaleBias,
                new(scale * width, scale * height, width * (1f - scale) / 2f, height * (1f - scale) / 2f)
            );
            ctx.cmd.SetGlobalColor(flareColor, intensity * tint);
            ctx.cmd.DrawMesh(SquareMesh, Matrix4x4.identity, material, 0, 1);
        }
        ctx.Execute();
    }

    struct LensFlaresData
    {
        public ResourceProxy inputSceneColor;
        public ResourceProxy lensFlareBlur;
        public ResourceProxy output;
    }
}
