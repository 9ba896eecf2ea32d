using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// A cache of framebuffer objects, with one for each set of attachments. A framebuffer is deleted as soon as one of its
/// textures is deleted.
/// </summary>
static class Framebuffers
{
    static readonly Dictionary<Attachments, uint> framebuffers = [];
    static readonly List<Attachments> removedKeys = [];

    /// <param name="hasStencil">Whether the depth attachment also contains the stencil buffer.</param>
    public static uint Get(in Attachments attachments, bool hasStencil) =>
        framebuffers.TryGetValue(attachments, out uint framebuffer)
            ? framebuffer
            : framebuffers[attachments] = Create(attachments, hasStencil);

    /// <summary>Deletes a texture and the framebuffers to which it is attached.</summary>
    public static void DeleteTexture(uint texture)
    {
        foreach (Attachments attachments in framebuffers.Keys)
            for (int i = 0; i < Attachments.Count; i++)
                if (attachments[i].Texture == texture)
                {
                    removedKeys.Add(attachments);
                    break;
                }
        foreach (Attachments attachments in removedKeys)
        {
            framebuffers.Remove(attachments, out uint framebuffer);
            RenderTargets.OnFramebufferDeleted(framebuffer);
            Device.Gl.DeleteFramebuffer(framebuffer);
        }
        removedKeys.Clear();
        Bindings.DeleteTexture(texture);
    }

    /// <summary>
    /// Copies the content of a texture to another one with the same format. The samples of a multisampled texture are resolved.
    /// </summary>
    /// <param name="depthFormat">The format of a depth texture, or <see cref="GraphicsFormat.None"/> for a color texture.</param>
    public static void Copy(uint source, uint target, int width, int height, GraphicsFormat depthFormat)
    {
        int attachmentPoint = depthFormat == GraphicsFormat.None ? 0 : Attachments.Depth;
        bool hasStencil = FormatInfo.Get(depthFormat).Class == FormatClass.DepthStencil;
        Attachments sourceAttachments = default,
            targetAttachments = default;
        sourceAttachments[attachmentPoint] = new(source, 0, RenderTargetId.AllSlices);
        targetAttachments[attachmentPoint] = new(target, 0, RenderTargetId.AllSlices);
        StateCache.EnableAllWrites();
        StateCache.SetScissorEnabled(false);
        DrawBatch.Submit();
        Device.Gl.BlitNamedFramebuffer(
            Get(sourceAttachments, hasStencil),
            Get(targetAttachments, hasStencil),
            0,
            0,
            width,
            height,
            0,
            0,
            width,
            height,
            attachmentPoint == 0 ? ClearBufferMask.ColorBufferBit
                : hasStencil ? ClearBufferMask.DepthBufferBit | ClearBufferMask.StencilBufferBit
                : ClearBufferMask.DepthBufferBit,
            BlitFramebufferFilter.Nearest
        );
        DrawBatch.Submit();
    }

    /// <summary>Creates a framebuffer, which the caller must delete.</summary>
    public static uint Create(in Attachments attachments, bool hasStencil)
    {
        GL gl = Device.Gl;
        uint framebuffer = gl.CreateFramebuffer();
        Span<ColorBuffer> buffers = stackalloc ColorBuffer[TargetBinding.MaxColors];
        int colorCount = 0;
        for (int i = 0; i < TargetBinding.MaxColors; i++)
        {
            buffers[i] = ColorBuffer.None;
            if (attachments[i].IsEmpty)
                continue;
            Attach(framebuffer, FramebufferAttachment.ColorAttachment0 + i, attachments[i]);
            buffers[i] = ColorBuffer.ColorAttachment0 + i;
            colorCount = i + 1;
        }
        if (!attachments[Attachments.Depth].IsEmpty)
            Attach(
                framebuffer,
                hasStencil ? FramebufferAttachment.DepthStencilAttachment : FramebufferAttachment.DepthAttachment,
                attachments[Attachments.Depth]
            );
        if (colorCount == 0)
            gl.NamedFramebufferDrawBuffer(framebuffer, ColorBuffer.None);
        else
            gl.NamedFramebufferDrawBuffers(framebuffer, buffers[..colorCount]);
        var status = (GLEnum)gl.CheckNamedFramebufferStatus(framebuffer, FramebufferTarget.Framebuffer);
        return status == GLEnum.FramebufferComplete
            ? framebuffer
            : throw new InvalidOperationException($"Cannot use these textures as render targets together: {status}");
    }

    static void Attach(uint framebuffer, FramebufferAttachment point, Attachment attachment)
    {
        if (attachment.Slice == RenderTargetId.AllSlices)
            Device.Gl.NamedFramebufferTexture(framebuffer, point, attachment.Texture, attachment.Mip);
        else
            Device.Gl.NamedFramebufferTextureLayer(framebuffer, point, attachment.Texture, attachment.Mip, attachment.Slice);
    }
}
