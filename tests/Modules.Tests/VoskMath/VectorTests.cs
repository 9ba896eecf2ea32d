/*
 * Runs short Python scripts against the Vector3 and Quaternion classes of vosk_math and checks
 * their results, errors, in-place changes, callbacks and memory use. The scripts are put behind
 * Setup, which gives them the names V, Q, near, pi and isclose. ExpressionIsTrue turns its case
 * into an assert statement, while InvalidExpressionRaisesTypeError evaluates the bare expression
 * and compares the error. The leak test runs its loop once as a warm-up and then compares
 * allocated blocks after a far longer run. The last test leaves scripts aside and passes C# values
 * through PyConvert in both directions.
 */
using Engine;
using Interpreter.Binding;
using Interpreter.CApi;
using Tests.Scripts;

namespace Modules.Tests.VoskMath;

/// <summary>Tests the vectors and rotations of scripts.</summary>
public class VectorTests
{
    /// <summary>
    /// In near, the second argument decides which components are compared: a Quaternion adds w, so
    /// the expected value belongs in second place. The tolerance is an absolute 1e-4 per component,
    /// which is too strict for angles near 90 degrees; one case therefore multiplies both sides by
    /// .002, which widens it to 1e-4 / .002 = 0.05 degrees. The empty line at the end is needed
    /// because the case is appended directly: without it, the text would continue the return line
    /// of near.
    /// </summary>
    const string Setup = """
        from vosk_math import Vector3, Quaternion
        from math import pi, isclose
        V, Q = Vector3, Quaternion
        def near(a, b):
            names = 'xyzw' if isinstance(b, Quaternion) else 'xyz'
            return all(abs(getattr(a, n) - getattr(b, n)) < 1e-4 for n in names)

        """;

