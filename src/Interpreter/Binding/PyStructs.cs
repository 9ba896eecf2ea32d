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
            throw new PyMisfit(value, type.Name, needsObject: true);
        return ref Fields<T>(value.Pointer);
    }

    public static T Read<T>(BorrowedRef value, PyClass type)
        where T : unmanaged => Fields<T>(value, type);

    public static NewRef ToPython<T>(T value, PyClass type)
        where T : unmanaged
    {
        NewRef self = Allocate(type);
        Fields<T>(self.Pointer) = value;
        return self;
    }

    // Up to 3.11 the allocation of an object that the cycle collector tracks can start a collection.
    static readonly bool allocationCollects = PythonLibrary.Version.Minor < 12;

    /// <summary>A new instance, all zeros.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static NewRef Allocate(PyClass type) =>
        PyError.Check(
            type.IsCollected && allocationCollects
                ? CPython.PyType_GenericAlloc(type.Type, 0)
                : CPython.AllocateUntracked(type.Type, 0)
        );

    /// <summary>The end of an instance: its memory and its hold on its type. For "__dealloc__".</summary>
    public static void Free(nint self) => PyInstances.Free(self);

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    internal static void Deallocate(nint self) => PyInstances.Free(self);

    /// <summary>Shows the cycle collector the one reference that an instance owns, or 0. For "__traverse__".</summary>
    public static int Traverse(nint self, nint owned, nint visit, nint argument)
    {
        int result = PyInstances.VisitType(self, visit, argument);
        return result != 0 || owned == 0 ? result : ((delegate* unmanaged[Cdecl]<nint, nint, int>)visit)(owned, argument);
    }

    /// <summary>Lets go of a reference that an instance owns.</summary>
    public static void Release(ref nint owned)
    {
        nint old = owned;
        owned = 0;
        if (old != 0)
            CPython.Release(old);
    }
}
