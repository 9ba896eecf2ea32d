/*
 * Implements a Python descriptor that chooses between two native functions when the attribute is
 * read. Add wraps both definitions in one object and stores it in the type; the interpreter then
 * calls Get on each access, which binds the instance method or returns the static one.
 */
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// A name that is both an instance method, as in <c>v.Normalize()</c>, and a static method, as in <c>Vector.Normalize(v)</c>.
/// </summary>
public sealed unsafe class PyHybridMethod : IPyInstance, IPyDeclared
{
    static readonly PyClass declaration = new(
        "builtins.twin_method"u8,
        default,
        null,
        PyLayout.Object(collected: false),
        new PyMembers().Slot(SlotId.DescriptorGet, (delegate* unmanaged[Cdecl]<nint, BorrowedRef, BorrowedRef, nint>)&Get)
    );

    /// <summary>
    /// Python functions keep a pointer to their definition, so it lies in native memory and must
    /// outlive every function that Get creates from it.
    /// </summary>
    readonly MethodDefinition* instanceMethod;
    readonly PyObject staticMethod;
    /// <summary>
    /// Handed out by reference so that PyInstances can record the Python object in it.
    /// </summary>
    PyLink link;

    PyHybridMethod(MethodDefinition* instanceMethod, PyObject staticMethod)
    {
        this.instanceMethod = instanceMethod;
        this.staticMethod = staticMethod;
    }

    static PyClass IPyDeclared.Declaration => declaration;

    PyClass IPyInstance.PyClass => declaration;

    ref PyLink IPyInstance.PyLink => ref link;

    /// <summary>Adds both methods to a type that is being created.</summary>
    public static void Add(BorrowedRef type, MethodDefinition instanceMethod, MethodDefinition staticMethod)
    {
        // Created without a self object, so one function can serve all accesses through the type.
        NewRef function = PyError.Check(CPython.PyCFunction_NewEx(PyMembers.CopyToNative([staticMethod]), default, default));
        var hybrid = new PyHybridMethod(PyMembers.CopyToNative([instanceMethod]), PyObject.FromOwned(function)!);
        // The attribute takes its name from the instance method; the name of the static definition
        // plays no part here.
        PyModule.Set(type, Marshal.PtrToStringUTF8((nint)instanceMethod.Name)!, PyInstances.ToPython(hybrid));
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Get(nint self, BorrowedRef instance, BorrowedRef owner)
    {
        try
        {
            PyHybridMethod hybrid = PyInstances.Self<PyHybridMethod>(self);
            // The instance is null if the attribute is read from the type, as in Vector.Normalize.
            // For v.Normalize, a new function bound to v is created on each access. Either way the
            // caller receives a new reference.
            return instance.IsNull
                ? hybrid.staticMethod.Ref.Own().Pointer
                : PyError.Check(CPython.PyCFunction_NewEx(hybrid.instanceMethod, instance, default)).Pointer;
        }
        catch (Exception e)
        {
            return PyError.Fail(e);
        }
    }
}
