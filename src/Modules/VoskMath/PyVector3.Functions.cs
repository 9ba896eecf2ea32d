/*
 * Gives scripts the constant vectors, the methods that change or measure a vector, and the
 * functions that calculate a new value from their arguments. Most of the arithmetic is in
 * VectorMath or the engine's Vector3. Set, Normalize and Normalize2D write the value field
 * directly, and SmoothDamp does so for the velocity it is given. These writes bypass the setters
 * of x, y and z, so they do not call the change callback. The other functions leave their
 * arguments as they are.
 */
using Engine;
using Interpreter.Binding;

namespace Modules.VoskMath;

// The methods of vectors, and the functions of their type.
public partial struct PyVector3
{
    /// <summary>
    /// This and the following constants are static, so scripts read them from the type, as in
    /// Vector3.back. They return the engine's values as copies.
    /// </summary>
    [Py("back")]
    public static Vector3 Back => Vector3.back;

    [Py("down")]
    public static Vector3 Down => Vector3.down;

    [Py("forward")]
    public static Vector3 Forward => Vector3.forward;

    [Py("left")]
    public static Vector3 Left => Vector3.left;

    [Py("one")]
    public static Vector3 One => Vector3.one;

    [Py("right")]
    public static Vector3 Right => Vector3.right;

    [Py("up")]
    public static Vector3 Up => Vector3.up;

    [Py("zero")]
    public static Vector3 Zero => Vector3.zero;

    /// <summary>
    /// Uses the same comparison as the == operator, but an argument that is not a vector is a type
    /// error here, while == then gives False.
    /// </summary>
    [Py(
        Doc = "Returns true if the given vector is exactly equal to this vector.",
        WrongObjectMessage = "Type Error Vector3.Equals('{0}')"
    )]
    public readonly bool Equals(Vector3 other) => VectorMath.AreEqual(value, other);

    /// <summary>
    /// An owner that watches a position through the callback is not informed by this method, in
    /// contrast to three assignments to x, y and z.
    /// </summary>
    [Py(Doc = "Sets the x, y and z components of this vector.")]
    public void Set(float x, float y, float z) => value = new(x, y, z);

    /// <summary>
    /// Uses NormalizedOrZero, whereas the static Normalize and the property "normalized" use
    /// Normalized. Keep the helpers apart, since exchanging them can change what scripts get for
    /// very short vectors.
    /// </summary>
    [Py(Doc = "Makes this vector have a length of 1.")]
    public void Normalize() => value = VectorMath.NormalizedOrZero(value);

    [Py(Doc = "Makes this vector have a length of 1 in the x-z plane.")]
    public void Normalize2D() => value = VectorMath.NormalizedOrZero2D(value);

    /// <summary>
    /// The result is in radians, unlike that of Angle and SignedAngle, which is in degrees.
    /// </summary>
    [Py(Doc = "Returns the heading of this vector about the y axis in radians.")]
    public readonly float GetYEulerRadian() => VectorMath.Heading(value);

    [Py(Doc = "Returns the angle in degrees between two vectors.", WrongObjectMessage = "Type Error Vector3.Angle('{0}', '{1}')")]
    public static float Angle(Vector3 from, Vector3 to) => VectorMath.Angle(from, to);

    [Py(
        Doc = "Returns a copy of the vector with its length clamped to the given maximum.",
        WrongObjectMessage = "Type Error Vector3.ClampMagnitude('{0}', float)"
    )]
    public static Vector3 ClampMagnitude(Vector3 vector, float maxLength) => VectorMath.ClampMagnitude(vector, maxLength);

    [Py(Doc = "Returns the cross product of two vectors.", WrongObjectMessage = "Type Error Vector3.Cross('{0}', '{1}')")]
    public static Vector3 Cross(Vector3 a, Vector3 b) => Vector3.Cross(a, b);

