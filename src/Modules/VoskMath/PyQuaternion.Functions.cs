/*
 * Gives scripts the methods of a rotation and the functions of its type, mostly as thin calls to
 * QuaternionMath or the engine's Quaternion. The Set methods overwrite the value field, which lies
 * inside the Python object, so other script variables that refer to the same object see the
 * change. The static functions work on converted copies of their arguments and return a new
 * rotation or a number. Arguments are converted before a method runs, except for the raw reference
 * in LookRotation, which is checked by hand.
 */
using Ambrix;
using Engine;
using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.VoskMath;

// The methods of rotations, and the functions of their type.
public partial struct PyQuaternion
{
    /// <summary>
    /// Stores the components as given, without normalizing them.
    /// </summary>
    [Py(Doc = "Sets the x, y, z and w components of this rotation.")]
    public void Set(float x, float y, float z, float w) => value = new(x, y, z, w);

    /// <summary>
    /// Same calculation as the static FromToRotation, but the result replaces this rotation instead
    /// of being returned.
    /// </summary>
    [Py(
        Doc = "Makes this the rotation that takes one direction to another.",
        WrongObjectMessage = "Type Error Quaternion.SetFromToRotation('{0}', '{1}')"
    )]
    public void SetFromToRotation(Vector3 fromDirection, Vector3 toDirection) =>
        value = QuaternionMath.FromToRotation(fromDirection, toDirection);

    [Py(
        Doc = "Makes this the rotation that looks along a view with the given up direction.",
        WrongObjectMessage = "Type Error Quaternion.SetLookRotation('{0}', '{1}')"
    )]
    public void SetLookRotation(Vector3 view, Vector3 up)
    {
        // The out argument is the field itself, so the old rotation is overwritten even when the
        // call returns false. That is why the next step must assign a complete value again.
        if (QuaternionMath.TryLookRotation(view, up, out value))
            return;
        value = Quaternion.identity;
        // A view that is long enough still gives a direction, so the rotation from forward to it
        // is used and the up direction is ignored. For a shorter view the identity assigned above
        // remains and an error is logged.
        if (view.magnitude > VectorMath.Epsilon)
            value = QuaternionMath.FromToRotation(Vector3.forward, view);
        else
        {
            XLog.Error("Look rotation viewing vector is zero");
            XLog.Flush();
        }
    }

    /// <summary>
    /// The axis is taken by reference so that the result lands in the script's own vector. Writing
    /// through Components does not call that vector's change callback. The angle is in radians,
    /// while Angle and AngleAxis use degrees.
    /// </summary>
    [Py(
        Doc = "Writes the axis of this rotation into the given vector and returns the angle in radians.",
        WrongObjectMessage = "Type Error Quaternion.ToAngleAxis('{0}')"
    )]
    public readonly float ToAngleAxis(ref PyVector3 axis) => QuaternionMath.ToAngleAxis(value, ref axis.Components);

    [Py(
        Doc = "Returns the angle in degrees between two rotations.",
        WrongObjectMessage = "Type Error Quaternion.Angle('{0}', '{1}')"
    )]
    public static float Angle(Quaternion a, Quaternion b) => QuaternionMath.Angle(a, b);

    [Py(
        Doc = "Returns a rotation that rotates the given number of degrees around an axis.",
        WrongObjectMessage = "Type Error Quaternion.AngleAxis(float, '{1}')"
    )]
    public static Quaternion AngleAxis(float angle, Vector3 axis) => QuaternionMath.AngleAxis(angle, axis);

    /// <summary>
    /// A rotation and its negation turn vectors identically, yet for unit length their dot product
    /// is -1, so a low result does not prove that two rotations differ.
    /// </summary>
    [Py(Doc = "Returns the dot product of two rotations.", WrongObjectMessage = "Type Error Quaternion.Dot('{0}', '{1}')")]
    public static float Dot(Quaternion a, Quaternion b) => Quaternion.Dot(a, b);

    [Py(
        Doc = "Returns a rotation that rotates z degrees around the z axis, x degrees around the x axis, "
            + "and y degrees around the y axis; applied in that order."
    )]
    public static Quaternion Euler(float x, float y, float z) => Quaternion.Euler(x, y, z);

