using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// The current render targets. Binding targets applies their load actions, sets the viewport to the whole target and disables
/// the scissor. The store actions are applied by <see cref="Finish"/>, which is also called when other targets are bound.
/// </summary>
static class RenderTargets
{
    static readonly BoundTarget[] boundTargets = new BoundTarget[Attachments.Count];
    static Attachments attachments;
    static uint framebuffer;
    static Rect viewport;
    static Rect? scissor;

    /// <summary>
    /// Gets or sets the target of the current camera, which <see cref="RenderTargetId.CameraTarget"/> refers to. Null means the
    /// screen texture.
    /// </summary>
    public static RenderTexture? CameraTarget { get; set; }

    /// <summary>
    /// Gets or sets whether attachments with undefined content are filled with magenta and the nearest depth, so that passes that
    /// rely on this content are noticed. The default is true in debug builds.
    /// </summary>
    public static bool FillUndefined { get; set; } =
#if DEBUG
        true;
#else
        false;
#endif

    /// <summary>Gets a hash code of the target formats that can influence how drivers compile shaders.</summary>
    public static int FormatHash { get; private set; }

    /// <summary>Gets a number that increases whenever the targets change.</summary>
    public static long Version { get; private set; }

    /// <summary>
    /// Gets whether draws can reach the whole target, because neither the viewport nor the scissor restricts them.
    /// </summary>
    public static bool CoversFullTarget => scissor is null && viewport.Equals(new(0f, 0f, Width, Height));

    public static int Width { get; private set; }
    public static int Height { get; private set; }

    /// <summary>Returns the texture that an identifier currently refers to, or null.</summary>
    public static Texture? Resolve(in RenderTargetId id) =>
        id.Type switch
        {
            RenderTargetId.Kind.Texture => id.Texture,
            RenderTargetId.Kind.CameraTarget => CameraTarget ?? Device.Screen,
            RenderTargetId.Kind.Property => Globals.Values.GetTexture(id.Property),
            RenderTargetId.Kind.Current => boundTargets[0].Texture ?? boundTargets[Attachments.Depth].Texture,
            _ => null,
        };

    /// <summary>Binds the color and depth buffers of a texture. For a smaller mip level, binds only the color.</summary>
    public static void Bind(
        RenderTargetId target,
        LoadAction colorLoad,
        StoreAction colorStore,
        LoadAction depthLoad,
        StoreAction depthStore
    )
    {
        if (target == RenderTargetId.Current)
            return;
        var color = new BoundTarget(target, colorLoad, colorStore);
        bool hasDepth = target.Mip == 0 && color.Texture is RenderTexture { DepthFormat: not GraphicsFormat.None };
        Bind([color], hasDepth ? color with { Load = depthLoad, Store = depthStore } : default);
    }

    /// <summary>
    /// Binds color and depth attachments. A texture without color is used as the depth attachment, even if it is passed as a
    /// color attachment.
    /// </summary>
    public static void Bind(ReadOnlySpan<BoundTarget> colors, BoundTarget depth)
    {
        Finish();
        Attachments newAttachments = default;
        for (int i = 0; i < colors.Length; i++)
        {
            if (colors[i].Texture is RenderTexture { graphicsFormat: GraphicsFormat.None })
            {
                depth = depth.Texture is null ? colors[i] : depth;
                continue;
            }
            boundTargets[i] = colors[i];
            newAttachments[i] = CreateAttachment(colors[i], asDepth: false);
        }
        boundTargets[Attachments.Depth] = depth;
        newAttachments[Attachments.Depth] = CreateAttachment(depth, asDepth: true);
        if (Width == 0)
            throw new InvalidOperationException("Cannot bind render targets: none of them has a texture.");

        FormatHash = 0;
        for (int i = 0; i < Attachments.Count; i++)
            FormatHash = HashCode.Combine(FormatHash, GetSignature(i));
        attachments = newAttachments;
        uint newFramebuffer = Framebuffers.Get(newAttachments, HasStencil(depth.Texture));
        if (newFramebuffer != framebuffer)
        {
            DrawBatch.Submit();
            Device.Gl.BindFramebuffer(FramebufferTarget.DrawFramebuffer, framebuffer = newFramebuffer);
            SubmissionScheduler.OnTargetsChanged();
        }
        scissor = null;
        StateCache.SetScissorEnabled(false);
        SetViewport(new(0f, 0f, Width, Height));
        for (int i = 0; i < Attachments.Count; i++)
            ApplyLoadAction(i, boundTargets[i].Load);
    }