    /// <summary>
    /// Takes the length of the difference in all three dimensions. From (0, 0, 0) to (3, 4, 0) it
    /// is 5, while Distance2D ignores y and gives 3.
    /// </summary>
    [Py(Doc = "Returns the distance between two points.", WrongObjectMessage = "Type Error Vector3.Distance('{0}', '{1})'")]
    public static float Distance(Vector3 a, Vector3 b) => (a - b).magnitude;

    [Py(
        Doc = "Returns the distance between two points in the x-z plane.",
        WrongObjectMessage = "Type Error Vector3.Distance2D('{0}', '{1})'"
    )]
    public static float Distance2D(Vector3 a, Vector3 b) => VectorMath.Length2D(a - b);

    [Py(Doc = "Returns the dot product of two vectors.", WrongObjectMessage = "Type Error Vector3.Dot('{0}', '{1})'")]
    public static float Dot(Vector3 a, Vector3 b) => Vector3.Dot(a, b);

    /// <summary>
    /// VectorMath.Lerp does not limit the weight, so it is clamped here. LerpUnclamped leaves this
    /// out: from (0, 0, 0) to (10, 0, 0) with a weight of 1.5 it returns (15, 0, 0).
    /// </summary>
    [Py(Doc = "Blends linearly between two vectors.", WrongObjectMessage = "Type Error Vector3.Lerp('{0}', '{1}')")]
    public static Vector3 Lerp(Vector3 a, Vector3 b, float t) => VectorMath.Lerp(a, b, VectorMath.ClampWeight(t));

    [Py(
        Doc = "Blends linearly between two vectors, also beyond them.",
        WrongObjectMessage = "Type Error Vector3.LerpUnclamped('{0}', '{1}')"
    )]
    public static Vector3 LerpUnclamped(Vector3 a, Vector3 b, float t) => VectorMath.Lerp(a, b, t);

    /// <summary>
    /// Each component is chosen separately, so the result can differ from both arguments: (1, 5, 0)
    /// and (3, 2, 0) give (3, 5, 0).
    /// </summary>
    [Py(
        Doc = "Returns a vector made of the largest components of two vectors.",
        WrongObjectMessage = "Type Error Vector3.Max('{0}', '{1})'"
    )]
    public static Vector3 Max(Vector3 a, Vector3 b) => Vector3.Max(a, b);

    [Py(
        Doc = "Returns a vector made of the smallest components of two vectors.",
        WrongObjectMessage = "Type Error Vector3.Min('{0}', '{1}')"
    )]
    public static Vector3 Min(Vector3 a, Vector3 b) => Vector3.Min(a, b);

    [Py(Doc = "Moves a point towards a target.", WrongObjectMessage = "Type Error Vector3.MoveTowards('{0}', '{1}')")]
    public static Vector3 MoveTowards(Vector3 current, Vector3 target, float maxDistanceDelta) =>
        VectorMath.MoveTowards(current, target, maxDistanceDelta);

    [Py(Doc = "Returns the vector with a length of 1.", WrongObjectMessage = "Type Error Vector3.Normalize('{0}')")]
    public static Vector3 Normalize(Vector3 vector) => VectorMath.Normalized(vector);

    /// <summary>
    /// Takes a single vector. Many unit vectors are at a right angle to it, and
    /// VectorMath.Orthonormal decides which one is returned.
    /// </summary>
    [Py(
        Doc = "Returns a unit vector at a right angle to the vector.",
        WrongObjectMessage = "Type Error Vector3.OrthoNormalize('{0}')"
    )]
    public static Vector3 OrthoNormalize(Vector3 vector) => VectorMath.Orthonormal(vector);

    [Py(Doc = "Projects a vector onto another vector.", WrongObjectMessage = "Type Error Vector3.Project('{0}', '{1}')")]
    public static Vector3 Project(Vector3 vector, Vector3 onNormal) => VectorMath.Project(vector, onNormal);

