using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// A name that is both an instance method, as in <c>v.Normalize()</c>, and a static method, as in <c>Vector.Normalize(v)</c>.
/// </summary>
public sealed unsafe class PyTwinMethod : IPyInstance, IPyDeclared
{
    static readonly PyClass declaration = new(
        "builtins.twin_method"u8,
        default,
        null,
        PyStorage.Object(collected: false),
        new PyMembers().Slot(SlotId.DescriptorGet, (delegate* unmanaged[Cdecl]<nint, BorrowedRef, BorrowedRef, nint>)&Get)
    );

    readonly MethodDefinition* method;
    readonly PyObject shared;
    PyLink link;

    PyTwinMethod(MethodDefinition* method, PyObject shared)
    {
        this.method = method;
        this.shared = shared;
    }

    static PyClass IPyDeclared.Declaration => declaration;

    PyClass IPyInstance.PyClass => declaration;

    ref PyLink IPyInstance.PyLink => ref link;

    /// <summary>Adds both methods to a type that is being created.</summary>
    public static void Add(BorrowedRef type, MethodDefinition method, MethodDefinition shared)
    {
        NewRef function = PyError.Check(CPython.PyCFunction_NewEx(PyMembers.Table([shared]), default, default));
        var twins = new PyTwinMethod(PyMembers.Table([method]), PyObject.Take(function)!);
        PyModule.Set(type, Marshal.PtrToStringUTF8((nint)method.Name)!, PyInstances.ToPython(twins));
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Get(nint self, BorrowedRef instance, BorrowedRef owner)
    {
        try
        {
            PyTwinMethod twins = PyInstances.Self<PyTwinMethod>(self);
            return instance.IsNull
                ? twins.shared.Ref.Own().Pointer
                : PyError.Check(CPython.PyCFunction_NewEx(twins.method, instance, default)).Pointer;
        }
        catch (Exception e)
        {
            return PyError.Fail(e);
        }
    }
}
