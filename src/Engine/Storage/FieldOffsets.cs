using System.Reflection;
using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>
/// Where the fields of a type lie in memory. With that, reading and writing a field of any object, private ones included,
/// costs as much as in compiled code, and nothing has to be compiled for it.
/// </summary>
public static class FieldOffsets
{
    /// <summary>The distances of the fields from the first field of their object, or from the start of their struct.</summary>
    public static nint[] Of(IReadOnlyList<FieldInfo> fields)
    {
        var offsets = new nint[fields.Count];
        for (int i = 0; i < offsets.Length; i++)
            offsets[i] = OffsetOf(default, fields[i]);
        return offsets;
    }

    /// <summary>The place where the fields of an object begin.</summary>
    public static ref byte Start(object o) => ref Unsafe.As<AnyObject>(o).First;

    /// <summary>The field that lies at an offset. Its type must be exactly the one that is asked for.</summary>
    public static ref T At<T>(ref byte start, nint offset) => ref Unsafe.As<byte, T>(ref Unsafe.AddByteOffset(ref start, offset));

    // The runtime's own, which its reflection uses as well.
    [UnsafeAccessor(UnsafeAccessorKind.StaticMethod, Name = "GetInstanceFieldOffset")]
    static extern int OffsetOf(RuntimeFieldHandle _, [UnsafeAccessorType("System.Reflection.RtFieldInfo")] object field);

    /// <summary>Stands for whatever object is looked at: all begin their fields at the same place.</summary>
    sealed class AnyObject
    {
        public byte First;
    }
}
