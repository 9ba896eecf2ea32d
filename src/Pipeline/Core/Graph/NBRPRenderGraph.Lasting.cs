using Engine.Rendering;

namespace NimbraRenderer;

// Textures that persist between frames: the history of temporal effects, and lookup tables that are rarely updated.
public partial class NBRPRenderGraph
{
    readonly List<Lasting> lasting = [];

    /// <summary>
    /// Creates a texture that keeps its content between frames. Call this in a set-up function. The texture is destroyed after
    /// the first frame that does not request it or has no pass that writes to it, so an effect that is enabled again never starts
    /// with an outdated history.
    /// </summary>
    /// <param name="isNew">
    /// True if the content must be created again: it does not exist yet, it is incomplete, it was created with another hash, or
    /// the history belongs to a camera that did not render the previous frame.
    /// </param>
    /// <param name="madeFrom">A hash of the values that determine the content, or 0 for the history of an effect.</param>
    public ResourceProxy CreateLastingTexture(string name, in TextureDesc desc, out bool isNew, int madeFrom = 0)
    {
        ResourceProxy handle = CreateTexture(name, desc, global: true);
        int place = lasting.Count - 1;
        while (place >= 0 && lasting[place].Name != name)
            place--;
        isNew =
            madeFrom == 0 && FrameData.isFirstFrame
            || place < 0
            || lasting[place].MadeFrom != madeFrom
            || !lasting[place].IsComplete
            || Resources.GetRenderTexture(handle) is null;
        var entry = new Lasting(name, madeFrom, IsWanted: true, IsComplete: true);
        if (place < 0)
            lasting.Add(entry);
        else
            lasting[place] = entry;
        return handle;
    }

    /// <summary>
    /// Marks the outputs of a pass as incomplete if some of its draws were skipped, so that the next frame creates them again.
    /// </summary>
    /// <param name="missing">The value of <see cref="RenderContext.Missing"/> before the pass.</param>
    private protected void NoteIncomplete(NBRPRenderPass pass, RenderContext context, long missing)
    {
        if (context.Missing == missing)
            return;
        isPictureWhole &= pass.StaticBackgroundMode_use;
        for (int i = 0; i < lasting.Count; i++)
            foreach (ResourceProxy output in pass.Outputs)
                if (output.Name == lasting[i].Name)
                    lasting[i] = lasting[i] with { IsComplete = false };
    }

    void FreeForgotten()
    {
        for (int i = lasting.Count - 1; i >= 0; i--)
        {
            // While the stored background is displayed, passes are set up but do not run.
            if (lasting[i].IsWanted && Resources.IsWritten(lasting[i].Name))
            {
                lasting[i] = lasting[i] with { IsWanted = false };
                continue;
            }
            Resources.DeletePersistentResource(lasting[i].Name);
            lasting.RemoveAt(i);
        }
    }

    readonly record struct Lasting(string Name, int MadeFrom, bool IsWanted, bool IsComplete);
}
