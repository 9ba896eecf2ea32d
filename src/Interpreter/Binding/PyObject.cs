using System.Diagnostics.CodeAnalysis;
using Engine.Events;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// An owned reference to a Python object. <see cref="Dispose"/> releases it immediately; otherwise, the main thread releases it
/// after the handle was garbage collected. All handles become invalid when the interpreter stops.
/// </summary>
/// <remarks>
/// A handle in a field of an exported object is released when that object ends. If another object needs the same Python object,
/// create a separate handle with <c>new PyObject(handle.Ref)</c>.
/// </remarks>
public class PyObject : IDisposable, IScriptHandle, IPyHandle<PyObject>
{
    readonly int sessionId = InterpreterSession.CurrentId;
    nint pointer;
    IPyInstance? owner;

    /// <summary>Creates a handle with a new reference to the object. Other references remain valid.</summary>
    public PyObject(BorrowedRef value) => pointer = value.Own().Pointer;

    protected PyObject(NewRef value) => pointer = value.Pointer;

    /// <summary>Creates a handle that takes ownership of a reference. Returns null for a null reference.</summary>
    public static PyObject? FromOwned(NewRef value) => value.IsNull ? null : new(value);

    /// <summary>Returns a module by its full name and imports it if necessary.</summary>
    public static unsafe PyObject Import(string module)
    {
        fixed (byte* name = System.Text.Encoding.UTF8.GetBytes(module + '\0'))
            return new(PyError.Check(CPython.PyImport_ImportModule(name)));
    }

    ~PyObject() => Release();

    static bool IPyHandle<PyObject>.Accepts(BorrowedRef value) => true;

    static PyObject IPyHandle<PyObject>.Create(BorrowedRef value) => new(value);

    /// <summary>Gets whether the handle was not disposed and its interpreter is still running.</summary>
    public bool IsAlive => pointer != 0 && sessionId == InterpreterSession.CurrentId;

    /// <exception cref="ObjectDisposedException">The handle was disposed, or its interpreter has stopped.</exception>
    public BorrowedRef Ref => IsAlive ? new(pointer) : throw new ObjectDisposedException(nameof(PyObject));

    public void Dispose()
    {
        Release();
        GC.SuppressFinalize(this);
    }

    /// <summary>Sets a field to another handle and disposes the previous one.</summary>
    public static void Replace<T>(ref T? field, T? handle)
        where T : PyObject
    {
        T? old = field;
        field = handle;
        old?.Dispose();
    }

    /// <summary>
    /// Transfers the ownership of the reference to the caller. The handle is invalid afterwards. Returns null if it was invalid
    /// before.
    /// </summary>
    internal NewRef Detach()
    {
        GC.SuppressFinalize(this);
        bool isCurrent = sessionId == InterpreterSession.CurrentId;
        nint reference = Interlocked.Exchange(ref pointer, 0);
        return new(isCurrent ? reference : 0);
    }

    void Release()
    {
        nint reference = Interlocked.Exchange(ref pointer, 0);
        if (reference != 0)
            InterpreterSession.ReleaseReference(reference, sessionId);
    }

    /// <summary>
    /// Sets the exported object that reports this handle to the cycle collector, even if other objects store the handle as well.
    /// Returns false if the exported object already was the owner.
    /// </summary>
    public bool SetOwner(IPyInstance owner)
    {
        bool isNew = this.owner != owner;
        this.owner = owner;
        return isNew;
    }

    /// <summary>
    /// Returns whether an object must report this handle to the cycle collector. The collector must see each reference only once,
    /// even if several objects share the handle by mistake: the first object that reports it becomes its owner.
    /// </summary>
    internal bool IsOwnedBy(IPyInstance candidate)
    {
        if (owner is null or { PyLink.HasEnded: true })
            owner = candidate;
        return owner == candidate && IsAlive;
    }

    /// <summary>Converts the object to a C# type.</summary>
    public T As<T>() => PyConvert<T>.Read(Ref);

    /// <summary>Returns the value of an attribute.</summary>
    public PyObject Get(string attribute) => new(PyError.Check(PyNames.GetAttribute(Ref, attribute)));

    public bool TryGet(string attribute, [NotNullWhen(true)] out PyObject? value)
    {
        value = FromOwned(PyNames.GetAttribute(Ref, attribute));
        if (value is not null)
            return true;
        if (CPython.PyErr_ExceptionMatches(Builtins.AttributeError) == 0)
            throw PyError.TakePending();
        CPython.PyErr_Clear();
        return false;
    }

    public void Set(string attribute, PyValue value) => PyNames.Set(Ref, attribute, value);

    /// <summary>Calls a method. Throws an AttributeError if it does not exist.</summary>
    public void CallMethod(string name, params ReadOnlySpan<PyValue> arguments) =>
        PyCall.CallMethod(Ref, name, arguments).Dispose();

    public TResult CallMethod<TResult>(string name, params ReadOnlySpan<PyValue> arguments)
    {
        using NewRef result = PyCall.CallMethod(Ref, name, arguments);
        return PyConvert<TResult>.Read(result.Borrow());
    }

    /// <summary>Returns the result of Python's <c>str()</c>.</summary>
    public override string ToString()
    {
        using NewRef text = PyError.Check(CPython.PyObject_Str(Ref));
        return FromPython.String(text.Borrow());
    }
}

/// <summary>A handle type that exported methods can use for parameters.</summary>
public interface IPyHandle<TSelf>
{
    static abstract bool Accepts(BorrowedRef value);

    static abstract TSelf Create(BorrowedRef value);
}
