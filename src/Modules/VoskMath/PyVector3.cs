using System.Diagnostics.CodeAnalysis;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Engine;
using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.VoskMath;

/// <summary>
/// The vector type of scripts. Its fields are stored in the Python object itself, so a new vector needs no C# object. Setting x,
/// y or z calls a callback, which informs the owner of a position that a script has changed it.
/// </summary>
/// <remarks>
/// Only a vector with a callback, or an instance of a derived script class, can be part of a reference cycle. All others are
/// removed from the list of the interpreter's garbage collector, which would otherwise check thousands of them needlessly.
/// </remarks>
[PyType("vosk_math.Vector3", Doc = "Vector3")]
public partial struct PyVector3
{
    Vector3 value;

    /// <summary>An owned reference to the callback, or 0.</summary>
    nint callback;

    /// <summary>Gets the Python object that contains these fields. Valid only while one of its methods is running.</summary>
    unsafe nint Self => (nint)Unsafe.AsPointer(ref this) - PyLayout.Offset;

    [Py("__init__", PositionalOnly = true)]
    void Initialize(float x = 0f, float y = 0f, float z = 0f)
    {
        value = new(x, y, z);
        if (callback == 0 && ObjectMemory.Type(new(Self)) == PyBinding.Class.Type)
            CPython.PyObject_GC_UnTrack(Self);
    }

    /// <summary>Returns whether a value is a vector, or an instance of a script class that is derived from it.</summary>
    public static bool Is(BorrowedRef value) => PyBinding.Class.Accepts(value);

    /// <exception cref="PyTypeMismatchException">The value is not a vector.</exception>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static Vector3 Read(BorrowedRef value) => PyStructs.GetReference<PyVector3>(value, PyBinding.Class).value;

    public static NewRef Make(Vector3 value)
    {
        NewRef self = PyStructs.Allocate(PyBinding.Class);
        PyStructs.GetReference<PyVector3>(self.Pointer).value = value;
        return self;
    }

    /// <summary>Gets a reference to the components, for functions that change a script's vector.</summary>
    [UnscopedRef]
    internal ref Vector3 Components => ref value;

    /// <summary>Gets the function that is called when a script sets a component, or null.</summary>
    internal readonly BorrowedRef Callback => new(callback);

    [Py("x")]
    public float X
    {
        get => value.x;
        set
        {
            this.value.x = value;
            InvokeCallback();
        }
    }

    [Py("y")]
    public float Y
    {
        get => value.y;
        set
        {
            this.value.y = value;
            InvokeCallback();
        }
    }

    [Py("z")]
    public float Z
    {
        get => value.z;
        set
        {
            this.value.z = value;
            InvokeCallback();
        }
    }

    [Py("_x", Doc = "x")]
    public float SilentX
    {
        get => value.x;
        set => this.value.x = value;
    }

    [Py("_y", Doc = "y")]
    public float SilentY
    {
        get => value.y;
        set => this.value.y = value;
    }

    [Py("_z", Doc = "z")]
    public float SilentZ
    {
        get => value.z;
        set => this.value.z = value;
    }

    [Py("magnitude")]
    public float Magnitude => value.magnitude;

    [Py("magnitude2D")]
    public float Magnitude2D => VectorMath.Length2D(value);

    [Py("sqrMagnitude")]
    public float SqrMagnitude => value.sqrMagnitude;

    [Py("normalized")]
    public Vector3 Normalized => VectorMath.Normalized(value);

    [Py("__repr__")]
    public override string ToString() =>
        $"Vector3({FloatFormatter.Format(value.x)},{FloatFormatter.Format(value.y)},{FloatFormatter.Format(value.z)})";

    /// <summary>Calls the callback. Exceptions of the callback are reported, but the component keeps its new value.</summary>
    void InvokeCallback()
    {
        if (callback == 0)
            return;
        using NewRef function = new BorrowedRef(callback).Own();
        using NewRef result = CPython.PyObject_CallObject(function.Borrow(), default);
        if (result.IsNull)
            PyError.TakePending().Show();
    }

    [Py(Doc = "Sets the function that is called without arguments after x, y or z was set; None for no function.")]
    public void SetFieldChangeCallback(BorrowedRef callback)
    {
        nint oldCallback = this.callback;
        this.callback = callback == Builtins.None ? 0 : callback.Own().Pointer;
        CPython.PyObject_GC_UnTrack(Self);
        CPython.PyObject_GC_Track(Self);
        PyStructs.Release(ref oldCallback);
    }

    [Py("__traverse__"), UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Traverse(nint self, nint visit, nint argument) =>
        PyStructs.Traverse(self, PyStructs.GetReference<PyVector3>(self).callback, visit, argument);

    [Py("__clear__"), UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Clear(nint self)
    {
        PyStructs.Release(ref PyStructs.GetReference<PyVector3>(self).callback);
        return 0;
    }

    [Py("__dealloc__"), UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void Deallocate(nint self)
    {
        CPython.PyObject_GC_UnTrack(self);
        PyStructs.Release(ref PyStructs.GetReference<PyVector3>(self).callback);
        PyStructs.Free(self, PyBinding.Class);
    }
}
