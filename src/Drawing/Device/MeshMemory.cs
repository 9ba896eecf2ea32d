using System.Numerics;

namespace Engine.Rendering;

/// <summary>A block of mapped GPU memory.</summary>
readonly unsafe record struct MeshBlock(uint Buffer, int Offset, int Size, nint Memory)
{
    public Span<T> Room<T>(int count)
        where T : unmanaged => new((void*)Memory, count);
}

/// <summary>
/// Allocates blocks of GPU memory for meshes that are written by the CPU. The sizes are powers of two, so that released blocks
/// can be reused. A released block is only reused when the GPU has finished the frame.
/// </summary>
static unsafe class MeshMemory
{
    const int SmallestBlock = 256;
    const int BufferSize = 1 << 20;

    /// <summary>The size above which a block gets its own buffer.</summary>
    const int LargestShared = BufferSize / 4;

    static readonly Stack<MeshBlock>[] free = Lists<Stack<MeshBlock>>(32);
    static readonly Stack<MeshBlock>[] resting = Lists<Stack<MeshBlock>>(FramePace.Frames);
    static uint buffer;
    static byte* memory;
    static int used = BufferSize;

    public static MeshBlock Take(int bytes)
    {
        int size = (int)BitOperations.RoundUpToPowerOf2((uint)Math.Max(bytes, SmallestBlock));
        if (free[BitOperations.Log2((uint)size)].TryPop(out MeshBlock block))
            return block;
        if (size > LargestShared)
        {
            uint own = MappedBuffer.Create(size, out byte* ownMemory);
            return new(own, 0, size, (nint)ownMemory);
        }
        if (used + size > BufferSize)
        {
            buffer = MappedBuffer.Create(BufferSize, out memory);
            used = 0;
        }
        block = new(buffer, used, size, (nint)(memory + used));
        used += size;
        return block;
    }

    /// <summary>Releases a block. Draws can still use its content until the end of the frame.</summary>
    public static void GiveBack(MeshBlock block)
    {
        if (block.Buffer != 0)
            resting[FramePace.Place].Push(block);
    }

    /// <summary>Makes blocks available whose frame the GPU has finished.</summary>
    public static void EndFrame()
    {
        while (resting[FramePace.Place].TryPop(out MeshBlock block))
            free[BitOperations.Log2((uint)block.Size)].Push(block);
    }

    static T[] Lists<T>(int count)
        where T : new()
    {
        var lists = new T[count];
        foreach (ref T list in lists.AsSpan())
            list = new();
        return lists;
    }
}
