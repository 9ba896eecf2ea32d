namespace Engine.Rendering;

// Native render passes for pipelines that require them. OpenGL has no tile memory, so they are emulated with ordinary textures.
// Shaders read the inputs of a sub-pass through content/shaders/include/SubPass.glsl.
public sealed partial class RenderContext
{
    static readonly int[] inputProperties =
    [
        .. Enumerable.Range(0, TargetBinding.MaxColors).Select(i => Shader.PropertyToID($"_SubPassInput{i}")),
    ];

    readonly List<AttachmentDescription> attachments = [];
    readonly List<Texture> textures = [];
    readonly HashSet<int> startedAttachments = [];
    int depthAttachment;

    /// <param name="depthIndex">The index of the depth attachment of all sub-passes, or -1 for none.</param>
    public void BeginRenderPass(
        int width,
        int height,
        int samples,
        ReadOnlySpan<AttachmentDescription> attachments,
        int depthIndex
    )
    {
        if (textures.Count > 0)
            throw new InvalidOperationException("The previous render pass has not ended.");
        FlushPassBuffer();
        depthAttachment = depthIndex;
        foreach (AttachmentDescription attachment in attachments)
        {
            this.attachments.Add(attachment);
            textures.Add(
                RenderTargets.Resolve(attachment.Target)
                    ?? RenderTexture.GetTemporary(new(width, height, attachment.Format, 0) { msaaSamples = samples })
            );
        }
    }

    /// <param name="colors">The indices of the attachments to draw to.</param>
    /// <param name="inputs">The indices of attachments from earlier sub-passes, which can be read at the current pixel.</param>
    public void BeginSubPass(ReadOnlySpan<int> colors, ReadOnlySpan<int> inputs, bool depthReadOnly = false)
    {
        _ = depthReadOnly; // Shaders specify whether they write depth.
        FlushPassBuffer();
        for (int i = 0; i < inputs.Length; i++)
            Globals.SetResource(inputProperties[i], ValueKind.Texture, textures[inputs[i]]);
        var targets = new BoundTargets();
        for (int i = 0; i < colors.Length; i++)
            targets[i] = GetBoundTarget(colors[i]);
        RenderTargets.Bind(
            ((ReadOnlySpan<BoundTarget>)targets)[..colors.Length],
            depthAttachment < 0 ? default : GetBoundTarget(depthAttachment)
        );
        for (int i = 0; i < colors.Length; i++)
            if (startedAttachments.Add(colors[i]) && attachments[colors[i]].LoadAction == LoadAction.Clear)
                RenderTargets.ClearColor(i, attachments[colors[i]].ClearColor);
        if (depthAttachment >= 0 && startedAttachments.Add(depthAttachment))
        {
            AttachmentDescription depth = attachments[depthAttachment];
            if (depth.LoadAction == LoadAction.Clear)
                RenderTargets.Clear(ClearFlags.Depth | ClearFlags.Stencil, default, depth.ClearDepth, depth.ClearStencil);
        }
        // A sub-pass may read an attachment that it also draws to.
        Device.Gl.TextureBarrier();
    }

    public void EndSubPass() => FlushPassBuffer();

    public void EndRenderPass()
    {
        FlushPassBuffer();
        RenderTargets.Finish();
        for (int i = 0; i < textures.Count; i++)
            if (RenderTargets.Resolve(attachments[i].Target) is null)
                RenderTexture.ReleaseTemporary((RenderTexture)textures[i]);
        attachments.Clear();
        textures.Clear();
        startedAttachments.Clear();
    }

    // Returns the target for binding. Attachments with a clear value are cleared separately, not by the binding.
    BoundTarget GetBoundTarget(int attachment)
    {
        var (id, load) = (attachments[attachment].Target, attachments[attachment].LoadAction);
        bool isUndefined = !startedAttachments.Contains(attachment) && load == LoadAction.DontCare;
        return new(
            textures[attachment],
            id.Mip,
            id.Slice,
            isUndefined ? LoadAction.DontCare : LoadAction.Load,
            StoreAction.Store
        );
    }
}