    /// <summary>Binds the camera's target if no target is bound.</summary>
    public static void EnsureBound()
    {
        if (Width == 0)
            Bind(RenderTargetId.CameraTarget, LoadAction.Load, StoreAction.Store, LoadAction.Load, StoreAction.Store);
    }

    /// <summary>Ends drawing to the current targets, so that their textures can be read.</summary>
    public static void Finish()
    {
        Version++;
        Width = Height = 0;
        DrawState.Invalidate();
        for (int i = 0; i < Attachments.Count; i++)
        {
            if (boundTargets[i].Texture is null)
                continue;
            if (boundTargets[i].Store == StoreAction.DontCare && FillUndefined)
                FillAttachment(i);
            (boundTargets[i].Texture as RenderTexture)?.MarkDrawn();
            boundTargets[i] = default;
        }
    }

    public static bool IsBound(Texture texture)
    {
        foreach (BoundTarget target in boundTargets)
            if (ReferenceEquals(target.Texture, texture))
                return true;
        return false;
    }

    public static void SetViewport(Rect rect)
    {
        if (rect.Equals(viewport))
            return;
        viewport = rect;
        Device.Gl.Viewport((int)rect.x, (int)rect.y, (uint)rect.width, (uint)rect.height);
    }

    /// <summary>Restricts draws to a rectangle, or removes the restriction if the parameter is null.</summary>
    public static void SetScissor(Rect? rect)
    {
        scissor = rect;
        StateCache.SetScissorEnabled(rect is not null);
        if (rect is { } r)
            Device.Gl.Scissor((int)r.x, (int)r.y, (uint)r.width, (uint)r.height);
    }

    /// <summary>Clears entire attachments, independently of write masks and scissor.</summary>
    public static void Clear(ClearFlags flags, Color color, float depth, uint stencil)
    {
        EnsureBound();
        if ((flags & ClearFlags.Color) != 0)
            for (int i = 0; i < TargetBinding.MaxColors; i++)
                if (!attachments[i].IsEmpty)
                    ClearColor(i, color);
        if ((flags & (ClearFlags.Depth | ClearFlags.Stencil)) != 0 && !attachments[Attachments.Depth].IsEmpty)
            ClearDepth(flags, depth, (int)stencil);
    }

    /// <summary>Sets the depth in a region of the target to 1.</summary>
    public static void ClearDepth(Rect region)
    {
        EnsureBound();
        if (attachments[Attachments.Depth].IsEmpty)
            return;
        Rect? previousScissor = scissor;
        StateCache.EnableAllWrites();
        SetScissor(region);
        Device.Gl.ClearNamedFramebuffer(framebuffer, GLEnum.Depth, 0, [1f]);
        SetScissor(previousScissor);
    }

    public static void ClearColor(int i, Color color)
    {
        if (boundTargets[i].Texture is not { } texture)
            return;
        using var _ = new ClearScope();
        GL gl = Device.Gl;
        if (FormatInfo.Get(texture.graphicsFormat).Class == FormatClass.Integer)
            gl.ClearNamedFramebuffer(framebuffer, GLEnum.Color, i, [(uint)color.r, (uint)color.g, (uint)color.b, (uint)color.a]);
        else
            gl.ClearNamedFramebuffer(framebuffer, GLEnum.Color, i, [color.r, color.g, color.b, color.a]);
    }

