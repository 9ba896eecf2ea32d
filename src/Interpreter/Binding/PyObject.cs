using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// Keeps one Python object alive from C#, as long as a field or variable needs it. <see cref="Dispose"/> lets go at once; a
/// handle that is forgotten lets go some time after, on the main thread. After the interpreter's stop every handle is void.
/// </summary>
public class PyObject : IDisposable
{
    readonly int run = InterpreterRun.Number;
    nint pointer;

    /// <summary>Keeps the object beside its present owners.</summary>
    public PyObject(BorrowedRef value) => pointer = value.Own().Pointer;

    protected PyObject(NewRef value) => pointer = value.Pointer;

    /// <summary>Takes over a reference; null for a null one.</summary>
    public static PyObject? Take(NewRef value) => value.IsNull ? null : new(value);

    ~PyObject() => Release();

    /// <summary>Whether the handle still keeps an object.</summary>
    public bool IsAlive => pointer != 0 && run == InterpreterRun.Number;

    /// <exception cref="ObjectDisposedException">The handle has let go, or its interpreter has stopped.</exception>
    public BorrowedRef Ref => IsAlive ? new(pointer) : throw new ObjectDisposedException(nameof(PyObject));

    public void Dispose()
    {
        Release();
        GC.SuppressFinalize(this);
    }

    void Release()
    {
        nint held = Interlocked.Exchange(ref pointer, 0);
        if (held != 0)
            InterpreterRun.Drop(held, run);
    }

    public override string ToString()
    {
        using NewRef text = PyError.Check(CPython.PyObject_Str(Ref));
        return Text.FromPython(text.Borrow());
    }
}
