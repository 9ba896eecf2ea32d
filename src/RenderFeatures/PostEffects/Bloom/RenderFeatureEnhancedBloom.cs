/*
 * Extracts the bright areas at a quarter of the camera's size, downsamples them four times, and
 * combines the levels from coarse to fine, each with its own weight. The last pass adds the bright
 * texture as the fifth level and writes BloomOutput. SetUp fixes the texture sizes and Render
 * passes matching sizes from GetSize, so a changed divisor must be changed in both. Of the volume
 * settings, only threshold, intensity and tint are read in Render.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Renders a cinematic bloom with five levels of different strength. Lens flares use its result.</summary>
[ScriptApi]
public sealed class RenderFeatureEnhancedBloom : INBRPRenderFeaturePostEffect
{
    const string PassName = "Enhanced Bloom";
    /// <summary>
    /// Counts the downsampled textures without the bright one, so bloomTint needs LevelCount + 1
    /// entries. The divisor 32 in SetUp equals 8 &lt;&lt; (LevelCount - 2) and must follow a change
    /// of this number.
    /// </summary>
    const int LevelCount = 4;

    static readonly string[] downNames = BloomSettings.CreateNames("BloomDownSample", LevelCount);
    /// <summary>
    /// One name fewer than for downsampling, since merging four levels takes three steps.
    /// </summary>
    static readonly string[] upNames = BloomSettings.CreateNames("BloomUpSample", LevelCount - 1);

    /// <summary>The strength of each level, the finest first.</summary>
    static readonly float[] bloomTint = [0.3465f, 0.138f, 0.1176f, 0.066f, 0.066f];

    static readonly int threshold = Shader.PropertyToID("BloomThreshold");
    static readonly int downScale = Shader.PropertyToID("BloomDownScale");
    static readonly int upScale = Shader.PropertyToID("BloomUpScale");
    static readonly int size = Shader.PropertyToID("BufferSizeAndInvSize");
    static readonly int sizeA = Shader.PropertyToID("BufferASizeAndInvSize");
    static readonly int sizeB = Shader.PropertyToID("BufferBSizeAndInvSize");
    static readonly int upSize = Shader.PropertyToID("BloomUpSizeAndInvSize");
    static readonly int sceneColor = Shader.PropertyToID("SceneColorTexture");
    static readonly int downSource = Shader.PropertyToID("BloomDownSourceTexture");
    static readonly int upSourceA = Shader.PropertyToID("BloomUpSourceATexture");
    static readonly int upSourceB = Shader.PropertyToID("BloomUpSourceBTexture");
    static readonly int tintA = Shader.PropertyToID("BloomTintA");
    static readonly int tintB = Shader.PropertyToID("BloomTintB");
    static readonly int bloomColor = Shader.PropertyToID("BloomColor");
    static readonly int upTexture = Shader.PropertyToID("BloomUpTexture");
    static readonly int setUpTexture = Shader.PropertyToID("BloomSetup_BloomTexture");

    readonly RenderFunc<EnhancedBloomData> render;

    /// <summary>The material with four passes: bright areas, downsampling, combining two levels, and the final result.</summary>
    public Material? m_mat;

    public RenderFeatureEnhancedBloom() => render = Render;

    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph) && m_mat.Exists() && BloomSettings.IsModeActive(BloomMode.EnhancedBloom);

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(PassName, (int)PostEffectInjectPoint.RenderBloom, SetUp, render);

    static void SetUp(PassSetUpContext ctx, ref EnhancedBloomData data)
    {
        CameraData camera = ctx.graph.FrameData.cameraData;
        data.Input = ctx.pass.InputTexture(RTNameConst.PrePassOut);
        data.Bright = ctx.pass.OutputTexture(ctx.graph.CreateTexture(RTNameConst.SceneColorQuarter, Describe(camera, 4)));
        data.Output = ctx.pass.OutputTexture(ctx.graph.CreateTexture(RTNameConst.BloomOutput, Describe(camera, 4)));
        // The divisors are 8, 16, 32 and 64.
        for (int i = 0; i < LevelCount; i++)
            data.Down[i] = ctx.graph.CreateInternalTexture(downNames[i], Describe(camera, 8 << i), ctx.pass);
        // The divisors are 32, 16 and 8, so Up runs from coarse to fine, opposite to Down: Up[i]
        // has the size of Down[2 - i].
        for (int i = 0; i < LevelCount - 1; i++)
            data.Up[i] = ctx.graph.CreateInternalTexture(upNames[i], Describe(camera, 32 >> i), ctx.pass);
    }

    static TextureDesc Describe(CameraData camera, int divisor) =>
        NBRPRenderUtils.GetDescription(camera, GraphicsFormat.B10G11R11_UFloat, 1f / divisor);

    void Render(PassRenderContext ctx, ref EnhancedBloomData data)
    {
        Material material = m_mat!;
        Bloom bloom = BloomSettings.Current;
        CameraData camera = ctx.graph.FrameData.cameraData;
        // The default threshold of 0.9 is passed as -0.1. No gamma conversion takes place here,
        // unlike in BloomSettings.GetParameters.
        material.SetFloat(threshold, bloom.threshold.value - 1f);
        material.SetFloat(downScale, 2.64f);
        material.SetFloat(upScale, 1.32f);
        Params brightParams = ctx.pass.GetParam().Add(size, GetSize(camera, 0)).Add(sceneColor, data.Input);
        ctx.pass.DoFullScreenBlit(ctx, material, 0, data.Bright, brightParams);
        for (int i = 0; i < LevelCount; i++)
        {
            ResourceProxy source = i == 0 ? data.Bright : data.Down[i - 1];
            // This is the size of the source, not of the target: two halvings for Bright at i = 0,
            // three for Down[0] at i = 1.
            Params down = ctx.pass.GetParam().Add(size, GetSize(camera, i + 2)).Add(downSource, source);
            ctx.pass.DoFullScreenBlit(ctx, material, 1, data.Down[i], down);
        }

        float intensity = bloom.intensity.value * 0.125f;
        // Alpha is cleared so that the products below carry only color. The final pass sets its
        // own w.
        Vector4 tint = bloom.tint.value with { a = 0f };
        for (int i = 0; i < LevelCount - 1; i++)
        {
            // Runs 2, 1, 0. At i = 0, Down[2] is combined with Down[3], then Down[1] with Up[0],
            // and Down[0] with Up[1].
            int fineLevel = LevelCount - 2 - i;
            Params up = ctx
                .pass.GetParam()
                .Add(sizeA, GetSize(camera, fineLevel + 3))
                .Add(sizeB, GetSize(camera, fineLevel + 4))
                .Add(upSourceA, data.Down[fineLevel])
                .Add(upSourceB, i == 0 ? data.Down[LevelCount - 1] : data.Up[i - 1])
                .Add(tintA, tint * (intensity * bloomTint[fineLevel + 1]))
                .Add(
                    tintB,
                    i == 0 ? tint * (intensity * bloomTint[LevelCount]) : new Vector4(intensity, intensity, intensity, 0f)
                );
            ctx.pass.DoFullScreenBlit(ctx, material, 2, data.Up[i], up);
        }
        // Weight of the bright texture, the finest level. With an intensity of 1 and a white tint,
        // each color channel is 0.3465 * 0.5 = 0.17325, while w carries the plain intensity.
        Vector4 color = tint * (bloomTint[0] * bloom.intensity.value * 0.5f);
        Params outputParams = ctx
            .pass.GetParam()
            .Add(bloomColor, color with { w = bloom.intensity.value })
            .Add(upSize, GetSize(camera, 3))
            .Add(upTexture, data.Up[LevelCount - 2])
            .Add(setUpTexture, data.Bright);
        ctx.pass.DoFullScreenBlit(ctx, material, 3, data.Output, outputParams);
    }

    /// <summary>Returns the camera's size and its inverse after a number of halvings.</summary>
    static Vector4 GetSize(CameraData camera, int halvings)
    {
        // The shift rounds down, so a height of 1080 gives 67 after four halvings. The minimum of
        // 1 prevents a division by zero below.
        float width = Math.Max((int)camera.pixelWidth >> halvings, 1);
        float height = Math.Max((int)camera.pixelHeight >> halvings, 1);
        return new(width, height, 1f / width, 1f / height);
    }

    struct EnhancedBloomData
    {
        public LevelHandles Down;
        public LevelHandles Up;
        public ResourceProxy Bright;
        public ResourceProxy Output;
        public ResourceProxy Input;
    }
}
