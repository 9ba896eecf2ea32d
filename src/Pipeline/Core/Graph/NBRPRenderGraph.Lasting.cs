using Engine.Rendering;

namespace NimbraRenderer;

// What one frame leaves to the next: histories of effects, and tables that are worked out now and then.
public partial class NBRPRenderGraph
{
    readonly List<Lasting> lasting = [];

    /// <summary>
    /// For set-up functions: a texture that keeps its content as long as every frame asks for it and runs a pass that writes it. It is
    /// freed with the first frame that does not, so an effect that is switched on again never goes on from an old picture.
    /// </summary>
    /// <param name="isNew">
    /// It holds nothing yet, or what was made from other values, or the history of a camera that has not been rendered since.
    /// </param>
    /// <param name="madeFrom">A hash of the values that decide the content; histories have none.</param>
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

    /// <summary>If a pass could not draw all of what it has written, the next frame finds that new.</summary>
    /// <param name="missing">What the context said before the pass.</param>
    private protected void NoteIncomplete(NBRPRenderPass pass, RenderContext context, long missing)
    {
        if (context.Missing == missing)
            return;
        for (int i = 0; i < lasting.Count; i++)
            foreach (ResourceProxy output in pass.Outputs)
                if (output.Name == lasting[i].Name)
                    lasting[i] = lasting[i] with { IsComplete = false };
    }

    void FreeForgotten()
    {
        for (int i = lasting.Count - 1; i >= 0; i--)
        {
            // Passes do not run while the stored picture of a camera is shown, though all of them are set up.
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
