using System.Numerics;
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Copies the rendered opaque objects and the sky to a texture, for transparent objects that refract the background.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureCopyColor : INBRPRenderFeature
{
    /// <summary>The name of the pass. Other features use it to check whether the frame has the texture.</summary>
    public const string CopyColor = "CopyColor";

    readonly SetUpFunc<CopyColorData> setUp;
    readonly RenderFunc<CopyColorData> render;

    /// <summary>The material whose first pass copies "_SourceTex". Only required with <see cref="m_EnableMipmaps"/>.</summary>
    public Material? m_BlitMaterial;

    /// <summary>The layers of the objects that need the copy. The frame is only copied if such an object is visible.</summary>
    public LayerMask m_UseColorLayers;

    /// <summary>Whether mipmaps are generated, for materials that blur the background.</summary>
    public bool m_EnableMipmaps;

    /// <summary>The number of mip levels. 0 creates all levels.</summary>
    public int m_MipmapsCount;

    public RenderFeatureCopyColor() => (setUp, render) = (SetUp, Render);

    public override bool IsActive(NBRPRenderGraph graph) => base.IsActive(graph) && (m_BlitMaterial.Exists() || !m_EnableMipmaps);

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        if ((graph.FrameData.visibleLayerMasks & (uint)m_UseColorLayers.value) != 0)
            graph.AddRenderPass(CopyColor, InjectPoint.RenderCopyColor, setUp, render);
    }

    /// <summary>Returns the number of mip levels down to a single pixel.</summary>
    public static int GetTextureMipmapCount(int width, int height) => BitOperations.Log2((uint)Math.Max(width, height)) + 1;

    void SetUp(PassSetUpContext ctx, ref CopyColorData data)
    {
        TextureDesc desc = ctx.graph.GetDescription();
        if (m_EnableMipmaps)
        {
            desc.mipCount = m_MipmapsCount > 0 ? m_MipmapsCount : GetTextureMipmapCount(desc.width, desc.height);
            desc.useMipMap = desc.autoGenerateMips = true;
        }
        data.copy = ctx.pass.OutputTexture(ctx.graph.CreateTexture(RTNameConst.OpaqueTexture, desc));
        data.src = ctx.pass.InputTexture(RTNameConst.ColorBuffer);
    }

    void Render(PassRenderContext ctx, ref CopyColorData data)
    {
        if (m_EnableMipmaps)
            ctx.pass.DoFullScreenBlit(ctx, m_BlitMaterial!, 0, data.copy, data.src);
        else
            ctx.cmd.CopyTexture(ctx.pass.GetGraphicIdentier(data.src), ctx.pass.GetGraphicIdentier(data.copy));
    }

    struct CopyColorData
    {
        public ResourceProxy src;
        public ResourceProxy copy;
    }
}
