using System.Runtime.CompilerServices;
using Ambrix;
using Engine;
using Interpreter.Binding;
using Interpreter.CApi;
using Interpreter.Runtime;

namespace ScriptHost;

/// <summary>
/// What scripts get when a call into C# fails: a plain Exception with the message and, where
/// <see cref="VAzavizEnv.isPrintCsTraceback"/> says so, the C# stack behind it. With <see cref="VAzavizEnv.isThrowCsTrace"/>
/// off the fault goes to the log instead, and the script gets None and goes on.
/// </summary>
public static class ScriptErrors
{
    public static Exception BadArguments(string method) => new ArgumentsException($"invalid arguments to method: {method}");

    /// <summary>For a method that derived classes share: names the class of the object that it was called on.</summary>
    public static Exception BadArguments(nint self, string method) => BadArguments($"{TypeNames.Of(new(self))}.{method}");

    public static Exception BadValue(string expected, BorrowedRef value) =>
        new ArgumentsException($"{expected} argument expected, got {(value.IsNull ? "nothing" : TypeNames.Of(value))}");

    internal static Exception Missing(BorrowedRef self) => new ArgumentsException($"The object cannot be found: {NameOf(self)}");

    internal static Exception NoConstructor(BorrowedRef self) =>
        new ArgumentsException($"PyCSharpObject_init csharp_type({TypeNames.Of(self)}) csharp_constructor is null");

    static string NameOf(BorrowedRef self) => ProxyClass.Behind(InPlace.Type(self))?.Type.FullName ?? TypeNames.Of(self);

    /// <summary>Ends a method or getter that failed: what it returns to the interpreter.</summary>
    public static nint Fail(
        Exception fault,
        nint self = 0,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int line = 0,
        [CallerMemberName] string function = ""
    ) => Raise(fault, self, file, line, function) ? 0 : ToPython.None.Pointer;

    /// <summary>The same for a setter.</summary>
    public static int FailToSet(
        Exception fault,
        nint self,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int line = 0,
        [CallerMemberName] string function = ""
    ) => Raise(fault, self, file, line, function) ? -1 : 0;

    /// <summary>The same for a constructor, which always raises: it cannot answer with None.</summary>
    public static int FailToMake(Exception fault)
    {
        Raise(fault);
        return -1;
    }

    /// <summary>The same for an operator, which always raises, too.</summary>
    public static nint FailToOperate(Exception fault)
    {
        Raise(fault);
        return 0;
    }

    static bool Raise(Exception fault, nint self, string file, int line, string function)
    {
        // What a destroyed object trips over says nothing to a script.
        if (fault is NullReferenceException && self != 0 && Proxies.Target(new(self)) is Engine.Object o && !o.Exists())
            fault = Missing(new(self));
        if (VAzavizEnv.isThrowCsTrace)
            Raise(fault);
        else
            XLog.Error(Describe(fault), file, line, function);
        return VAzavizEnv.isThrowCsTrace;
    }

    /// <summary>An exception that came from a script goes on as it is.</summary>
    static void Raise(Exception fault)
    {
        if (fault is PyError)
            PyError.Fail(fault);
        else
            VAzaviz.PySetException(VAzavizEnv.isPrintCsTraceback ? Describe(fault) : fault.Message);
    }

    static string Describe(Exception fault) => fault.StackTrace is { } trace ? $"{fault.Message}\n{trace}" : fault.Message;

    sealed class ArgumentsException(string message) : Exception(message);
}