    /// <summary>
    /// Subtracts the part along the normal, which leaves the part within the plane. For (1, 2, 3)
    /// and the normal (0, 1, 0), the projection is (0, 2, 0) and the result (1, 0, 3).
    /// </summary>
    [Py(
        Doc = "Projects a vector onto a plane defined by its normal.",
        WrongObjectMessage = "Type Error Vector3.ProjectOnPlane('{0}', '{1}')"
    )]
    public static Vector3 ProjectOnPlane(Vector3 vector, Vector3 planeNormal) => vector - VectorMath.Project(vector, planeNormal);

    [Py(
        Doc = "Reflects a vector off the plane defined by a normal.",
        WrongObjectMessage = "Type Error Vector3.Reflect('{0}', '{1}')"
    )]
    public static Vector3 Reflect(Vector3 inDirection, Vector3 inNormal) => VectorMath.Reflect(inDirection, inNormal);

    /// <summary>
    /// Limits the change of direction and the change of length separately. The angle is in radians,
    /// while RotateTowards for rotations expects degrees.
    /// </summary>
    [Py(Doc = "Rotates a vector towards a target.", WrongObjectMessage = "Type Error Vector3.RotateTowards('{0}', '{1}', float)")]
    public static Vector3 RotateTowards(Vector3 current, Vector3 target, float maxRadiansDelta, float maxMagnitudeDelta) =>
        VectorMath.RotateTowards(current, target, maxRadiansDelta, maxMagnitudeDelta);

    /// <summary>
    /// The * operator accepts only a number on its right, so scripts need this function for two
    /// vectors. (1, 2, 3) and (2, 0, 4) give (2, 0, 12).
    /// </summary>
    [Py(Doc = "Multiplies two vectors component by component.", WrongObjectMessage = "Type Error Vector3.Scale('{0}', '{1}')")]
    public static Vector3 Scale(Vector3 a, Vector3 b) => Vector3.Scale(a, b);

    /// <summary>
    /// The axis decides the sign, so reversing it turns a positive angle into a negative one.
    /// </summary>
    [Py(
        Doc = "Returns the signed angle in degrees between two vectors, about an axis.",
        WrongObjectMessage = "Type Error Vector3.SignedAngle('{0}', '{1}', '{2}')"
    )]
    public static float SignedAngle(Vector3 from, Vector3 to, Vector3 axis) => VectorMath.SignedAngle(from, to, axis);

    /// <summary>
    /// As with Lerp, the weight is clamped here and not in VectorMath, which SlerpUnclamped calls
    /// with the weight unchanged.
    /// </summary>
    [Py(Doc = "Blends spherically between two vectors.", WrongObjectMessage = "Type Error Vector3.Slerp('{0}', '{1}', float)")]
    public static Vector3 Slerp(Vector3 a, Vector3 b, float t) => VectorMath.Slerp(a, b, VectorMath.ClampWeight(t));

    [Py(
        Doc = "Blends spherically between two vectors, also beyond them.",
        WrongObjectMessage = "Type Error Vector3.SlerpUnclamped('{0}', '{1}', float)"
    )]
    public static Vector3 SlerpUnclamped(Vector3 a, Vector3 b, float t) => VectorMath.Slerp(a, b, t);

    /// <summary>
    /// The velocity is the state that one call hands to the next, so a script must keep the vector
    /// and pass it again. It is a reference to the script's own object, because an update to a
    /// converted copy would be lost.
    /// </summary>
    [Py(
        Doc = "Changes a vector gradually towards a target. The current velocity is updated.",
        WrongObjectMessage = "Type Error Vector3.SmoothDamp('{0}', '{1}', '{2}', float, float, float)"
    )]
    public static Vector3 SmoothDamp(
        Vector3 current,
        Vector3 target,
        ref PyVector3 currentVelocity,
        float smoothTime,
        float maxSpeed,
        float deltaTime
    ) => VectorMath.SmoothDamp(current, target, ref currentVelocity.value, smoothTime, maxSpeed, deltaTime);
}