    /// <summary>Each case is an expression that must be true.</summary>
    [Theory]
    [InlineData("repr(V()) == 'Vector3(0.0,0.0,0.0)' and str(Q()) == 'Quaternion(0.0,0.0,0.0,0.0)'")]
    [InlineData("repr(V(0.1, 1e20, 2)) == 'Vector3(0.10000000149011612,1.0000000200408773e+20,2.0)'")]
    [InlineData("V.__name__ == V.__doc__ == 'Vector3' and V.__module__ == 'vosk_math' and V._x.__doc__ == 'x'")]
    [InlineData("near(V(1, 2, 3) + V(1, 1, 1), V(2, 3, 4)) and near(V(1, 2, 3) - V(1, 1, 1), V(0, 1, 2))")]
    [InlineData("near(V.one * 2, V(2, 2, 2)) and near(V(2, 4, 6) / 2.0, V(1, 2, 3)) and near(V(1, 0, 0) / 0, V(1, 0, 0))")]
    [InlineData(
        "V(1, 2, 3) == V(1, 2, 3) and not V(1, 2, 3) != V(1, 2, 3) and V(1, 0, 0) != V.up and V() != None and not V() == 0"
    )]
    [InlineData("V(3, 0, 4).magnitude == 5 and V(3, 9, 4).magnitude2D == 5 and V(1, 2, 2).sqrMagnitude == 9")]
    [InlineData("near(V(0, 3, 0).normalized, V.up) and V(1e-6, 0, 0).normalized.x == V(1e-6, 0, 0).x")]
    [InlineData(
        "(V.back.z, V.down.y, V.forward.z, V.left.x, V.one.y, V.right.x, V.up.y, V.zero.x) == (-1, -1, 1, -1, 1, 1, 1, 0)"
    )]
    [InlineData("V.up is V.up and V.Normalize(V(0, 9, 0)).y == 1 and V.Normalize(V(1e-6, 0, 0)).x > 0")]
    [InlineData(
        "V(1, 2, 3).Equals(V(1, 2, 3)) and V.Dot(V(1, 2, 3), V(4, 5, 6)) == 32 and near(V.Cross(V.right, V.up), V.forward)"
    )]
    [InlineData(
        "isclose(V.Angle(V.right, V.up), 90, rel_tol=1e-5) and isclose(V.SignedAngle(V.up, V.right, V.forward), -90, rel_tol=1e-5)"
    )]
    [InlineData("near(V.ClampMagnitude(V(3, 0, 4), 1), V(.6, 0, .8)) and near(V.ClampMagnitude(V(1, 0, 0), 2), V.right)")]
    [InlineData("V.Distance(V(1, 5, 1), V(4, 5, 5)) == 5 == V.Distance2D(V(1, 5, 1), V(4, 9, 5))")]
    [InlineData("near(V.Lerp(V.zero, V.one, 2), V.one) and near(V.LerpUnclamped(V.zero, V.one, 2), V(2, 2, 2))")]
    [InlineData("near(V.Max(V(1, 2, 3), V(3, 2, 1)), V(3, 2, 3)) and near(V.Min(V(1, 2, 3), V(3, 2, 1)), V(1, 2, 1))")]
    [InlineData("near(V.MoveTowards(V.zero, V(10, 0, 0), 3), V(3, 0, 0)) and near(V.MoveTowards(V.zero, V.one, 3), V.one)")]
    [InlineData(
        "abs(V.Dot(V.OrthoNormalize(V(1, 2, 3)), V(1, 2, 3))) < 1e-5 and all(isclose(V.OrthoNormalize(V(0, 0, z)).magnitude, 1) for z in (2, .5, 0))"
    )]
    [InlineData(
        "near(V.Project(V(1, 2, 3), V(0, 5, 0)), V(0, 2, 0)) and near(V.ProjectOnPlane(V(1, 2, 3), V(0, 5, 0)), V(1, 0, 3))"
    )]
    [InlineData("near(V.Reflect(V(1, -1, 0), V.up), V(1, 1, 0)) and near(V.Scale(V(1, 2, 3), V(2, 3, 4)), V(2, 6, 12))")]
    [InlineData(
        "near(V.Slerp(V.right, V.up * 3, .5), V(2 ** .5, 2 ** .5, 0)) and near(V.Slerp(V.right, V.left, .5) * 0, V.zero)"
    )]
    [InlineData(
        "isclose(V.Slerp(V.right, V.left, .5).magnitude, 1, rel_tol=1e-5) and near(V.SlerpUnclamped(V.right, V.up, 2), V.left)"
    )]
    [InlineData(
        "near(V.RotateTowards(V.right, V.up, pi / 2, 0), V.up) and near(V.RotateTowards(V.right, V.up * 3, pi, 1), V.up * 2)"
    )]
    [InlineData("near(V.RotateTowards(V.zero, V.up, 1, .5), V.up * .5) and near(V.RotateTowards(V.up, V.down, 5, 0), V.down)")]
    [InlineData(
        "near(V.RotateTowards(V(2, 0, 0), V(6, 6, 0), pi / 8, 1), Q.Euler(0, 0, 22.5) * V(3, 0, 0)) and isclose(V.Angle(V(2, 0, 0), V(6, 6, 0)), 45, rel_tol=1e-5)"
    )]
    [InlineData("near(V.Slerp(V(2, 0, 0), V(3, 3, 0), .5), Q.Euler(0, 0, 22.5) * V(1 + 18 ** .5 / 2, 0, 0))")]
    [InlineData(
        "[round(V(x, 0, z).GetYEulerRadian(), 3) for x, z in ((0, 1), (0, -1), (1, 1), (1, -1), (-1, 1), (-1, -1))] == [1.571, 4.712, .785, 5.498, 2.356, 3.927]"
    )]
    [InlineData("near(Q.Euler(0, 90, 0).eulerAngles, V(0, 90, 0)) and near(Q.Euler(10, 20, -30).eulerAngles, V(10, 20, -30))")]
    [InlineData(
        "near(Q.Euler(90, 30, 0).eulerAngles * .002, V(90, 30, 0) * .002) and near(Q.Euler(0, 90, 0) * V.forward, V.right)"
    )]
    [InlineData("near(Q.Euler(0, 90, 0) * Q.Euler(0, -90, 0), Q.identity) and near(Q(0, 0, 0, 2).normalized, Q.identity)")]
    [InlineData("Q.identity == Q.Euler(0, 0, 0) and Q.identity != Q.Euler(0, 90, 0) and Q() != None")]
    [InlineData("near(Q.AngleAxis(90, V.up * 5), Q.Euler(0, 90, 0)) and near(Q.AngleAxis(90, V.zero), Q.identity)")]
    [InlineData(
        "isclose(Q.Angle(Q.identity, Q.Euler(0, 40, 0)), 40, rel_tol=1e-4) and Q.Dot(Q(1, 2, 3, 4), Q(1, 1, 1, 1)) == 10"
    )]
    [InlineData(
        "near(Q.FromToRotation(V.forward, V.right) * V.forward, V.right) and near(Q.FromToRotation(V.up, V.down) * V.up, V.down)"
    )]
    [InlineData("near(Q.Inverse(Q(1, 2, 3, 4)), Q(-1, -2, -3, 4)) and near(Q.FromToRotation(V.zero, V.up), Q.identity)")]
    [InlineData("near(Q.Lerp(Q.identity, Q.Euler(0, 90, 0), 1), Q.LerpUnclamped(Q.identity, Q.Euler(0, 90, 0), 5))")]
    [InlineData(
        "near(Q.Slerp(Q.identity, Q.Euler(0, 90, 0), .5), Q.Euler(0, 45, 0)) and near(Q.SlerpUnclamped(Q.identity, Q.Euler(0, 60, 0), 2), Q.Euler(0, 120, 0))"
    )]
    [InlineData("near(Q.LookRotation(V.right), Q.Euler(0, 90, 0)) and near(Q.LookRotation(V.up, V.back) * V.forward, V.up)")]
    [InlineData(
        "near(Q.LookRotation(V.zero), Q()) and near(Q.Normalize(Q(0, 3, 0, 0)), Q(0, 1, 0, 0)) and near(Q.Normalize(Q()), Q())"
    )]
    [InlineData("near(Q.RotateTowards(Q.Euler(0, 20, 0), Q.Euler(0, 90, 0), 30), Q.Euler(0, 50, 0))")]
    public void ExpressionIsTrue(string expression) => Python.RunScript(Setup + "assert " + expression);

