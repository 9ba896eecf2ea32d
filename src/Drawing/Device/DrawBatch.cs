using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// The draws that a software driver has collected but not started yet. Mesa's llvmpipe 22.3.6 can crash when it ends a batch
/// itself, which this class prevents, and when another context copies or reads textures meanwhile. The second crash becomes less
/// likely with small batches. Only <see cref="CompilerThreads"/> have other contexts, and they rarely copy anything.
/// </summary>
static class DrawBatch
{
    /// <summary>
    /// The maximum number of textures and buffers that a batch reads. Whenever a thread copies or reads a texture, llvmpipe
    /// searches the lists of inputs of all contexts without a lock. Lists with more than 32 entries are in memory that can be
    /// freed during the search.
    /// </summary>
    public const int MaxInputs = 24;

    /// <summary>The initial capacity for the batches of a frame. Steady frames must not allocate memory.</summary>
    const int InitialCapacity = 256;

    // Textures and buffers can have the same ID.
    const ulong BufferBit = 1ul << 32;
    const ulong RenderTextureBit = 1ul << 33;

    static readonly bool isUsed = Device.Driver.IsSoftware;

    /// <summary>The textures and buffers that the draws of the batch read.</summary>
    static readonly List<ulong> inputs = [];

    /// <summary>The textures and buffers that are bound for the next draw.</summary>
    static readonly List<ulong> boundInputs = [];

    /// <summary>Whether <see cref="inputs"/> contains all <see cref="boundInputs"/>.</summary>
    static bool hasBoundInputs;

    /// <summary>
    /// Sync objects for the batches of the current frame and the previous ones. They keep the fences of the batches alive:
    /// llvmpipe destroys a fence as soon as it is signaled, although the thread that signaled it still has to unlock the fence's
    /// mutex. This would overwrite freed memory.
    /// </summary>
    static readonly List<nint>[] fences =
    [
        .. Enumerable.Range(0, FramePacing.FramesInFlight + 1).Select(static _ => new List<nint>(InitialCapacity)),
    ];

    /// <summary>Gets the number of textures and buffers that the draws of the batch read.</summary>
    public static int InputCount => inputs.Count;

    /// <summary>
    /// Starts the collected draws. Must be called before OpenGL commands that make the driver end the batch, such as binding
    /// another framebuffer, and after copies that the driver implements by drawing.
    /// </summary>
    public static void Submit()
    {
        if (!isUsed)
            return;
        // Creating a sync object also starts the draws.
        GetFences(Device.FrameNumber).Add(Device.Gl.FenceSync(SyncCondition.SyncGpuCommandsComplete, SyncBehaviorFlags.None));
        inputs.Clear();
        hasBoundInputs = false;
    }

    /// <summary>Clears the list of textures and buffers of the previous program.</summary>
    public static void ClearBoundInputs()
    {
        boundInputs.Clear();
        hasBoundInputs = false;
    }

    public static void AddBoundTexture(Texture texture) =>
        boundInputs.Add(texture is RenderTexture ? texture.Handle | RenderTextureBit : texture.Handle);

    public static void AddBoundBuffer(uint buffer) => boundInputs.Add(buffer | BufferBit);

    /// <summary>
    /// Submits the batch if the next draw cannot be part of it: either the batch would read too many textures and buffers, or the
    /// draw is the first to read a render texture. In the second case the driver would otherwise end the batch itself, to wait
    /// for the content of that texture.
    /// </summary>
    public static void PrepareDraw()
    {
        if (hasBoundInputs || !isUsed)
            return;
        if (!AddInputs() && inputs.Count <= MaxInputs)
            return;
        Submit();
        AddInputs();
    }

    /// <summary>
    /// Releases the fences of the frame before the one that <see cref="FramePacing"/> has waited for. Each thread of llvmpipe
    /// unlocks the fence of a batch before it signals that of the next.
    /// </summary>
    public static void EndFrame()
    {
        List<nint> oldest = GetFences(Device.FrameNumber + 1);
        foreach (nint fence in oldest)
            Device.Gl.DeleteSync(fence);
        oldest.Clear();
    }

    static List<nint> GetFences(long frame) => fences[frame % fences.Length];

    /// <summary>
    /// Adds the inputs of the next draw to those of the batch. Returns whether there are new render textures among them.
    /// </summary>
    static bool AddInputs()
    {
        ulong addedBits = 0;
        foreach (ulong input in boundInputs)
            if (!inputs.Contains(input))
            {
                inputs.Add(input);
                addedBits |= input;
            }
        hasBoundInputs = true;
        return (addedBits & RenderTextureBit) != 0;
    }
}
