namespace Engine.Rendering;

// Render targets. Binding a target sets the viewport to the whole target and disables the scissor.
public sealed partial class CommandBuffer
{
    /// <summary>Binds a texture's color and depth buffers.</summary>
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
    ) => list.Add(new BindWhole(new(list, target), colorLoad, colorStore, depthLoad, depthStore));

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
        var bind = new Bind { Colors = 1 };
        bind.Targets[0] = new(new(list, color), colorLoad, colorStore);
        bind.Targets[Attachments.Depth] = new(new(list, depth), depthLoad, depthStore);
        list.Add(bind);
    }

    public void SetRenderTarget(in TargetBinding binding)
    {
        if (binding.Colors.Length > TargetBinding.MaxColors)
            throw new ArgumentException(
                $"Cannot bind {binding.Colors.Length} color targets: the maximum is {TargetBinding.MaxColors}."
            );
        var bind = new Bind { Colors = binding.Colors.Length };
        for (int i = 0; i < binding.Colors.Length; i++)
            bind.Targets[i] = new(new(list, binding.Colors[i]), binding.ColorLoads[i], binding.ColorStores[i]);
        bind.Targets[Attachments.Depth] = new(new(list, binding.Depth), binding.DepthLoad, binding.DepthStore);
        list.Add(bind);
    }

    /// <summary>
    /// Clears all bound color attachments and the depth buffer. The stencil buffer is cleared to 0 together with the depth.
    /// </summary>
    public void ClearTargets(bool depth, bool color, Color value, float depthValue = 1f) =>
        ClearTargets((color ? ClearFlags.Color : 0) | (depth ? ClearFlags.Depth | ClearFlags.Stencil : 0), value, depthValue, 0);

    public void ClearTargets(ClearFlags what, Color color, float depth, uint stencil) =>
        list.Add(new ClearBound(what, color, depth, stencil));

    /// <summary>Clears one of the bound color attachments.</summary>
    public void ClearColor(int attachment, Color color) => list.Add(new ClearOne(attachment, color));

    /// <summary>Clears the depth in a region of the target.</summary>
    public void ClearDepth(Rect part) => list.Add(new ClearPart(part));

    public void SetViewport(Rect rect) => list.Add(new Viewport(rect));

    public void EnableScissorRect(Rect rect) => list.Add(new Scissor(rect, true));

    public void DisableScissorRect() => list.Add(new Scissor(default, false));

    public void SetViewProjection(in Matrix4x4 view, in Matrix4x4 projection) => list.Add(new Matrices(view, projection));

    /// <summary>
    /// Sets the view and projection of a light for one tile of its shadow map. Until another view is set, instance batches skip
    /// instances that cast no shadow into the tile.
    /// </summary>
    public void SetViewProjection(in Matrix4x4 view, in Matrix4x4 projection, in ShadowSplitData tile)
    {
        SetViewProjection(view, projection);
        list.Add(new Casters(tile));
    }

    /// <summary>
    /// Moves subsequent draws away from the viewer, which avoids artifacts in shadow maps. (0, 0) disables the bias.
    /// </summary>
    public void SetGlobalDepthBias(float constant, float slope) => list.Add(new DepthBias(constant, slope));

    readonly record struct BindWhole(
        RecordedTarget Target,
        LoadAction ColorLoad,
        StoreAction ColorStore,
        LoadAction DepthLoad,
        StoreAction DepthStore
    ) : ICommand<BindWhole>
    {
        public static void Run(in BindWhole c, CommandList list, ReadOnlySpan<byte> _) =>
            RenderTargets.Bind(c.Target.In(list), c.ColorLoad, c.ColorStore, c.DepthLoad, c.DepthStore);
    }

    readonly record struct BoundPart(RecordedTarget Target, LoadAction Load, StoreAction Store);

    [System.Runtime.CompilerServices.InlineArray(Attachments.Count)]
    struct BoundParts
    {
        BoundPart first;
    }

    struct Bind : ICommand<Bind>
    {
        public int Colors;
        public BoundParts Targets;

        public static void Run(in Bind c, CommandList list, ReadOnlySpan<byte> _)
        {
            var colors = new BoundTargets();
            for (int i = 0; i < c.Colors; i++)
                colors[i] = Target(c.Targets[i], list);
            RenderTargets.Bind(((ReadOnlySpan<BoundTarget>)colors)[..c.Colors], Target(c.Targets[Attachments.Depth], list));
        }

        static BoundTarget Target(in BoundPart part, CommandList list) => new(part.Target.In(list), part.Load, part.Store);
    }

    readonly record struct ClearBound(ClearFlags What, Color Color, float Depth, uint Stencil) : ICommand<ClearBound>
    {
        public static void Run(in ClearBound c, CommandList list, ReadOnlySpan<byte> _) =>
            RenderTargets.Clear(c.What, c.Color, c.Depth, c.Stencil);
    }

    readonly record struct ClearOne(int Attachment, Color Color) : ICommand<ClearOne>
    {
        public static void Run(in ClearOne c, CommandList list, ReadOnlySpan<byte> _) =>
            RenderTargets.ClearColor(c.Attachment, c.Color);
    }

    readonly record struct ClearPart(Rect Part) : ICommand<ClearPart>
    {
        public static void Run(in ClearPart c, CommandList list, ReadOnlySpan<byte> _) => RenderTargets.ClearDepth(c.Part);
    }

    readonly record struct Viewport(Rect Rect) : ICommand<Viewport>
    {
        public static void Run(in Viewport c, CommandList list, ReadOnlySpan<byte> _) => RenderTargets.SetViewport(c.Rect);
    }

    readonly record struct Scissor(Rect Rect, bool On) : ICommand<Scissor>
    {
        public static void Run(in Scissor c, CommandList list, ReadOnlySpan<byte> _) =>
            RenderTargets.SetScissor(c.On ? c.Rect : null);
    }

    readonly record struct Matrices(Matrix4x4 View, Matrix4x4 Projection) : ICommand<Matrices>
    {
        public static void Run(in Matrices c, CommandList list, ReadOnlySpan<byte> _) =>
            Globals.SetViewProjection(c.View, c.Projection);
    }

    readonly record struct Casters(ShadowSplitData Tile) : ICommand<Casters>
    {
        public static void Run(in Casters c, CommandList list, ReadOnlySpan<byte> _) => Globals.ShadowTile = c.Tile;
    }

    readonly record struct DepthBias(float Constant, float Slope) : ICommand<DepthBias>
    {
        public static void Run(in DepthBias c, CommandList list, ReadOnlySpan<byte> _) =>
            StateCache.DepthBias = (c.Constant, c.Slope);
    }
}
