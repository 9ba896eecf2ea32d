namespace Engine.Rendering;

// Render targets. Binding a target sets the viewport to the whole target and disables the scissor.
public sealed partial class CommandBuffer
{
    /// <summary>Binds a texture's color and depth buffers. For a smaller mip level, binds only the color.</summary>
    public void SetRenderTarget(
        RenderTargetId target,
        LoadAction load = LoadAction.Load,
        StoreAction store = StoreAction.Store
    ) => SetRenderTarget(target, load, store, load, store);

    /// <summary>Binds a texture's color and depth buffers with separate load and store actions.</summary>
    public void SetRenderTarget(
        RenderTargetId target,
        LoadAction colorLoad,
        StoreAction colorStore,
        LoadAction depthLoad,
        StoreAction depthStore
    ) => commands.Add(new TextureBinding(new(commands, target), colorLoad, colorStore, depthLoad, depthStore));

    public void SetRenderTarget(RenderTargetId color, RenderTargetId depth) =>
        SetRenderTarget(color, LoadAction.Load, StoreAction.Store, depth, LoadAction.Load, StoreAction.Store);

    public void SetRenderTarget(
        RenderTargetId color,
        LoadAction colorLoad,
        StoreAction colorStore,
        RenderTargetId depth,
        LoadAction depthLoad,
        StoreAction depthStore
    )
    {
        var bind = new AttachmentsBinding { ColorCount = 1 };
        bind.Targets[0] = new(new(commands, color), colorLoad, colorStore);
        bind.Targets[Attachments.Depth] = new(new(commands, depth), depthLoad, depthStore);
        commands.Add(bind);
    }

    public void SetRenderTarget(in TargetBinding binding)
    {
        if (binding.Colors.Length > TargetBinding.MaxColors)
            throw new ArgumentException(
                $"Cannot bind {binding.Colors.Length} color targets: the maximum is {TargetBinding.MaxColors}."
            );
        var bind = new AttachmentsBinding { ColorCount = binding.Colors.Length };
        for (int i = 0; i < binding.Colors.Length; i++)
            bind.Targets[i] = new(new(commands, binding.Colors[i]), binding.ColorLoads[i], binding.ColorStores[i]);
        bind.Targets[Attachments.Depth] = new(new(commands, binding.Depth), binding.DepthLoad, binding.DepthStore);
        commands.Add(bind);
    }

    /// <summary>
    /// Clears all bound color attachments, the depth buffer or both. The stencil buffer is cleared to 0 together with the
    /// depth.
    /// </summary>
    public void ClearTargets(bool depth, bool color, Color value, float depthValue = 1f) =>
        ClearTargets((color ? ClearFlags.Color : 0) | (depth ? ClearFlags.Depth | ClearFlags.Stencil : 0), value, depthValue, 0);

    public void ClearTargets(ClearFlags flags, Color color, float depth, uint stencil) =>
        commands.Add(new AttachmentsClear(flags, color, depth, stencil));

    /// <summary>Clears one of the bound color attachments.</summary>
    public void ClearColor(int attachment, Color color) => commands.Add(new ColorClear(attachment, color));

    /// <summary>Sets the depth in a region of the target to 1.</summary>
    public void ClearDepth(Rect region) => commands.Add(new DepthClear(region));

    public void SetViewport(Rect rect) => commands.Add(new Viewport(rect));

    public void EnableScissorRect(Rect rect) => commands.Add(new Scissor(rect, true));

    public void DisableScissorRect() => commands.Add(new Scissor(default, false));

    public void SetViewProjection(in Matrix4x4 view, in Matrix4x4 projection) => commands.Add(new ViewMatrices(view, projection));

    /// <summary>
    /// Sets the view and projection of a light for one tile of its shadow map. Until another view is set, instance batches skip
    /// instances that cast no shadow into the tile.
    /// </summary>
    public void SetViewProjection(in Matrix4x4 view, in Matrix4x4 projection, in ShadowSplitData tile)
    {
        SetViewProjection(view, projection);
        commands.Add(new ShadowTileView(tile));
    }

