using System.Runtime.CompilerServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>Accesses C# structs that are stored in Python objects.</summary>
public static unsafe class PyStructs
{
    /// <summary>
    /// Returns a reference to the struct in a Python object. The reference is valid as long as the Python object, and scripts see
    /// all changes.
    /// </summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static ref T GetReference<T>(nint self)
        where T : unmanaged => ref *(T*)(self + PyLayout.Offset);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static ref T GetReference<T>(BorrowedRef value, PyClass type)
        where T : unmanaged
    {
        if (!type.Accepts(value))
            throw type.CreateMismatch(value);
        return ref GetReference<T>(value.Pointer);
    }

    public static T Read<T>(BorrowedRef value, PyClass type)
        where T : unmanaged => GetReference<T>(value, type);

    public static NewRef ToPython<T>(T value, PyClass type)
        where T : unmanaged
    {
        NewRef self = Allocate(type);
        GetReference<T>(self.Pointer) = value;
        return self;
    }

    /// <summary>
    /// Creates a zeroed instance that the cycle collector does not track. Call <c>PyObject_GC_Track</c> when the instance
    /// receives its first reference to another object.
    /// </summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static NewRef Allocate(PyClass type) => type.Pool.TryRent(out nint self) ? new(self) : AllocateNew(type);

    [MethodImpl(MethodImplOptions.NoInlining)]
    static NewRef AllocateNew(PyClass type)
    {
        if (!type.IsTracked)
            return PyError.Check(CPython.AllocateUntracked(type.Type, 0));
        NewRef self = PyError.Check(CPython.PyType_GenericAlloc(type.Type, 0));
        CPython.PyObject_GC_UnTrack(self.Pointer);
        return self;
    }

    /// <summary>Frees an instance that owns no references. For "__dealloc__".</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static void Free(nint self, PyClass type)
    {
        if (!type.Pool.TryReturn(self))
            PyInstances.Free(self);
    }

    /// <summary>
    /// Reports the type of an instance and its only reference to the cycle collector. The reference can be 0. For
    /// "__traverse__".
    /// </summary>
    public static int Traverse(nint self, nint reference, nint visit, nint argument)
    {
        int result = PyInstances.VisitType(self, visit, argument);
        return result != 0 || reference == 0 ? result : ((delegate* unmanaged[Cdecl]<nint, nint, int>)visit)(reference, argument);
    }

    /// <summary>Releases a reference that an instance owns and sets the field to 0.</summary>
    public static void Release(ref nint reference)
    {
        nint old = reference;
        reference = 0;
        if (old != 0)
            CPython.Release(old);
    }
}
