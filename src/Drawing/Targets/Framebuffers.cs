using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// A cache of framebuffer objects, with one for each set of attachments. A framebuffer is deleted together with the first of its
/// textures.
/// </summary>
static class Framebuffers
{
    static readonly Dictionary<Attachments, uint> made = [];
    static readonly List<Attachments> leaving = [];

    /// <param name="hasStencil">Whether the depth attachment also contains the stencil buffer.</param>
    public static uint Get(in Attachments attachments, bool hasStencil) =>
        made.TryGetValue(attachments, out uint framebuffer) ? framebuffer : made[attachments] = Make(attachments, hasStencil);

    /// <summary>Deletes a texture and the framebuffers to which it is attached.</summary>
    public static void DeleteTexture(uint texture)
    {
        foreach (Attachments attachments in made.Keys)
            for (int i = 0; i < Attachments.Count; i++)
                if (attachments[i].Texture == texture)
                {
                    leaving.Add(attachments);
                    break;
                }
        foreach (Attachments attachments in leaving)
        {
            made.Remove(attachments, out uint framebuffer);
            RenderTargets.Forget(framebuffer);
            Device.Gl.DeleteFramebuffer(framebuffer);
        }
        leaving.Clear();
        Bindings.DeleteTexture(texture);
    }

    /// <summary>
    /// Copies the content of a texture to another one with the same format. The samples of a multisampled texture are resolved.
    /// </summary>
    /// <param name="depthFormat">The format of a depth texture, or <see cref="GraphicsFormat.None"/> for a color texture.</param>
    public static void Copy(uint source, uint target, int width, int height, GraphicsFormat depthFormat)
    {
        int point = depthFormat == GraphicsFormat.None ? 0 : Attachments.Depth;
        bool stencil = FormatInfo.Of(depthFormat).Class == FormatClass.DepthStencil;
        Attachments from = default,
            to = default;
        from[point] = new(source, 0, RenderTargetId.AllSlices);
        to[point] = new(target, 0, RenderTargetId.AllSlices);
        StateCache.AllowWrites();
        StateCache.Scissor(false);
        DrawBatch.Submit();
        Device.Gl.BlitNamedFramebuffer(
            Get(from, stencil),
            Get(to, stencil),
            0,
            0,
            width,
            height,
            0,
            0,
            width,
            height,
            point == 0 ? ClearBufferMask.ColorBufferBit
                : stencil ? ClearBufferMask.DepthBufferBit | ClearBufferMask.StencilBufferBit
                : ClearBufferMask.DepthBufferBit,
            BlitFramebufferFilter.Nearest
        );
        DrawBatch.Submit();
    }

    /// <summary>Creates a framebuffer, which the caller must delete.</summary>
    public static uint Make(in Attachments attachments, bool hasStencil)
    {
        GL gl = Device.Gl;
        uint framebuffer = gl.CreateFramebuffer();
        Span<ColorBuffer> buffers = stackalloc ColorBuffer[TargetBinding.MaxColors];
        int colors = 0;
        for (int i = 0; i < TargetBinding.MaxColors; i++)
        {
            buffers[i] = ColorBuffer.None;
            if (attachments[i].IsEmpty)
                continue;
            Attach(framebuffer, FramebufferAttachment.ColorAttachment0 + i, attachments[i]);
            buffers[i] = ColorBuffer.ColorAttachment0 + i;
            colors = i + 1;
        }
        if (!attachments[Attachments.Depth].IsEmpty)
            Attach(
                framebuffer,
                hasStencil ? FramebufferAttachment.DepthStencilAttachment : FramebufferAttachment.DepthAttachment,
                attachments[Attachments.Depth]
            );
        if (colors == 0)
            gl.NamedFramebufferDrawBuffer(framebuffer, ColorBuffer.None);
        else
            gl.NamedFramebufferDrawBuffers(framebuffer, buffers[..colors]);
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
