using System.Numerics;

namespace Engine.Rendering;

/// <summary>A block of mapped GPU memory.</summary>
readonly unsafe record struct MeshBlock(uint Buffer, int Offset, int Size, nint Memory)
{
    public Span<T> AsSpan<T>(int count)
        where T : unmanaged => new((void*)Memory, count);
}

/// <summary>
/// Allocates blocks of GPU memory for meshes that are written by the CPU. The sizes are powers of two, so that released blocks
/// can be reused. A released block is only reused when the GPU has finished the frame.
/// </summary>
static unsafe class MeshMemory
{
    const int MinBlockSize = 256;
    const int BufferSize = 1 << 20;

    /// <summary>The size above which a block gets its own buffer.</summary>
    const int MaxSharedSize = BufferSize / 4;

    static readonly Stack<MeshBlock>[] freeBlocks = CreateAll<Stack<MeshBlock>>(32);
    static readonly Stack<MeshBlock>[] releasedBlocks = CreateAll<Stack<MeshBlock>>(FramePacing.FramesInFlight);
    static uint buffer;
    static byte* memory;
    static int usedSize = BufferSize;

    public static MeshBlock Allocate(int bytes)
    {
        int size = (int)BitOperations.RoundUpToPowerOf2((uint)Math.Max(bytes, MinBlockSize));
        if (freeBlocks[BitOperations.Log2((uint)size)].TryPop(out MeshBlock block))
            return block;
        if (size > MaxSharedSize)
        {
            uint ownBuffer = MappedBuffer.Create(size, out byte* ownMemory);
            return new(ownBuffer, 0, size, (nint)ownMemory);
        }
        if (usedSize + size > BufferSize)
        {
            buffer = MappedBuffer.Create(BufferSize, out memory);
            usedSize = 0;
        }
        block = new(buffer, usedSize, size, (nint)(memory + usedSize));
        usedSize += size;
        return block;
    }

    /// <summary>Releases a block. Draws can still use its content until the end of the frame.</summary>
    public static void Release(MeshBlock block)
    {
        if (block.Buffer != 0)
            releasedBlocks[FramePacing.FrameIndex].Push(block);
    }

    /// <summary>Makes blocks available whose frame the GPU has finished.</summary>
    public static void EndFrame()
    {
        while (releasedBlocks[FramePacing.FrameIndex].TryPop(out MeshBlock block))
            freeBlocks[BitOperations.Log2((uint)block.Size)].Push(block);
    }

    static T[] CreateAll<T>(int count)
        where T : new()
    {
        var items = new T[count];
        foreach (ref T item in items.AsSpan())
            item = new();
        return items;
    }
}
