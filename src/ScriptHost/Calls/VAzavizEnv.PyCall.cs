namespace ScriptHost;

// Calls of a function by the names of its module and its own.
public static partial class VAzavizEnv
{
    /// <summary>Calls it. What it raises is shown in the log.</summary>
    public static void PyCall(string module, string method)
    {
        if (CheckEnv())
            Run(module, method, []);
    }

    public static void PyCall<A>(string module, string method, A a)
    {
        if (CheckEnv())
            Run(module, method, [Arg(a)]);
    }

    public static void PyCall<A, B>(string module, string method, A a, B b)
    {
        if (CheckEnv())
            Run(module, method, [Arg(a), Arg(b)]);
    }

    public static void PyCall<A, B, C>(string module, string method, A a, B b, C c)
    {
        if (CheckEnv())
            Run(module, method, [Arg(a), Arg(b), Arg(c)]);
    }

    public static void PyCall<A, B, C, D>(string module, string method, A a, B b, C c, D d)
    {
        if (CheckEnv())
            Run(module, method, [Arg(a), Arg(b), Arg(c), Arg(d)]);
    }

    public static void PyCall<A, B, C, D, E>(string module, string method, A a, B b, C c, D d, E e)
    {
        if (CheckEnv())
            Run(module, method, [Arg(a), Arg(b), Arg(c), Arg(d), Arg(e)]);
    }

    public static void PyCall<A, B, C, D, E, F>(string module, string method, A a, B b, C c, D d, E e, F f)
    {
        if (CheckEnv())
            Run(module, method, [Arg(a), Arg(b), Arg(c), Arg(d), Arg(e), Arg(f)]);
    }

    public static void PyCall<A, B, C, D, E, F, G>(string module, string method, A a, B b, C c, D d, E e, F f, G g)
    {
        if (CheckEnv())
            Run(module, method, [Arg(a), Arg(b), Arg(c), Arg(d), Arg(e), Arg(f), Arg(g)]);
    }

    public static void PyCall<A, B, C, D, E, F, G, H>(string module, string method, A a, B b, C c, D d, E e, F f, G g, H h)
    {
        if (CheckEnv())
            Run(module, method, [Arg(a), Arg(b), Arg(c), Arg(d), Arg(e), Arg(f), Arg(g), Arg(h)]);
    }

    public static void PyCall<A, B, C, D, E, F, G, H, I>(
        string module,
        string method,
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
            Run(module, method, [Arg(a), Arg(b), Arg(c), Arg(d), Arg(e), Arg(f), Arg(g), Arg(h), Arg(i)]);
    }

    public static void PyCall<A, B, C, D, E, F, G, H, I, J>(
        string module,
        string method,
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
            Run(module, method, [Arg(a), Arg(b), Arg(c), Arg(d), Arg(e), Arg(f), Arg(g), Arg(h), Arg(i), Arg(j)]);
    }

    /// <summary>Calls it and converts what it returns; the default of the type when it raises or scripts do not run.</summary>
    public static R PyInvoke<R>(string module, string method) => CheckInvoke() ? Result<R>(Call(module, method, [])) : default!;

    public static R PyInvoke<A, R>(string module, string method, A a) =>
        CheckInvoke() ? Result<R>(Call(module, method, [Arg(a)])) : default!;

    public static R PyInvoke<A, B, R>(string module, string method, A a, B b) =>
        CheckInvoke() ? Result<R>(Call(module, method, [Arg(a), Arg(b)])) : default!;

    public static R PyInvoke<A, B, C, R>(string module, string method, A a, B b, C c) =>
        CheckInvoke() ? Result<R>(Call(module, method, [Arg(a), Arg(b), Arg(c)])) : default!;

    public static R PyInvoke<A, B, C, D, R>(string module, string method, A a, B b, C c, D d) =>
        CheckInvoke() ? Result<R>(Call(module, method, [Arg(a), Arg(b), Arg(c), Arg(d)])) : default!;

    public static R PyInvoke<A, B, C, D, E, R>(string module, string method, A a, B b, C c, D d, E e) =>
        CheckInvoke() ? Result<R>(Call(module, method, [Arg(a), Arg(b), Arg(c), Arg(d), Arg(e)])) : default!;

    public static R PyInvoke<A, B, C, D, E, F, R>(string module, string method, A a, B b, C c, D d, E e, F f) =>
        CheckInvoke() ? Result<R>(Call(module, method, [Arg(a), Arg(b), Arg(c), Arg(d), Arg(e), Arg(f)])) : default!;

    public static R PyInvoke<A, B, C, D, E, F, G, R>(string module, string method, A a, B b, C c, D d, E e, F f, G g) =>
        CheckInvoke() ? Result<R>(Call(module, method, [Arg(a), Arg(b), Arg(c), Arg(d), Arg(e), Arg(f), Arg(g)])) : default!;

    public static R PyInvoke<A, B, C, D, E, F, G, H, R>(string module, string method, A a, B b, C c, D d, E e, F f, G g, H h) =>
        CheckInvoke()
            ? Result<R>(Call(module, method, [Arg(a), Arg(b), Arg(c), Arg(d), Arg(e), Arg(f), Arg(g), Arg(h)]))
            : default!;

    public static R PyInvoke<A, B, C, D, E, F, G, H, I, R>(
        string module,
        string method,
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
            ? Result<R>(Call(module, method, [Arg(a), Arg(b), Arg(c), Arg(d), Arg(e), Arg(f), Arg(g), Arg(h), Arg(i)]))
            : default!;

    public static R PyInvoke<A, B, C, D, E, F, G, H, I, J, R>(
        string module,
        string method,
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
            ? Result<R>(Call(module, method, [Arg(a), Arg(b), Arg(c), Arg(d), Arg(e), Arg(f), Arg(g), Arg(h), Arg(i), Arg(j)]))
            : default!;
}
