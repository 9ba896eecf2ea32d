using Engine.Rendering;

namespace NimbraRenderer;

// Textures that persist between frames: the history of temporal effects, and lookup tables that are rarely updated.
public partial class NBRPRenderGraph
{
    readonly List<PersistentTexture> persistentTextures = [];

    /// <summary>
    /// Creates a texture that keeps its content between frames. Call this in a set-up function. The texture is destroyed after
    /// the first frame that does not request it or has no pass that writes to it, so an effect that is enabled again never starts
    /// with an outdated history.
    /// </summary>
    /// <param name="isNew">
    /// True if the content must be created again: it does not exist yet, it is incomplete, or it was created with another hash.
    /// For the history of an effect, also true in frames with <see cref="NBRPRenderingData.isFirstFrame"/>.
    /// </param>
    /// <param name="contentHash">A hash of the values that determine the content, or 0 for the history of an effect.</param>
    public ResourceProxy CreatePersistentTexture(string name, in TextureDesc desc, out bool isNew, int contentHash = 0)
    {
        ResourceProxy handle = CreateTexture(name, desc, global: true);
        int index = persistentTextures.Count - 1;
        while (index >= 0 && persistentTextures[index].Name != name)
            index--;
        isNew =
            contentHash == 0 && FrameData.isFirstFrame
            || index < 0
            || persistentTextures[index].ContentHash != contentHash
            || !persistentTextures[index].IsComplete
            || Resources.GetRenderTexture(handle) is null;
        var entry = new PersistentTexture(name, contentHash, IsRequested: true, IsComplete: true);
        if (index < 0)
            persistentTextures.Add(entry);
        else
            persistentTextures[index] = entry;
        return handle;
    }

    /// <summary>
    /// Marks the persistent outputs of a pass as incomplete if some of its draws were skipped, so that the next frame creates
    /// them again.
    /// </summary>
    /// <param name="missingBefore">The value of <see cref="RenderContext.MissingDraws"/> before the pass.</param>
    private protected void MarkIncomplete(NBRPRenderPass pass, RenderContext context, long missingBefore)
    {
        if (context.MissingDraws == missingBefore)
            return;
        isFrameComplete &= pass.StaticBackgroundMode_use;
        for (int i = 0; i < persistentTextures.Count; i++)
            foreach (ResourceProxy output in pass.Outputs)
                if (output.Name == persistentTextures[i].Name)
                    persistentTextures[i] = persistentTextures[i] with { IsComplete = false };
    }

    void ReleaseUnusedTextures()
    {
        for (int i = persistentTextures.Count - 1; i >= 0; i--)
        {
            // While the stored background is displayed, passes are set up but do not run.
            if (persistentTextures[i].IsRequested && Resources.IsWritten(persistentTextures[i].Name))
            {
                persistentTextures[i] = persistentTextures[i] with { IsRequested = false };
                continue;
            }
            Resources.DeletePersistentResource(persistentTextures[i].Name);
            persistentTextures.RemoveAt(i);
        }
    }

    readonly record struct PersistentTexture(string Name, int ContentHash, bool IsRequested, bool IsComplete);
}
