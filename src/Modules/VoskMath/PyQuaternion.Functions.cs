using Ambrix;
using Engine;
using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.VoskMath;

// The methods of rotations, and the functions of their type.
public partial struct PyQuaternion
{
    [Py(Doc = "Sets the x, y, z and w components of this rotation.")]
    public void Set(float x, float y, float z, float w) => value = new(x, y, z, w);

    [Py(
        Doc = "Makes this the rotation that takes one direction to another.",
        WrongObject = "Type Error Quaternion.SetFromToRotation('{0}', '{1}')"
    )]
    public void SetFromToRotation(Vector3 fromDirection, Vector3 toDirection) =>
        value = QuaternionMaths.FromToRotation(fromDirection, toDirection);

    [Py(
        Doc = "Makes this the rotation that looks along a view with the given up direction.",
        WrongObject = "Type Error Quaternion.SetLookRotation('{0}', '{1}')"
    )]
    public void SetLookRotation(Vector3 view, Vector3 up)
    {
        if (QuaternionMaths.TryLook(view, up, out value))
            return;
        value = Quaternion.identity;
        if (view.magnitude > VectorMaths.Epsilon)
            value = QuaternionMaths.FromToRotation(Vector3.forward, view);
        else
        {
            XLog.Error("Look rotation viewing vector is zero");
            XLog.Flush();
        }
    }

    [Py(
        Doc = "Writes the axis of this rotation into the given vector and returns the angle in radians.",
        WrongObject = "Type Error Quaternion.ToAngleAxis('{0}')"
    )]
    public readonly float ToAngleAxis(ref PyVector3 axis) => QuaternionMaths.ToAngleAxis(value, ref axis.Components);

    [Py(Doc = "Returns the angle in degrees between two rotations.", WrongObject = "Type Error Quaternion.Angle('{0}', '{1}')")]
    public static float Angle(Quaternion a, Quaternion b) => QuaternionMaths.Angle(a, b);

    [Py(
        Doc = "Returns a rotation that rotates the given number of degrees around an axis.",
        WrongObject = "Type Error Quaternion.AngleAxis(float, '{1}')"
    )]
    public static Quaternion AngleAxis(float angle, Vector3 axis) => QuaternionMaths.AngleAxis(angle, axis);

    [Py(Doc = "Returns the dot product of two rotations.", WrongObject = "Type Error Quaternion.Dot('{0}', '{1}')")]
    public static float Dot(Quaternion a, Quaternion b) => Quaternion.Dot(a, b);

    [Py(
        Doc = "Returns a rotation that rotates z degrees around the z axis, x degrees around the x axis, "
            + "and y degrees around the y axis; applied in that order."
    )]
    public static Quaternion Euler(float x, float y, float z) => Quaternion.Euler(x, y, z);

    [Py(
        Doc = "Returns the rotation that takes one direction to another.",
        WrongObject = "Type Error Quaternion.FromToRotation('{0}', '{1}')"
    )]
    public static Quaternion FromToRotation(Vector3 fromDirection, Vector3 toDirection) =>
        QuaternionMaths.FromToRotation(fromDirection, toDirection);

    [Py(Doc = "Returns the inverse of the rotation.", WrongObject = "Type Error Quaternion.Inverse('{0}')")]
    public static Quaternion Inverse(Quaternion rotation) => Quaternion.Inverse(rotation);

    [Py(
        Doc = "Blends between two rotations and normalizes the result.",
        WrongObject = "Type Error Quaternion.Lerp('{0}', '{1}')"
    )]
    public static Quaternion Lerp(Quaternion a, Quaternion b, float t) => QuaternionMaths.Lerp(a, b, t);

    /// <summary>Clamps the weight in spite of its name, because existing scripts rely on this.</summary>
    [Py(
        Doc = "Blends between two rotations and normalizes the result.",
        WrongObject = "Type Error Quaternion.LerpUnclamped('{0}', '{1}')"
    )]
    public static Quaternion LerpUnclamped(Quaternion a, Quaternion b, float t) => QuaternionMaths.Lerp(a, b, t);

    [Py(
        Doc = "Returns the rotation that looks along a direction, by default with the world's up direction.",
        WrongObject = "Type Error Quaternion.LookRotation('{0}')"
    )]
    public static Quaternion LookRotation(Vector3 forward, BorrowedRef upwards = default)
    {
        if (!upwards.IsNull && !PyVector3.Is(upwards))
            throw PyError.TypeError($"Type Error Quaternion.LookRotation(Vector3, '{TypeNames.Of(upwards)}')");
        QuaternionMaths.TryLook(forward, upwards.IsNull ? Vector3.up : PyVector3.Read(upwards), out Quaternion rotation);
        return rotation;
    }

    [Py(Doc = "Returns the rotation with a length of 1.", WrongObject = "Type Error Quaternion.Normalize('{0}')")]
    public static Quaternion Normalize(Quaternion rotation) => QuaternionMaths.Normalized(rotation);

    [Py(Doc = "Rotates a rotation towards a target.", WrongObject = "Type Error Quaternion.RotateTowards('{0}', '{1}', float)")]
    public static Quaternion RotateTowards(Quaternion from, Quaternion to, float maxDegreesDelta) =>
        QuaternionMaths.RotateTowards(from, to, maxDegreesDelta);

    [Py(Doc = "Blends spherically between two rotations.", WrongObject = "Type Error Quaternion.Slerp('{0}', '{1}', float)")]
    public static Quaternion Slerp(Quaternion a, Quaternion b, float t) => QuaternionMaths.Slerp(a, b, VectorMaths.Clamp(t));

    [Py(
        Doc = "Blends spherically between two rotations, also beyond them.",
        WrongObject = "Type Error Quaternion.SlerpUnclamped('{0}', '{1}', float)"
    )]
    public static Quaternion SlerpUnclamped(Quaternion a, Quaternion b, float t) => QuaternionMaths.Slerp(a, b, t);
}
