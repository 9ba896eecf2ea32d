using System.Runtime.CompilerServices;
using System.Text.Json;
using System.Text.RegularExpressions;
using Ambrix;
using Engine;
using Interpreter.Binding;
using Interpreter.CApi;
using Interpreter.Runtime;

namespace ScriptHost;

/// <summary>
/// What scripts get when a call into C# fails: a plain Exception with the message, or a TypeError for values that do not fit, and, where
/// <see cref="VAzavizEnv.isPrintCsTraceback"/> says so, the C# stack behind it, or what would have been right when the call itself
/// was wrong. With <see cref="VAzavizEnv.isThrowCsTrace"/> off the fault goes to the log instead, and the script gets None and goes on.
/// </summary>
public static unsafe partial class ScriptErrors
{
    public static Exception BadArguments(string method, string? advice = null) =>
        Misfit($"invalid arguments to method: {method}", advice);

    /// <summary>For arguments that fit no overload. The method's doc lists them.</summary>
    public static Exception BadArguments(BorrowedRef type, string method, BorrowedRef* a, nint n)
    {
        using var owner = new PyObject(type);
        using PyObject function = owner.Get(method);
        return BadArguments($"{TypeNames.Short(type)}.{method}", Compare(function, a, n));
    }

    /// <summary>The same for a constructor.</summary>
    public static Exception BadArguments(BorrowedRef type, BorrowedRef* a, nint n)
    {
        using var made = new PyObject(type);
        return BadArguments($"{TypeNames.Short(type)}..ctor", Compare(made, a, n));
    }

    static string Compare(PyObject function, BorrowedRef* a, nint n)
    {
        using PyObject forms = function.Get("__doc__");
        return $"  given: ({TypeNames.Of(a, n)})\n  takes: {forms.ToString().Replace("\n", "\n         ")}";
    }

    public static Exception BadValue(nint self, string member, string expected, BorrowedRef value) =>
        Misfit(
            $"{expected} argument expected, got {(value.IsNull ? "nothing" : TypeNames.Of(value))}",
            $"  for: {TypeNames.Of(new(self))}.{member}"
        );

    static PyError Misfit(string text, string? advice = null) =>
        PyError.TypeError(VAzavizEnv.isPrintCsTraceback && advice is not null ? $"{text}\n{advice}" : text);

    /// <param name="advice">What would have been right.</param>
    internal static Exception Misuse(string text, string advice) => new ScriptFault(text, advice);

    internal static Exception Missing(BorrowedRef self) => new ScriptFault($"The object cannot be found: {NameOf(self)}");

    internal static Exception NoConstructor(BorrowedRef self)
    {
        string name = TypeNames.Of(self);
        string advice =
            ProxyClass.Behind(InPlace.Type(self)) is not { } known
                ? "Classes that scripts derive from the client's have no objects."
            : known.Type.IsSubclassOf(typeof(Component))
                ? $"Components are made by their scene object: thing.AddComponent({name})"
            : "Only the client makes objects of this class.";
        return new ScriptFault($"PyCSharpObject_init csharp_type({name}) csharp_constructor is null", advice);
    }

    static string NameOf(BorrowedRef self) => ProxyClass.Behind(InPlace.Type(self))?.Type.FullName ?? TypeNames.Of(self);

    /// <summary>Constructors pass over arguments with names, as scripts have always found them to do.</summary>
    public static void TellOfNames(string type, BorrowedRef names)
    {
        foreach (var (name, _) in new PyEntries(names))
            Tell($"{type}() takes no names of arguments and ignores \"{FromPython.String(name)}\".");
    }

    /// <summary>Tells of a mistake in a script after which everything goes on.</summary>
    internal static void Tell(string text)
    {
        Engine.Debug.LogWarning(text);
        XLog.Warn(text);
    }

    /// <summary>Ends a method or getter that failed: what it returns to the interpreter.</summary>
    /// <param name="a">The arguments, of which there are <paramref name="n"/>.</param>
    public static nint Fail(
        Exception fault,
        nint self = 0,
        BorrowedRef* a = null,
        nint n = 0,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int line = 0,
        [CallerMemberName] string function = ""
    ) => Raise(Explain(fault, self, a, n), file, line, function) ? 0 : ToPython.None.Pointer;

    /// <summary>The same for a setter.</summary>
    public static int FailToSet(
        Exception fault,
        nint self,
        BorrowedRef value,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int line = 0,
        [CallerMemberName] string function = ""
    ) => Raise(Explain(fault, self, &value, 1), file, line, function) ? -1 : 0;