    /// <summary>
    /// Here the expression follows Setup without an assert, because evaluating it must already
    /// raise. The expected texts are literal, so their quotes and spacing count. Types in quotes
    /// are those of the values passed, and unquoted ones are the declared types of parameters:
    /// Q.AngleAxis(1, 2) shows float for the accepted 1 and 'int' for the rejected 2. Scaling works
    /// from the right side only, so V.one * 2 is valid but 2 * V.one raises. Comparing with None or
    /// a number through == or != does not raise, which is why those cases are in ExpressionIsTrue.
    /// </summary>
    [Theory]
    [InlineData("2 * V.one", "Type Error for *: 'int' and 'Vector3'")]
    [InlineData("V.one * 'x'", "Type Error for *: 'Vector3' and 'str'")]
    [InlineData("V.one / None", "Type Error for /: 'Vector3' and 'NoneType'")]
    [InlineData("2 / V.one", "Type Error for /: 'int' and 'Vector3'")]
    [InlineData("V.one + 1", "Type Error for +: 'Vector3' and 'int'")]
    [InlineData("1 - V.one", "Type Error for -: 'int' and 'Vector3'")]
    [InlineData("Q() * 2", "Type Error for *: 'Quaternion' and 'int'")]
    [InlineData("V.one.Equals(3)", "Type Error Vector3.Equals('int')")]
    [InlineData("V.Distance(V.one, 'a')", "Type Error Vector3.Distance('Vector3', 'str)'")]
    [InlineData(
        "V.SmoothDamp(V.one, V.one, 1, 1, 1, 1)",
        "Type Error Vector3.SmoothDamp('Vector3', 'Vector3', 'int', float, float, float)"
    )]
    [InlineData("Q.AngleAxis(1, 2)", "Type Error Quaternion.AngleAxis(float, 'int')")]
    [InlineData("Q().eulerAngles = 1", "Type Error Quaternion.eulerAngles('int')")]
    [InlineData("Q.LookRotation(V.one, 1)", "Type Error Quaternion.LookRotation(Vector3, 'int')")]
    [InlineData("V.Lerp(V.one, V.one, 'x')", "Lerp() argument 't' must be float, not str")]
    [InlineData("V(1, 2, 3, 4)", "Vector3() takes 0 to 3 arguments (4 given)")]
    [InlineData("V(x=1)", "Vector3() takes no keyword arguments")]
    [InlineData("hash(V())", "unhashable type")]
    [InlineData("V.one < V.one", "'<' not supported between instances")]
    [InlineData("-V.one", "bad operand type for unary -")]
    public void InvalidExpressionRaisesTypeError(string expression, string text) =>
        Python.AssertRaises("TypeError: " + text, Setup + expression);

    /// <summary>
    /// Normalize2D drops y and divides by the length of the rest: (3, 7, 4) has length 5 without y
    /// and becomes (.6, 0, .8). The in-place Normalize turns a vector of length 1e-6 into zero,
    /// whereas normalized and the static V.Normalize keep its x above zero. The operator += binds v
    /// to a new vector, so old stays zero. ToAngleAxis returns radians and writes the axis into its
    /// argument, but leaves the argument alone for (0, 0, 0, 2). SmoothDamp returns the position
    /// and updates speed in place, so the same speed object must be passed to successive calls.
    /// </summary>
    [Fact]
    public void MethodsChangeVectorInPlace() =>
        Python.RunScript(
            Setup
                + """
                v = V(3, 7, 4)
                assert v.Normalize2D() is None and near(v, V(.6, 0, .8))
                v.Set(0, 0, 2); v.Normalize(); assert near(v, V.forward)
                v.Set(1e-6, 0, 0); v.Normalize(); assert v == V.zero and v.x == 0
                old = v; v += V.one; assert old == V.zero and v == V.one
                q = Q(); q.Set(0, 0, 0, 1); assert q == Q.identity
                q.SetFromToRotation(V.forward, V.right); assert near(q, Q.Euler(0, 90, 0))
                q.SetLookRotation(V.up, V.up); assert near(q * V.forward, V.up)
                q.eulerAngles = V(0, 45, 0); assert near(q, Q.Euler(0, 45, 0))
                axis = V()
                assert isclose(Q.Euler(0, 90, 0).ToAngleAxis(axis), pi / 2, rel_tol=1e-5) and near(axis, V.up)
                axis = V(5, 5, 5)
                assert Q(0, 0, 0, 2).ToAngleAxis(axis) == 0.0 and axis == V(5, 5, 5)
                Q(0, 0, 0, -1).ToAngleAxis(axis); assert axis == V.right
                at, speed = V(), V()
                for _ in range(200): at = V.SmoothDamp(at, V.one, speed, .1, 100, .02)
                assert near(at, V.one) and speed.magnitude < 1e-3
                """
        );

