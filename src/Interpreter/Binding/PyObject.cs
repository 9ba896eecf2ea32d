using System.Diagnostics.CodeAnalysis;
using Engine.Events;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// Keeps one Python object alive from C#, as long as a field or variable needs it. <see cref="Dispose"/> lets go at once; a
/// handle that is forgotten lets go some time after, on the main thread. After the interpreter's stop every handle is void.
/// </summary>
/// <remarks>
/// A handle in a field belongs to that object: when an object of a marked class ends, its handles let go. Another object that
/// needs the same Python object gets a handle of its own, <c>new PyObject(handle.Ref)</c>.
/// </remarks>
public class PyObject : IDisposable, IScriptHandle, IPyHandle<PyObject>
{
    readonly int run = InterpreterRun.Number;
    nint pointer;
    IPyInstance? owner;

    /// <summary>Keeps the object beside its present owners.</summary>
    public PyObject(BorrowedRef value) => pointer = value.Own().Pointer;

    protected PyObject(NewRef value) => pointer = value.Pointer;

    /// <summary>Takes over a reference; null for a null one.</summary>
    public static PyObject? Take(NewRef value) => value.IsNull ? null : new(value);

    /// <summary>A module by its full name, imported now if no script did so before.</summary>
    public static unsafe PyObject Import(string module)
    {
        fixed (byte* name = System.Text.Encoding.UTF8.GetBytes(module + '\0'))
            return new(PyError.Check(CPython.PyImport_ImportModule(name)));
    }

    ~PyObject() => Release();

    static bool IPyHandle<PyObject>.Accepts(BorrowedRef value) => true;

    static PyObject IPyHandle<PyObject>.Keep(BorrowedRef value) => new(value);

    /// <summary>Whether the handle still keeps an object.</summary>
    public bool IsAlive => pointer != 0 && run == InterpreterRun.Number;

    /// <exception cref="ObjectDisposedException">The handle has let go, or its interpreter has stopped.</exception>
    public BorrowedRef Ref => IsAlive ? new(pointer) : throw new ObjectDisposedException(nameof(PyObject));

    public void Dispose()
    {
        Release();
        GC.SuppressFinalize(this);
    }

    /// <summary>Puts another handle into a field and lets go of the old one at once.</summary>
    public static void Replace<T>(ref T? field, T? handle)
        where T : PyObject
    {
        T? old = field;
        field = handle;
        old?.Dispose();
    }

    /// <summary>Gives the reference away; the handle is void afterwards. Null when it was void before.</summary>
    internal NewRef Detach()
    {
        GC.SuppressFinalize(this);
        bool current = run == InterpreterRun.Number;
        nint held = Interlocked.Exchange(ref pointer, 0);
        return new(current ? held : 0);
    }

    void Release()
    {
        nint held = Interlocked.Exchange(ref pointer, 0);
        if (held != 0)
            InterpreterRun.Drop(held, run);
    }

    /// <summary>
    /// Makes the handle one object's, though others have it in their fields as well. False when it is that object's already.
    /// </summary>
    public bool GiveTo(IPyInstance owner)
    {
        bool isNew = this.owner != owner;
        this.owner = owner;
        return isNew;
    }

    /// <summary>
    /// The cycle collector must see each reference once, even when by mistake several objects share this handle: the first
    /// that shows it stands for it until it ends.
    /// </summary>
    internal bool BelongsTo(IPyInstance candidate)
    {
        if (owner is null or { PyLink.Ended: true })
            owner = candidate;
        return owner == candidate && IsAlive;
    }

    /// <summary>The value as a C# one.</summary>
    public T As<T>() => PyConvert<T>.Read(Ref);

    /// <summary>An attribute's value.</summary>
    public PyObject Get(string attribute) => new(PyError.Check(PyNames.Find(Ref, attribute)));

    public bool TryGet(string attribute, [NotNullWhen(true)] out PyObject? value)
    {
        value = Take(PyNames.Find(Ref, attribute));
        if (value is not null)
            return true;
        if (CPython.PyErr_ExceptionMatches(Known.AttributeError) == 0)
            throw PyError.TakePending();
        CPython.PyErr_Clear();
        return false;
    }

    public void Set(string attribute, PyValue value) => PyNames.Set(Ref, attribute, value);

    /// <summary>Calls a method by name; a missing one is an AttributeError.</summary>
    public void CallMethod(string name, params ReadOnlySpan<PyValue> arguments) => PyCall.Method(Ref, name, arguments).Dispose();

    public TResult CallMethod<TResult>(string name, params ReadOnlySpan<PyValue> arguments)
    {
        using NewRef result = PyCall.Method(Ref, name, arguments);
        return PyConvert<TResult>.Read(result.Borrow());
    }

    /// <summary>What <c>str()</c> makes of the object.</summary>
    public override string ToString()
    {
        using NewRef text = PyError.Check(CPython.PyObject_Str(Ref));
        return FromPython.String(text.Borrow());
    }
}

/// <summary>A kind of handle that can be a parameter.</summary>
public interface IPyHandle<TSelf>
{
    static abstract bool Accepts(BorrowedRef value);

    static abstract TSelf Keep(BorrowedRef value);
}
