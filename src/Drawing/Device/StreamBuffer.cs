namespace Engine.Rendering;

/// <summary>
/// Device memory that the program writes straight into, for data that lives a frame. Each frame fills a region of its
/// own and meets it again when the device is done with it, as <see cref="FramePace"/> sees to. A region that overflows
/// makes way for a larger buffer; what was handed out stays valid until the frame ends.
/// </summary>
sealed unsafe class StreamBuffer
{
    static readonly List<StreamBuffer> all = [];

    readonly List<uint> outgrown = [];
    byte* memory;
    int region;
    int used;

    /// <param name="regionSize">Bytes to begin with: a power of two.</param>
    public StreamBuffer(int regionSize)
    {
        RegionSize = regionSize;
        all.Add(this);
    }

    public uint Buffer { get; private set; }
    public int RegionSize { get; private set; }

    /// <summary>Where the region of this frame begins in the buffer.</summary>
    public int RegionStart => region * RegionSize;

    /// <summary>True until the frame has written something.</summary>
    public bool IsFresh => used == 0;

    /// <summary>What the frame has written.</summary>
    public ReadOnlySpan<byte> Written => new(memory + RegionStart, used);

    /// <summary>Room for so many bytes; <paramref name="offset"/> is its place in <see cref="Buffer"/>.</summary>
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
    /// Room right behind what the frame has written, for buffers that shaders index from the region's start on. All of it
    /// moves along when the buffer grows.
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
