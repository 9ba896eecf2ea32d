using Interpreter.Binding;

namespace ScriptHost;

// Calls of a script's function object, typed for up to ten arguments so that nothing is boxed. Delegates that scripts hand to
// C# are bound to these methods.
public static partial class VAzavizEnv
{
    /// <summary>Calls it. What it raises is shown in the log.</summary>
    public static void PyObjectCall(this PyObject callable)
    {
        if (CheckEnv())
            Call(callable, []).Dispose();
    }

    public static void PyObjectCall<A>(this PyObject callable, A a)
    {
        if (CheckEnv())
            Call(callable, [Arg(a)]).Dispose();
    }

    public static void PyObjectCall<A, B>(this PyObject callable, A a, B b)
    {
        if (CheckEnv())
            Call(callable, [Arg(a), Arg(b)]).Dispose();
    }

    public static void PyObjectCall<A, B, C>(this PyObject callable, A a, B b, C c)
    {
        if (CheckEnv())
            Call(callable, [Arg(a), Arg(b), Arg(c)]).Dispose();
    }

    public static void PyObjectCall<A, B, C, D>(this PyObject callable, A a, B b, C c, D d)
    {
        if (CheckEnv())
            Call(callable, [Arg(a), Arg(b), Arg(c), Arg(d)]).Dispose();
    }

    public static void PyObjectCall<A, B, C, D, E>(this PyObject callable, A a, B b, C c, D d, E e)
    {
        if (CheckEnv())
            Call(callable, [Arg(a), Arg(b), Arg(c), Arg(d), Arg(e)]).Dispose();
    }

    public static void PyObjectCall<A, B, C, D, E, F>(this PyObject callable, A a, B b, C c, D d, E e, F f)
    {
        if (CheckEnv())
            Call(callable, [Arg(a), Arg(b), Arg(c), Arg(d), Arg(e), Arg(f)]).Dispose();
    }

    public static void PyObjectCall<A, B, C, D, E, F, G>(this PyObject callable, A a, B b, C c, D d, E e, F f, G g)
    {
        if (CheckEnv())
            Call(callable, [Arg(a), Arg(b), Arg(c), Arg(d), Arg(e), Arg(f), Arg(g)]).Dispose();
    }

    public static void PyObjectCall<A, B, C, D, E, F, G, H>(this PyObject callable, A a, B b, C c, D d, E e, F f, G g, H h)
    {
        if (CheckEnv())
            Call(callable, [Arg(a), Arg(b), Arg(c), Arg(d), Arg(e), Arg(f), Arg(g), Arg(h)]).Dispose();
    }

    public static void PyObjectCall<A, B, C, D, E, F, G, H, I>(
        this PyObject callable,
        A a,
        B b,
        C c,
        D d,
        E e,
        F f,
        G g,
        H h,
        I i
    )
    {
        if (CheckEnv())
            Call(callable, [Arg(a), Arg(b), Arg(c), Arg(d), Arg(e), Arg(f), Arg(g), Arg(h), Arg(i)]).Dispose();
    }

    public static void PyObjectCall<A, B, C, D, E, F, G, H, I, J>(
        this PyObject callable,
        A a,
        B b,
        C c,
        D d,
        E e,
        F f,
        G g,
        H h,
        I i,
        J j
    )
    {
        if (CheckEnv())
            Call(callable, [Arg(a), Arg(b), Arg(c), Arg(d), Arg(e), Arg(f), Arg(g), Arg(h), Arg(i), Arg(j)]).Dispose();
    }

    /// <summary>Calls it and converts what it returns; the default of the type when it raises or scripts do not run.</summary>
    public static R PyObjectInvoke<R>(this PyObject callable) => CheckInvoke() ? Result<R>(Call(callable, [])) : default!;

    public static R PyObjectInvoke<A, R>(this PyObject callable, A a) =>
        CheckInvoke() ? Result<R>(Call(callable, [Arg(a)])) : default!;

    public static R PyObjectInvoke<A, B, R>(this PyObject callable, A a, B b) =>
        CheckInvoke() ? Result<R>(Call(callable, [Arg(a), Arg(b)])) : default!;

    public static R PyObjectInvoke<A, B, C, R>(this PyObject callable, A a, B b, C c) =>
        CheckInvoke() ? Result<R>(Call(callable, [Arg(a), Arg(b), Arg(c)])) : default!;

    public static R PyObjectInvoke<A, B, C, D, R>(this PyObject callable, A a, B b, C c, D d) =>
        CheckInvoke() ? Result<R>(Call(callable, [Arg(a), Arg(b), Arg(c), Arg(d)])) : default!;

    public static R PyObjectInvoke<A, B, C, D, E, R>(this PyObject callable, A a, B b, C c, D d, E e) =>
        CheckInvoke() ? Result<R>(Call(callable, [Arg(a), Arg(b), Arg(c), Arg(d), Arg(e)])) : default!;

    public static R PyObjectInvoke<A, B, C, D, E, F, R>(this PyObject callable, A a, B b, C c, D d, E e, F f) =>
        CheckInvoke() ? Result<R>(Call(callable, [Arg(a), Arg(b), Arg(c), Arg(d), Arg(e), Arg(f)])) : default!;

    public static R PyObjectInvoke<A, B, C, D, E, F, G, R>(this PyObject callable, A a, B b, C c, D d, E e, F f, G g) =>
        CheckInvoke() ? Result<R>(Call(callable, [Arg(a), Arg(b), Arg(c), Arg(d), Arg(e), Arg(f), Arg(g)])) : default!;

    public static R PyObjectInvoke<A, B, C, D, E, F, G, H, R>(this PyObject callable, A a, B b, C c, D d, E e, F f, G g, H h) =>
        CheckInvoke() ? Result<R>(Call(callable, [Arg(a), Arg(b), Arg(c), Arg(d), Arg(e), Arg(f), Arg(g), Arg(h)])) : default!;

    public static R PyObjectInvoke<A, B, C, D, E, F, G, H, I, R>(
        this PyObject callable,
        A a,
        B b,
        C c,
        D d,
        E e,
        F f,
        G g,
        H h,
        I i
    ) =>
        CheckInvoke()
            ? Result<R>(Call(callable, [Arg(a), Arg(b), Arg(c), Arg(d), Arg(e), Arg(f), Arg(g), Arg(h), Arg(i)]))
            : default!;

    public static R PyObjectInvoke<A, B, C, D, E, F, G, H, I, J, R>(
        this PyObject callable,
        A a,
        B b,
        C c,
        D d,
        E e,
        F f,
        G g,
        H h,
        I i,
        J j
    ) =>
        CheckInvoke()
            ? Result<R>(Call(callable, [Arg(a), Arg(b), Arg(c), Arg(d), Arg(e), Arg(f), Arg(g), Arg(h), Arg(i), Arg(j)]))
            : default!;
}
