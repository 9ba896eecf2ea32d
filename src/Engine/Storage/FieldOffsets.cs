using System.Reflection;
using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>
/// Determines the memory offsets of the fields of a type. With an offset, the field of any object can be read and written as fast
/// as in compiled code, even if it is private, and without generating code at run time.
/// </summary>
public static class FieldOffsets
{
    /// <summary>
    /// Returns the offsets of the fields in bytes, relative to the first field of their object or to the start of their struct.
    /// </summary>
    public static nint[] GetOffsets(IReadOnlyList<FieldInfo> fields)
    {
        var offsets = new nint[fields.Count];
        for (int i = 0; i < offsets.Length; i++)
            offsets[i] = GetOffset(default, fields[i]);
        return offsets;
    }

    /// <summary>Returns a reference to the first field of an object.</summary>
    public static ref byte Start(object o) => ref Unsafe.As<AnyObject>(o).FirstField;

    /// <summary>Returns a reference to the field at an offset. The type must be exactly the type of the field.</summary>
    public static ref T GetField<T>(ref byte fieldStart, nint offset) =>
        ref Unsafe.As<byte, T>(ref Unsafe.AddByteOffset(ref fieldStart, offset));

    // This internal method of the runtime is also used by its reflection.
    [UnsafeAccessor(UnsafeAccessorKind.StaticMethod, Name = "GetInstanceFieldOffset")]
    static extern int GetOffset(RuntimeFieldHandle _, [UnsafeAccessorType("System.Reflection.RtFieldInfo")] object field);

    /// <summary>A stand-in for any object: the fields of all objects start at the same offset.</summary>
    sealed class AnyObject
    {
        public byte FirstField;
    }
}
