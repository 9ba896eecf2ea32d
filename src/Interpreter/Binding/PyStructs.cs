using System.Runtime.CompilerServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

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
            throw type.Misfit(value);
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

    /// <summary>
    /// A new instance, all zeros. The cycle collector does not track it: call <c>PyObject_GC_Track</c> when it comes to own a
    /// reference.
    /// </summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static NewRef Allocate(PyClass type) => type.Spares.TryTake(out nint self) ? new(self) : AllocateAnew(type);

    [MethodImpl(MethodImplOptions.NoInlining)]
    static NewRef AllocateAnew(PyClass type)
    {
        if (!type.IsCollected)
            return PyError.Check(CPython.AllocateUntracked(type.Type, 0));
        NewRef self = PyError.Check(CPython.PyType_GenericAlloc(type.Type, 0));
        CPython.PyObject_GC_UnTrack(self.Pointer);
        return self;
    }

    /// <summary>The end of an instance, which owns nothing any more. For "__dealloc__".</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static void Free(nint self, PyClass type)
    {
        if (!type.Spares.TryKeep(self))
            PyInstances.Free(self);
    }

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
