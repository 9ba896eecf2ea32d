/*
 * Converts implicitly to and from int, so that the flags can be kept in a plain integer field such
 * as PatchBundle.Flags.
 */
namespace Ambrix.AssetBundles;

/// <summary>A set of 32 flags in a single number.</summary>
public struct BitMask32
{
    int mask;

    public static implicit operator BitMask32(int mask) => new() { mask = mask };

    public static implicit operator int(BitMask32 flags) => flags.mask;

    public void Open(int bit) => mask |= GetFlag(bit);

    public readonly bool Test(int bit) => (mask & GetFlag(bit)) != 0;

    /// <summary>
    /// The cast turns a negative number into a large one, so a single comparison rejects both -1
    /// and 32. Without the check, C# would use only the low five bits of the shift count, and bit
    /// 32 would set flag 0.
    /// </summary>
    static int GetFlag(int bit) =>
        (uint)bit < 32 ? 1 << bit : throw new ArgumentOutOfRangeException(nameof(bit), bit, "There are 32 flags, from 0 to 31.");
}