    /// <summary>Resets the current targets if their framebuffer was deleted, because OpenGL then unbinds it.</summary>
    public static void OnFramebufferDeleted(uint deletedFramebuffer)
    {
        if (framebuffer != deletedFramebuffer)
            return;
        DrawBatch.Submit();
        framebuffer = 0;
        Width = Height = 0;
        attachments = default;
        Array.Clear(boundTargets);
    }

    static void ClearDepth(ClearFlags flags, float depth, int stencil)
    {
        using var _ = new ClearScope();
        GL gl = Device.Gl;
        if (!HasStencil(boundTargets[Attachments.Depth].Texture))
            flags &= ClearFlags.Depth;
        if ((flags & (ClearFlags.Depth | ClearFlags.Stencil)) == (ClearFlags.Depth | ClearFlags.Stencil))
            gl.ClearNamedFramebuffer(framebuffer, GLEnum.DepthStencil, 0, depth, stencil);
        else if ((flags & ClearFlags.Depth) != 0)
            gl.ClearNamedFramebuffer(framebuffer, GLEnum.Depth, 0, [depth]);
        else if ((flags & ClearFlags.Stencil) != 0)
            gl.ClearNamedFramebuffer(framebuffer, GLEnum.Stencil, 0, [stencil]);
    }

    public static TextureSignature[] GetSignatures() => [.. Enumerable.Range(0, Attachments.Count).Select(GetSignature)];

    static TextureSignature GetSignature(int i)
    {
        if (boundTargets[i].Texture is not { } texture)
            return default;
        var target = texture as RenderTexture;
        return new(
            TextureDimension.Tex2D,
            i == Attachments.Depth && target is not null ? target.DepthFormat : texture.graphicsFormat,
            Samples: target?.description.msaaSamples ?? 1
        );
    }

    static Attachment CreateAttachment(in BoundTarget target, bool asDepth)
    {
        if (target.Texture is not { } texture)
            return default;
        if (Width == 0)
        {
            Width = Math.Max(texture.width >> target.Mip, 1);
            Height = Math.Max(texture.height >> target.Mip, 1);
        }
        uint handle = (texture as RenderTexture)?.BeginDrawing(asDepth) ?? texture.Use();
        // A 2D texture has no layers.
        bool is2D = texture.dimension == TextureDimension.Tex2D;
        return new(handle, (short)target.Mip, (short)(is2D ? RenderTargetId.AllSlices : target.Slice));
    }

    static void ApplyLoadAction(int i, LoadAction load)
    {
        if (attachments[i].IsEmpty || load == LoadAction.Load)
            return;
        if (load == LoadAction.DontCare)
        {
            if (FillUndefined)
                FillAttachment(i);
        }
        else if (i == Attachments.Depth)
            ClearDepth(ClearFlags.Depth | ClearFlags.Stencil, 1f, 0);
        else
            ClearColor(i, Color.clear);
    }

    static void FillAttachment(int i)
    {
        if (i == Attachments.Depth)
            ClearDepth(ClearFlags.Depth | ClearFlags.Stencil, 0f, 0xAA);
        else
            ClearColor(i, new(1f, 0f, 0.8f));
    }

    static bool HasStencil(Texture? texture) =>
        texture is RenderTexture target && FormatInfo.Get(target.DepthFormat).Class == FormatClass.DepthStencil;

    /// <summary>
    /// Enables all write masks and disables the scissor during a clear. The next draw sets its own write masks again.
    /// </summary>
    readonly ref struct ClearScope : IDisposable
    {
        public ClearScope()
        {
            StateCache.EnableAllWrites();
            StateCache.SetScissorEnabled(false);
        }

        public void Dispose() => StateCache.SetScissorEnabled(scissor is not null);
    }
}
