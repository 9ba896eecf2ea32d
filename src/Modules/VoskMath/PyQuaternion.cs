using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Engine;
using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.VoskMath;

/// <summary>
/// The rotation type of scripts. Its fields are stored in the Python object itself. The components of a new rotation are 0, so it
/// is not the identity.
/// </summary>
[PyType("vosk_math.Quaternion", Doc = "Quaternion")]
public partial struct PyQuaternion
{
    Quaternion value;

    [Py(PositionalOnly = true)]
    public PyQuaternion(float x = 0f, float y = 0f, float z = 0f, float w = 0f) => value = new(x, y, z, w);

    /// <summary>Returns whether a value is a rotation, or an instance of a script class that is derived from it.</summary>
    public static bool Is(BorrowedRef value) => PyBinding.Class.Accepts(value);

    /// <exception cref="PyTypeMismatchException">The value is not a rotation.</exception>
    public static Quaternion Read(BorrowedRef value) => PyStructs.GetReference<PyQuaternion>(value, PyBinding.Class).value;

    public static NewRef Make(Quaternion value)
    {
        NewRef self = PyStructs.Allocate(PyBinding.Class);
        PyStructs.GetReference<PyQuaternion>(self.Pointer).value = value;
        return self;
    }

    [Py("identity")]
    public static Quaternion Identity => Quaternion.identity;

    [Py("x", Doc = "x")]
    public float X
    {
        get => value.x;
        set => this.value.x = value;
    }

    [Py("y", Doc = "y")]
    public float Y
    {
        get => value.y;
        set => this.value.y = value;
    }

    [Py("z", Doc = "z")]
    public float Z
    {
        get => value.z;
        set => this.value.z = value;
    }

    [Py("w", Doc = "w")]
    public float W
    {
        get => value.w;
        set => this.value.w = value;
    }

    [Py("eulerAngles", MismatchMessage = "Type Error Quaternion.eulerAngles('{0}')")]
    public Vector3 EulerAngles
    {
        get => QuaternionMath.ToEuler(value);
        set => this.value = Quaternion.Euler(value.x, value.y, value.z);
    }

    [Py("normalized")]
    public Quaternion Normalized => QuaternionMath.Normalized(value);

    [Py("__repr__")]
    public override string ToString() =>
        $"Quaternion({FloatFormatter.Format(value.x)},{FloatFormatter.Format(value.y)},{FloatFormatter.Format(value.z)},{FloatFormatter.Format(value.w)})";

    /// <summary>
    /// Combines two rotations, or rotates a vector. The method has the signature that the interpreter expects, which saves time
    /// because scripts rotate vectors very often.
    /// </summary>
    [Py("__mul__"), UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Multiply(BorrowedRef left, BorrowedRef right)
    {
        try
        {
            if (Is(left) && PyVector3.Is(right))
                return PyVector3.Make(Read(left) * PyVector3.Read(right)).Pointer;
            if (Is(left) && Is(right))
                return Make(Read(left) * Read(right)).Pointer;
            return PyError.Fail(PyError.TypeError($"Type Error for *: '{TypeNames.Of(left)}' and '{TypeNames.Of(right)}'"));
        }
        catch (Exception e)
        {
            return PyError.Fail(e);
        }
    }

    /// <summary>Compares a rotation with another value. Only == and != are supported.</summary>
    [Py("__eq__"), UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Compare(BorrowedRef left, BorrowedRef right, int operation)
    {
        try
        {
            if (operation is not (PyComparison.Equal or PyComparison.NotEqual))
                return Builtins.NotImplemented.Own().Pointer;
            bool areEqual = Is(right) && QuaternionMath.AreEqual(Read(left), Read(right));
            return ToPython.Value(areEqual == (operation == PyComparison.Equal)).Pointer;
        }
        catch (Exception e)
        {
            return PyError.Fail(e);
        }
    }
}
