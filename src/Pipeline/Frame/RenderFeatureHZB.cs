/*
 * Turns the depth buffer into a chain of ever smaller levels with a compute shader, then gathers
 * them in one texture with mips. SetUp derives the number and sizes of the levels from the camera
 * and creates a separate texture for each, and Render fills them in batches, where each batch
 * reads the last level of the one before. Only after the last batch are the levels copied into the
 * output, which other passes can find by its public name.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Builds the hierarchical depth buffer. Each texel of a level contains the farthest and the nearest depth of the texels that
/// it covers, so that screen-space ray tracing can take large steps. Rays only hit objects in the G-buffer or the depth
/// pre-pass.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureHZB : INBRPRenderFeature
{
    public const string m_PassName = "HZBBuildPass";
    public const string m_HZBOutput = "HZBOuput";
    /// <summary>
    /// Also limits the result of CountLevels and sets the length of LevelTextures, so an index
    /// below Count fits both the names and the textures.
    /// </summary>
    const int MaxLevels = 16;
    /// <summary>
    /// Tied to the kernel's four outputs and to the divisor 16 in Render, which stands for four
    /// halvings.
    /// </summary>
    const int LevelsPerDispatch = 4;

    static readonly string[] levelNames = new string[MaxLevels];
    static readonly int[] outputs = new int[LevelsPerDispatch];
    static readonly int parentTexture = Shader.PropertyToID("ParentTextureMip");
    static readonly int generateNum = Shader.PropertyToID("GenerateNum");

    readonly RenderFunc<HZBData> render;

    /// <summary>The compute shader. Its kernel "HZBBuildNew" creates four levels from the previous level.</summary>
    public ComputeShader? m_shader;

    static RenderFeatureHZB()
    {
        for (int i = 0; i < MaxLevels; i++)
            levelNames[i] = $"HZB{i}";
        for (int i = 0; i < LevelsPerDispatch; i++)
            outputs[i] = Shader.PropertyToID($"FurthestHZBOutput_{i}");
    }

    public RenderFeatureHZB() => render = Render;

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        // Render relies on this check and uses the shader without testing it again.
        if (m_shader.Exists())
            graph.AddRenderPass(m_PassName, InjectPoint.RenderHZBT, SetUp, render);
    }

    /// <summary>Returns the number of levels. The first one has half the camera's size.</summary>
    internal static int CountLevels(float width, float height) =>
        Math.Clamp((int)Math.Floor(Math.Log2(Math.Max(width, height))), 1, MaxLevels);

    static void SetUp(PassSetUpContext ctx, ref HZBData data)
    {
        CameraData camera = ctx.graph.FrameData.cameraData;
        // For 1920 x 1080, log2(1920) is about 10.9, which gives 10 levels. They start at 960 x
        // 540, and the last one is 1 x 1.
        data.Count = CountLevels(camera.pixelWidth, camera.pixelHeight);
        (data.Width, data.Height) = ((int)camera.pixelWidth / 2, (int)camera.pixelHeight / 2);
        data.Depth = ctx.pass.InputTexture(RTNameConst.DepthBuffer);
        TextureDesc mipChainDesc = Describe(data.Width, data.Height) with { mipCount = data.Count, useMipMap = true };
        data.Output = ctx.graph.CreateTexture(m_HZBOutput, mipChainDesc);
        ctx.pass.OutputTexture(data.Output, NBRPTextureUsage.Uniform);
        // Shifting halves the size per level and Describe stops at 1, just as mip sizes do. Level
        // i therefore has the size of mip i, which the copy in Render needs.
        for (int i = 0; i < data.Count; i++)
            data.Levels[i] = ctx.graph.CreateInternalTexture(
                levelNames[i],
                Describe(data.Width >> i, data.Height >> i),
                ctx.pass
            );
        data.Dummy = ctx.graph.CreateInternalTexture("HZBDummy", Describe(1, 1), ctx.pass);
        // A compute queue accepts dispatches and copies but no draws, so Render must not record
        // any draws.
        ctx.pass.AsyncCompute = true;
    }

    static TextureDesc Describe(int width, int height) =>
        new(Math.Max(width, 1), Math.Max(height, 1))
        {
            colorFormat = GraphicsFormat.R32G32_SFloat,
            filterMode = FilterMode.Point,
            enableRandomWrite = true,
        };

    void Render(PassRenderContext ctx, ref HZBData data)
    {
        int kernel = m_shader!.FindKernel("HZBBuildNew");
        // Groups cover a square with the longer side, at 8 texels per group: 960 texels need 120
        // groups.
        int groups = CountGroups(Math.Max(data.Width, data.Height), 8);
        for (int firstLevel = 0; firstLevel < data.Count; firstLevel += LevelsPerDispatch)
        {
            ctx.cmd.SetKeyword("HZBFirst", firstLevel == 0);
            // With 10 levels, the three batches create 4, 4 and 2 levels.
            ctx.cmd.SetComputeInt(m_shader, generateNum, Math.Min(data.Count - firstLevel, LevelsPerDispatch));
            ResourceProxy source = firstLevel == 0 ? data.Depth : data.Levels[firstLevel - 1];
            ctx.cmd.SetComputeTexture(m_shader, kernel, parentTexture, ctx.pass.GetGraphicIdentier(source));
            // Binds all four slots even in a short batch: with 10 levels, the last batch writes
            // levels 8 and 9, and the other two slots get the dummy.
            for (int i = 0; i < LevelsPerDispatch; i++)
            {
                ResourceProxy output = firstLevel + i < data.Count ? data.Levels[firstLevel + i] : data.Dummy;
                ctx.cmd.SetComputeTexture(m_shader, kernel, outputs[i], ctx.pass.GetGraphicIdentier(output));
            }
            ctx.cmd.Dispatch(m_shader, kernel, groups, groups, 1);
            // The next batch starts four levels further down, where each side is 16 times smaller:
            // 120 groups become 8, then 1.
            groups = CountGroups(groups, 16);
        }
        RenderTargetId mipChain = ctx.pass.GetGraphicIdentier(data.Output);
        for (int i = 0; i < data.Count; i++)
            ctx.cmd.CopyTexture(ctx.pass.GetGraphicIdentier(data.Levels[i]), 0, 0, mipChain, 0, i);
    }

    /// <summary>
    /// Rounds up so that a partly filled group still runs, and returns at least 1 so that tiny
    /// sizes are dispatched too.
    /// </summary>
    static int CountGroups(int size, int groupSize) => Math.Max((size + groupSize - 1) / groupSize, 1);

    struct HZBData
    {
        public LevelTextures Levels;
        public ResourceProxy Depth;
        public ResourceProxy Output;

        /// <summary>The output for unused slots of the kernel after the last level.</summary>
        public ResourceProxy Dummy;
        public int Count;
        public int Width;
        public int Height;
    }

    [System.Runtime.CompilerServices.InlineArray(MaxLevels)]
    struct LevelTextures
    {
        /// <summary>
        /// The attribute repeats this single field MaxLevels times, so the struct is indexed like
        /// an array but needs no allocation of its own.
        /// </summary>
        ResourceProxy first;
    }
}