    /// <summary>The same for a constructor, which always raises: it cannot answer with None.</summary>
    public static int FailToMake(Exception fault, BorrowedRef* a = null, nint n = 0)
    {
        Raise(Explain(fault, 0, a, n));
        return -1;
    }

    /// <summary>The same for an operator, which always raises, too.</summary>
    public static nint FailToOperate(Exception fault)
    {
        Raise(fault);
        return 0;
    }

    /// <summary>Says in a script's terms what C# tripped over: a destroyed object, None, or a wrong value inside of a list.</summary>
    static Exception Explain(Exception fault, nint self, BorrowedRef* a, nint n)
    {
        if (fault is PyMisfit)
            return Misfit("a value " + fault.Message);
        if (fault is ArgumentNullException { ParamName: { } name })
            return new ScriptFault($"None cannot be used as {name}", StackOf(fault));
        if (fault is not NullReferenceException)
            return InPlainWords(fault) is { } text ? new ScriptFault(text, StackOf(fault)) : fault;
        if (self != 0 && Proxies.Target(new(self)) is Engine.Object o && !o.Exists())
            return Missing(new(self));
        for (nint i = 0; i < n; i++)
            if (a[i] == Known.None || HasNone(a[i]))
                return new ScriptFault(
                    $"None cannot be used {(a[i] == Known.None ? "as" : "inside of")} argument {i + 1}",
                    StackOf(fault)
                );
        return new ScriptFault("something that this needs is missing or has not been set yet", StackOf(fault));
    }

    static bool HasNone(BorrowedRef value)
    {
        for (nint i = 0; PySequence.Is(value) && i < PySequence.Count(value); i++)
            if (PySequence.Item(value, i) == Known.None)
                return true;
        return false;
    }

    /// <summary>What .NET itself says of a wrong argument names neither the value nor what would be right.</summary>
    static string? InPlainWords(Exception fault) =>
        fault switch
        {
            IndexOutOfRangeException => TooFewItems,
            ArithmeticException or OutOfMemoryException => "a number is negative, too large or none at all",
            JsonException => "a text is no JSON: " + fault.Message,
            InvalidCastException when Casts().Match(fault.Message) is { Success: true } cast =>
                $"{NameOf(cast.Groups[1].Value)} cannot be used where {NameOf(cast.Groups[2].Value)} is needed",
            _ when !IsOfDotNet(fault) => null,
            ArgumentOutOfRangeException { ParamName: { } name, ActualValue: { } value } => $"{name} cannot be {value}",
            ArgumentOutOfRangeException { ParamName: { } name } when name != "index" => $"{name} is out of range",
            ArgumentOutOfRangeException => TooFewItems,
            ObjectDisposedException => "something that this needs has ended",
            _ => null,
        };

    const string TooFewItems = "an index is out of range, or a list has too few items";

    /// <summary>The names of both types without their namespaces.</summary>
    [GeneratedRegex(@"'(?:[\w.]+\.)?([^'.]+)' to type '(?:[\w.]+\.)?([^'.]+)'")]
    private static partial Regex Casts();

    /// <summary>What scripts call a class of .NET.</summary>
    static string NameOf(string type) =>
        type switch
        {
            "String" => "str",
            "Boolean" => "bool",
            "Int32" or "Int64" => "int",
            "Single" or "Double" => "float",
            "PyObject" => "script object",
            _ => type,
        };

    /// <summary>Whether .NET has found the fault, or at least its words for it.</summary>
    static bool IsOfDotNet(Exception fault) =>
        fault.TargetSite?.Module == typeof(object).Module
        || fault.Message.StartsWith("Specified argument", StringComparison.Ordinal);

    static bool Raise(Exception fault, string file, int line, string function)
    {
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
            VAzaviz.PySetException(VAzavizEnv.isPrintCsTraceback ? Describe(fault) : PyError.TextOf(fault));
    }

    static string Describe(Exception fault) =>
        StackOf(fault) is { } stack ? $"{PyError.TextOf(fault)}\n{stack}" : PyError.TextOf(fault);

    /// <summary>The stack without the generated function at its end, which says no more than the script's own traceback.</summary>
    static string? StackOf(Exception fault)
    {
        string stack = fault.StackTrace ?? "";
        int last = stack.LastIndexOf('\n');
        if (stack.IndexOf(" ScriptApi.Py_", last + 1, StringComparison.Ordinal) >= 0)
            stack = stack[..Math.Max(last, 0)];
        return stack.Length > 0 ? stack.TrimEnd() : null;
    }

    /// <summary>A fault of the script rather than of C#: advice, if there is any, stands in place of the stack.</summary>
    sealed class ScriptFault(string message, string? advice = null) : Exception(message)
    {
        public override string? StackTrace => advice;
    }
}
