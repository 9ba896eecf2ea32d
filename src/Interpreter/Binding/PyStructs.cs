using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>Implemented by the binding generator for each C# type with a <see cref="PyTypeAttribute"/>.</summary>
public interface IPyDeclared
{
    static abstract PyClass Declaration { get; }
}

/// <summary>Python objects that hold a C# struct in their own memory.</summary>
public static unsafe class PyStructs
{
    /// <summary>The fields of an instance, valid as long as the instance. Changes are seen by scripts.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static ref T Fields<T>(nint self)
        where T : unmanaged => ref *(T*)(self + PyStorage.Offset);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static ref T Fields<T>(BorrowedRef value, PyClass type)
        where T : unmanaged
    {
        if (!type.Accepts(value))
            throw new PyMisfit(value, type.Name);
        return ref Fields<T>(value.Pointer);
    }

    public static T Read<T>(BorrowedRef value, PyClass type)
        where T : unmanaged => Fields<T>(value, type);

    public static NewRef ToPython<T>(T value, PyClass type)
        where T : unmanaged
    {
        NewRef self = PyError.Check(CPython.AllocateUntracked(type.Type, 0));
        Fields<T>(self.Pointer) = value;
        return self;
    }

    /// <summary>The end of an instance without references.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    internal static void Deallocate(nint self) => PyInstances.Free(self);
}
