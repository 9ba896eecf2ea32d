using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine.Rendering;

/// <summary>
/// A framebuffer attachment: a mip level and a slice (or all slices) of a texture. The struct has exactly eight bytes, so that
/// sets of attachments can be compared quickly.
/// </summary>
readonly record struct Attachment(uint Texture, short Mip, short Slice)
{
    public bool IsEmpty => Texture == 0;
}

/// <summary>The attachments of a framebuffer object: eight color attachments and a depth attachment.</summary>
[InlineArray(Count)]
struct Attachments : IEquatable<Attachments>
{
    public const int Depth = TargetBinding.MaxColors;
    public const int Count = Depth + 1;

    Attachment first;

    public readonly bool Equals(Attachments other) => Bits(this).SequenceEqual(Bits(other));

    public override readonly bool Equals(object? other) => other is Attachments a && Equals(a);

    public override readonly int GetHashCode()
    {
        ulong hash = 0;
        foreach (ulong bits in Bits(this))
            hash = (hash ^ bits) * 0x9E3779B97F4A7C15;
        return (int)(hash >> 32);
    }

    static ReadOnlySpan<ulong> Bits(in Attachments attachments) =>
        MemoryMarshal.Cast<Attachment, ulong>((ReadOnlySpan<Attachment>)attachments);
}
