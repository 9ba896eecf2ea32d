using System.Reflection;
using System.Reflection.Emit;
using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>
/// Where the fields of a type lie in memory. With that, reading and writing a field of any object, private ones included,
/// costs as much as in compiled code, and only one small method is compiled for each type.
/// </summary>
static class FieldOffsets
{
    /// <summary>The distances of the fields from the first field of their object, or from the start of their struct.</summary>
    internal static nint[] Of(Type type, IReadOnlyList<FieldInfo> fields)
    {
        var measure = new DynamicMethod("Measure", null, [typeof(object), typeof(nint[])], typeof(FieldOffsets).Module, true);
        var il = measure.GetILGenerator();
        for (int i = 0; i < fields.Count; i++)
        {
            il.Emit(OpCodes.Ldarg_1);
            il.Emit(OpCodes.Ldc_I4, i);
            il.Emit(OpCodes.Ldarg_0);
            il.Emit(type.IsValueType ? OpCodes.Unbox : OpCodes.Castclass, type);
            il.Emit(OpCodes.Ldflda, fields[i]);
            il.Emit(OpCodes.Ldarg_0);
            il.Emit(OpCodes.Ldflda, typeof(AnyObject).GetField(nameof(AnyObject.First))!);
            il.Emit(OpCodes.Sub);
            il.Emit(OpCodes.Stelem_I);
        }
        il.Emit(OpCodes.Ret);
        var offsets = new nint[fields.Count];
        object sample = RuntimeHelpers.GetUninitializedObject(type);
        // It was never made, so there is nothing to free.
        GC.SuppressFinalize(sample);
        measure.CreateDelegate<Action<object, nint[]>>()(sample, offsets);
        return offsets;
    }

    /// <summary>The place where the fields of an object begin.</summary>
    internal static ref byte Start(object o) => ref Unsafe.As<AnyObject>(o).First;

    /// <summary>The field that lies at an offset. Its type must be exactly the one that is asked for.</summary>
    internal static ref T At<T>(ref byte start, nint offset) =>
        ref Unsafe.As<byte, T>(ref Unsafe.AddByteOffset(ref start, offset));

    /// <summary>Stands for whatever object is looked at: all begin their fields at the same place.</summary>
    sealed class AnyObject
    {
        public byte First;
    }
}