    /// <summary>
    /// The callback runs after the new value is stored, which is why it records 3.0 and not the old
    /// 1. Assigning x or y triggers it; writing _x or calling Set or Normalize does not. A value of
    /// the wrong type raises before anything is stored or reported. An exception inside the
    /// callback does not reach the assignment but goes to sys.excepthook, so y is still 9
    /// afterwards. Passing None removes the callback, hence the single entry in shown. The hook is
    /// global to the interpreter and has to be restored before the script ends.
    /// </summary>
    [Fact]
    public void SettingComponentCallsCallback() =>
        Python.RunScript(
            Setup
                + """
                import sys, gc
                calls = []
                v = V(1, 2, 3)
                v.SetFieldChangeCallback(lambda: calls.append(v.x))
                v.x = 3; assert calls == [3.0]
                v._x = 4; v.Set(1, 2, 3); v.Normalize(); assert calls == [3.0]
                try: v.x = 'a'
                except TypeError: pass
                else: raise AssertionError()
                assert v.x != 'a' and calls == [3.0]
                shown = []
                sys.excepthook = lambda kind, value, trace: shown.append(kind)
                v.SetFieldChangeCallback(lambda: 1 / 0); v.y = 9
                v.SetFieldChangeCallback(None); v.x = 9
                sys.excepthook = sys.__excepthook__
                assert v.y == 9 and shown == [ZeroDivisionError]
                """
        );

    /// <summary>
    /// A callback that references the owner of the vector creates a reference cycle, which only the garbage collector can
    /// release.
    /// </summary>
    [Fact]
    public void VectorsAndCallbacksDoNotLeak() =>
        Python.RunScript(
            Setup
                + """
                import gc, sys
                class Unit:
                    def __init__(self):
                        self.position = V(1, 2, 3)
                        self.position.SetFieldChangeCallback(self.moved)
                        self.spot = Spot(1)
                        self.spot.SetFieldChangeCallback(self.moved)
                    def moved(self): pass
                class Spot(V): pass
                def run(n):
                    for _ in range(n):
                        Unit().position.x = 5
                        u = V(1, 2, 3) + V.one * 2; u.Normalize(); V.Cross(u, u); repr(u); Q.identity * u
                        u.SetFieldChangeCallback(None); u.__init__(1)
                        s = Spot(1); s.me = s; s + s
                run(100); gc.collect(); before = sys.getallocatedblocks()
                run(50_000); gc.collect(); more = sys.getallocatedblocks() - before
                assert more < 100, more
                """
        );

    /// <summary>
    /// The conversions work on Python objects and therefore stay inside Python.Run. Each NewRef
    /// owns a reference that its using declaration releases when the body ends, and Borrow lends
    /// that reference to PyConvert without giving up ownership.
    /// </summary>
    [Fact]
    public void VectorsAreConvertedToAndFromCSharp() =>
        Python.Run(() =>
        {
            using NewRef vector = PyConvert<Vector3>.Write(new(1f, 2f, 3f));
            using NewRef rotation = PyConvert<Quaternion>.Write(Quaternion.identity);
            // With exact set to true, the match shows that Write creates an instance that passes
            // the strict type check.
            Assert.True(PyConvert<Vector3>.Matches(vector.Borrow(), exact: true));
            // The check uses exact: false because the looser match is the one more likely to
            // accept a wrong type; a rotation must fail even that.
            Assert.False(PyConvert<Vector3>.Matches(rotation.Borrow(), exact: false));
            // Three different components reveal a swapped order, and 1, 2 and 3 have exact float
            // values, so the round trip can be compared without a tolerance.
            Assert.Equal(new Vector3(1f, 2f, 3f), PyConvert<Vector3>.Read(vector.Borrow()));
            // The identity is (0, 0, 0, 1), so a conversion that lost w would produce a different
            // value here.
            Assert.Equal(Quaternion.identity, PyConvert<Quaternion>.Read(rotation.Borrow()));
        });
}