    /// <summary>
    /// Moves subsequent draws away from the viewer, which avoids artifacts in shadow maps. Negative values move them closer,
    /// and (0, 0) disables the bias.
    /// </summary>
    public void SetGlobalDepthBias(float constant, float slope) => commands.Add(new DepthBias(constant, slope));

    readonly record struct TextureBinding(
        RecordedTarget Target,
        LoadAction ColorLoad,
        StoreAction ColorStore,
        LoadAction DepthLoad,
        StoreAction DepthStore
    ) : ICommand<TextureBinding>
    {
        public static void Run(in TextureBinding c, CommandList list, ReadOnlySpan<byte> _) =>
            RenderTargets.Bind(c.Target.GetId(list), c.ColorLoad, c.ColorStore, c.DepthLoad, c.DepthStore);
    }

    readonly record struct RecordedAttachment(RecordedTarget Target, LoadAction Load, StoreAction Store);

    [System.Runtime.CompilerServices.InlineArray(Attachments.Count)]
    struct RecordedAttachments
    {
        RecordedAttachment first;
    }

    struct AttachmentsBinding : ICommand<AttachmentsBinding>
    {
        public int ColorCount;
        public RecordedAttachments Targets;

        public static void Run(in AttachmentsBinding c, CommandList list, ReadOnlySpan<byte> _)
        {
            var colors = new BoundTargets();
            for (int i = 0; i < c.ColorCount; i++)
                colors[i] = GetBoundTarget(c.Targets[i], list);
            RenderTargets.Bind(
                ((ReadOnlySpan<BoundTarget>)colors)[..c.ColorCount],
                GetBoundTarget(c.Targets[Attachments.Depth], list)
            );
        }

        static BoundTarget GetBoundTarget(in RecordedAttachment attachment, CommandList list) =>
            new(attachment.Target.GetId(list), attachment.Load, attachment.Store);
    }

    readonly record struct AttachmentsClear(ClearFlags Flags, Color Color, float Depth, uint Stencil) : ICommand<AttachmentsClear>
    {
        public static void Run(in AttachmentsClear c, CommandList list, ReadOnlySpan<byte> _) =>
            RenderTargets.Clear(c.Flags, c.Color, c.Depth, c.Stencil);
    }

    readonly record struct ColorClear(int Attachment, Color Color) : ICommand<ColorClear>
    {
        public static void Run(in ColorClear c, CommandList list, ReadOnlySpan<byte> _) =>
            RenderTargets.ClearColor(c.Attachment, c.Color);
    }

    readonly record struct DepthClear(Rect Region) : ICommand<DepthClear>
    {
        public static void Run(in DepthClear c, CommandList list, ReadOnlySpan<byte> _) => RenderTargets.ClearDepth(c.Region);
    }

    readonly record struct Viewport(Rect Rect) : ICommand<Viewport>
    {
        public static void Run(in Viewport c, CommandList list, ReadOnlySpan<byte> _) => RenderTargets.SetViewport(c.Rect);
    }

    readonly record struct Scissor(Rect Rect, bool IsEnabled) : ICommand<Scissor>
    {
        public static void Run(in Scissor c, CommandList list, ReadOnlySpan<byte> _) =>
            RenderTargets.SetScissor(c.IsEnabled ? c.Rect : null);
    }

    readonly record struct ViewMatrices(Matrix4x4 View, Matrix4x4 Projection) : ICommand<ViewMatrices>
    {
        public static void Run(in ViewMatrices c, CommandList list, ReadOnlySpan<byte> _) =>
            Globals.SetViewProjection(c.View, c.Projection);
    }

    readonly record struct ShadowTileView(ShadowSplitData Tile) : ICommand<ShadowTileView>
    {
        public static void Run(in ShadowTileView c, CommandList list, ReadOnlySpan<byte> _) => Globals.ShadowTile = c.Tile;
    }

    readonly record struct DepthBias(float Constant, float Slope) : ICommand<DepthBias>
    {
        public static void Run(in DepthBias c, CommandList list, ReadOnlySpan<byte> _) =>
            StateCache.DepthBias = (c.Constant, c.Slope);
    }
}