    [Py(
        Doc = "Returns the rotation that takes one direction to another.",
        WrongObjectMessage = "Type Error Quaternion.FromToRotation('{0}', '{1}')"
    )]
    public static Quaternion FromToRotation(Vector3 fromDirection, Vector3 toDirection) =>
        QuaternionMath.FromToRotation(fromDirection, toDirection);

    [Py(Doc = "Returns the inverse of the rotation.", WrongObjectMessage = "Type Error Quaternion.Inverse('{0}')")]
    public static Quaternion Inverse(Quaternion rotation) => Quaternion.Inverse(rotation);

    /// <summary>
    /// The weight is passed on as it is because QuaternionMath.Lerp clamps it. Slerp differs: there
    /// the clamping has to happen in this class.
    /// </summary>
    [Py(
        Doc = "Blends between two rotations and normalizes the result.",
        WrongObjectMessage = "Type Error Quaternion.Lerp('{0}', '{1}')"
    )]
    public static Quaternion Lerp(Quaternion a, Quaternion b, float t) => QuaternionMath.Lerp(a, b, t);

    /// <summary>
    /// Blends between two rotations. The weight is clamped in spite of the name of the method, because existing scripts rely on
    /// this.
    /// </summary>
    [Py(
        Doc = "Blends between two rotations and normalizes the result.",
        WrongObjectMessage = "Type Error Quaternion.LerpUnclamped('{0}', '{1}')"
    )]
    public static Quaternion LerpUnclamped(Quaternion a, Quaternion b, float t) => QuaternionMath.Lerp(a, b, t);

    /// <summary>
    /// The up direction is a raw reference so that it can be left out, which a converted Vector3
    /// could not express.
    /// </summary>
    [Py(
        Doc = "Returns the rotation that looks along a direction, by default with the world's up direction.",
        WrongObjectMessage = "Type Error Quaternion.LookRotation('{0}')"
    )]
    public static Quaternion LookRotation(Vector3 forward, BorrowedRef upwards = default)
    {
        // The raw reference bypasses the converter, so its type is tested here. None is an object
        // and not a null reference, so passing it raises the type error instead of selecting the
        // default.
        if (!upwards.IsNull && !PyVector3.Is(upwards))
            throw PyError.TypeError($"Type Error Quaternion.LookRotation(Vector3, '{TypeNames.Of(upwards)}')");
        // The returned flag is not used: scripts get the rotation that the helper wrote, without
        // the fallback or the log entry of SetLookRotation.
        QuaternionMath.TryLookRotation(forward, upwards.IsNull ? Vector3.up : PyVector3.Read(upwards), out Quaternion rotation);
        return rotation;
    }

    [Py(Doc = "Returns the rotation with a length of 1.", WrongObjectMessage = "Type Error Quaternion.Normalize('{0}')")]
    public static Quaternion Normalize(Quaternion rotation) => QuaternionMath.Normalized(rotation);

    [Py(
        Doc = "Rotates a rotation towards a target.",
        WrongObjectMessage = "Type Error Quaternion.RotateTowards('{0}', '{1}', float)"
    )]
    public static Quaternion RotateTowards(Quaternion from, Quaternion to, float maxDegreesDelta) =>
        QuaternionMath.RotateTowards(from, to, maxDegreesDelta);

    /// <summary>
    /// QuaternionMath.Slerp takes the weight unchanged, so this call to ClampWeight is the only
    /// difference from SlerpUnclamped.
    /// </summary>
    [Py(
        Doc = "Blends spherically between two rotations.",
        WrongObjectMessage = "Type Error Quaternion.Slerp('{0}', '{1}', float)"
    )]
    public static Quaternion Slerp(Quaternion a, Quaternion b, float t) => QuaternionMath.Slerp(a, b, VectorMath.ClampWeight(t));

    [Py(
        Doc = "Blends spherically between two rotations, also beyond them.",
        WrongObjectMessage = "Type Error Quaternion.SlerpUnclamped('{0}', '{1}', float)"
    )]
    public static Quaternion SlerpUnclamped(Quaternion a, Quaternion b, float t) => QuaternionMath.Slerp(a, b, t);
}
