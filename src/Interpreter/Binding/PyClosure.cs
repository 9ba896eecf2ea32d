using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// A Python callable that runs a C# function, for example as a callback: <c>handler.Call(request, PyClosure.Of((Response answer)
/// => Send(answer)))</c>.
/// </summary>
public sealed unsafe class PyClosure : IPyInstance, IPyDeclared
{
    delegate NewRef Body(PyArguments arguments);

    static readonly PyClass declaration = new(
        "builtins.native_function"u8,
        default,
        null,
        PyLayout.Object(collected: false),
        new PyMembers().Slot(SlotId.Call, (delegate* unmanaged[Cdecl]<nint, nint, nint, nint>)&Call)
    );

    readonly Body body;
    readonly int parameterCount;
    PyLink link;

    PyClosure(int parameterCount, Body body) => (this.parameterCount, this.body) = (parameterCount, body);

    static PyClass IPyDeclared.Declaration => declaration;

    PyClass IPyInstance.PyClass => declaration;

    ref PyLink IPyInstance.PyLink => ref link;

    public static PyValue Of<TResult>(Func<TResult> function) => Create(0, _ => PyConvert<TResult>.Write(function()));

    public static PyValue Of<T, TResult>(Func<T, TResult> function) =>
        Create(1, arguments => PyConvert<TResult>.Write(function(PyConvert<T>.Read(arguments[0]))));

    public static PyValue Of<T1, T2, TResult>(Func<T1, T2, TResult> function) =>
        Create(
            2,
            arguments => PyConvert<TResult>.Write(function(PyConvert<T1>.Read(arguments[0]), PyConvert<T2>.Read(arguments[1])))
        );

    static PyValue Create(int parameterCount, Body body) => PyValue.Of(PyInstances.ToPython(new PyClosure(parameterCount, body)));

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Call(nint self, nint tuple, nint keywords)
    {
        try
        {
            InterpreterSession.CheckThread();
            PyClosure closure = PyInstances.Self<PyClosure>(self);
            BorrowedRef arguments = new(tuple);
            nint count = CPython.PyTuple_Size(arguments);
            if (count != closure.parameterCount || keywords != 0)
                throw PyError.TypeError($"The function takes {closure.parameterCount} positional arguments.");
            return closure.body(new(ObjectMemory.TupleItems(arguments), count)).Pointer;
        }
        catch (Exception e)
        {
            return PyError.Fail(e);
        }
    }
}
