/*
 * Carries the settings of one attachment to RenderContext.BeginRenderPass, which copies the
 * struct, so both Configure methods must be called before it. If the target resolves to null, the
 * context draws to a temporary texture until EndRenderPass.
 */
namespace Engine.Rendering;

/// <summary>An attachment of a native render pass. An attachment without a target only exists during the pass.</summary>
public struct AttachmentDescription(GraphicsFormat format)
{
    /// <summary>
    /// Only the two depth formats use depthBits; others are cast, so their numeric values must
    /// match GraphicsFormat.
    /// </summary>
    public AttachmentDescription(RenderTextureFormat format, int depthBits = 24)
        : this(
            format is RenderTextureFormat.Depth or RenderTextureFormat.Shadowmap
                ? RenderTexture.GetDepthFormat(depthBits)
                : (GraphicsFormat)format
        ) { }

    public GraphicsFormat Format { get; } = format;
    public RenderTargetId Target { get; private set; } = RenderTargetId.None;
    public LoadAction LoadAction { get; set; } = LoadAction.DontCare;
    public StoreAction StoreAction { get; set; } = StoreAction.DontCare;
    public Color ClearColor { get; private set; }
    public float ClearDepth { get; private set; } = 1f;
    public uint ClearStencil { get; private set; }

    public void ConfigureTarget(RenderTargetId target, bool loadsContent, bool storesContent)
    {
        Target = target;
        // Without loading, the action stays as it is, so an earlier ConfigureClear keeps its
        // effect; with loading, Load replaces Clear.
        if (loadsContent)
            LoadAction = LoadAction.Load;
        StoreAction = storesContent ? StoreAction.Store : StoreAction.DontCare;
    }

    public void ConfigureClear(Color color, float depth = 1f, uint stencil = 0)
    {
        (ClearColor, ClearDepth, ClearStencil) = (color, depth, stencil);
        LoadAction = LoadAction.Clear;
    }
}
