namespace Engine.Rendering;

/// <summary>
/// A mapped GPU buffer for data that is valid for one frame. Each frame writes to its own region, which is reused when the GPU
/// has finished that frame (see <see cref="FramePace"/>). If a region overflows, the buffer is replaced with a larger one; spans
/// and offsets from before stay valid until the end of the frame.
/// </summary>
sealed unsafe class StreamBuffer
{
    static readonly List<StreamBuffer> all = [];

    readonly List<uint> outgrown = [];
    byte* memory;
    int region;
    int used;

    /// <param name="regionSize">The initial size of a region in bytes. It must be a power of two.</param>
    public StreamBuffer(int regionSize)
    {
        RegionSize = regionSize;
        all.Add(this);
    }

    public uint Buffer { get; private set; }
    public int RegionSize { get; private set; }

    /// <summary>Gets the offset of the current region in the buffer.</summary>
    public int RegionStart => region * RegionSize;

    /// <summary>Gets whether the frame has not written anything yet.</summary>
    public bool IsFresh => used == 0;

    /// <summary>Gets the data that the frame has written.</summary>
    public ReadOnlySpan<byte> Written => new(memory + RegionStart, used);

    /// <summary>Allocates memory. <paramref name="offset"/> is its offset in <see cref="Buffer"/>.</summary>
    public byte* Allocate(int bytes, int alignment, out int offset)
    {
        int at = (used + alignment - 1) / alignment * alignment;
        if (Buffer == 0 || at + bytes > RegionSize)
        {
            Grow(bytes);
            at = 0;
        }
        used = at + bytes;
        offset = RegionStart + at;
        return memory + offset;
    }

    /// <summary>
    /// Allocates memory directly after the previous data. This is for tables that shaders index from the start of the region: if
    /// the buffer grows, the previous data is copied along.
    /// </summary>
    public byte* Append(int bytes, out int offsetInRegion)
    {
        int at = used;
        if (Buffer == 0 || at + bytes > RegionSize)
        {
            uint old = Buffer;
            int oldStart = RegionStart;
            Grow(at + bytes);
            if (at > 0)
                Device.Gl.CopyNamedBufferSubData(old, Buffer, oldStart, 0, (nuint)at);
        }
        offsetInRegion = at;
        used = at + bytes;
        return memory + RegionStart + at;
    }

    public static void EndFrame()
    {
        foreach (StreamBuffer stream in all)
            stream.NextRegion();
    }

    void NextRegion()
    {
        foreach (uint buffer in outgrown)
            Bindings.DeleteBuffer(buffer);
        outgrown.Clear();
        if (IsFresh)
            return;
        region = (region + 1) % FramePace.Frames;
        DrawState.Disturb();
        used = 0;
    }

    void Grow(int needed)
    {
        DrawState.Disturb();
        if (Buffer != 0)
        {
            outgrown.Add(Buffer);
            RegionSize *= 2;
        }
        while (RegionSize < needed)
            RegionSize *= 2;
        region = 0;
        Buffer = MappedBuffer.Create(RegionSize * FramePace.Frames, out memory);
    }
}
