namespace Engine.Rendering;

/// <summary>
/// A mapped GPU buffer for data that is valid for one frame. Each frame writes to its own region, which is reused when the GPU
/// has finished that frame (see <see cref="FramePacing"/>). If a region overflows, the buffer is replaced with a larger one;
/// spans and offsets from before stay valid until the end of the frame.
/// </summary>
sealed unsafe class StreamBuffer
{
    static readonly List<StreamBuffer> allBuffers = [];

    readonly List<uint> replacedBuffers = [];
    byte* memory;
    int region;
    int usedSize;

    /// <param name="regionSize">The initial size of a region in bytes. It must be a power of two.</param>
    public StreamBuffer(int regionSize)
    {
        RegionSize = regionSize;
        allBuffers.Add(this);
    }

    public uint Buffer { get; private set; }
    public int RegionSize { get; private set; }

    /// <summary>Gets the offset of the current region in the buffer.</summary>
    public int RegionStart => region * RegionSize;

    /// <summary>Gets whether the frame has not written anything yet.</summary>
    public bool IsEmpty => usedSize == 0;

    /// <summary>Gets the data that the frame has written.</summary>
    public ReadOnlySpan<byte> WrittenData => new(memory + RegionStart, usedSize);

    /// <summary>Allocates memory. <paramref name="offset"/> is its offset in <see cref="Buffer"/>.</summary>
    public byte* Allocate(int size, int alignment, out int offset)
    {
        int start = (usedSize + alignment - 1) / alignment * alignment;
        if (Buffer == 0 || start + size > RegionSize)
        {
            Grow(size);
            start = 0;
        }
        usedSize = start + size;
        offset = RegionStart + start;
        return memory + offset;
    }

    /// <summary>
    /// Allocates memory directly after the previous data. This is for tables that shaders index from the start of the region: if
    /// the buffer grows, the previous data is copied along.
    /// </summary>
    public byte* Append(int size, out int offsetInRegion)
    {
        int start = usedSize;
        if (Buffer == 0 || start + size > RegionSize)
        {
            uint oldBuffer = Buffer;
            int oldStart = RegionStart;
            Grow(start + size);
            if (start > 0)
                Device.Gl.CopyNamedBufferSubData(oldBuffer, Buffer, oldStart, 0, (nuint)start);
        }
        offsetInRegion = start;
        usedSize = start + size;
        return memory + RegionStart + start;
    }

    public static void EndFrame()
    {
        foreach (StreamBuffer stream in allBuffers)
            stream.AdvanceRegion();
    }

    void AdvanceRegion()
    {
        foreach (uint buffer in replacedBuffers)
            Bindings.DeleteBuffer(buffer);
        replacedBuffers.Clear();
        if (IsEmpty)
            return;
        region = (region + 1) % FramePacing.FramesInFlight;
        DrawState.Invalidate();
        usedSize = 0;
    }

    void Grow(int minRegionSize)
    {
        DrawState.Invalidate();
        if (Buffer != 0)
        {
            replacedBuffers.Add(Buffer);
            RegionSize *= 2;
        }
        while (RegionSize < minRegionSize)
            RegionSize *= 2;
        region = 0;
        Buffer = MappedBuffer.Create(RegionSize * FramePacing.FramesInFlight, out memory);
    }
}
