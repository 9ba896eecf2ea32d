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
/// Reports errors of calls from scripts to C#. Scripts receive an Exception with the message, or a TypeError for invalid argument
/// types. If <see cref="VAzavizEnv.isPrintCsTraceback"/> is set, the message also contains the C# stack or, if the call itself
/// was wrong, a hint. If <see cref="VAzavizEnv.isThrowCsTrace"/> is off, the error is logged instead, and the call returns None.
/// </summary>
public static unsafe partial class ScriptErrors
{
    public static Exception BadArguments(string method, string? advice = null) =>
        Misfit($"invalid arguments to method: {method}", advice);

    /// <summary>
    /// Creates the error for arguments that match no overload. The message contains the overloads from the method's
    /// documentation.
    /// </summary>
    public static Exception BadArguments(BorrowedRef type, string method, BorrowedRef* a, nint n)
    {
        using var owner = new PyObject(type);
        using PyObject function = owner.Get(method);
        return BadArguments($"{TypeNames.Short(type)}.{method}", Compare(function, a, n));
    }

    /// <summary>Creates the error for arguments that match no overload of a constructor.</summary>
    public static Exception BadArguments(BorrowedRef type, BorrowedRef* a, nint n)
    {
        using var made = new PyObject(type);
        return BadArguments($"{TypeNames.Short(type)}..ctor", Compare(made, a, n));
    }

    static string Compare(PyObject function, BorrowedRef* a, nint n)
    {
        string? forms = PyDocumentation.WithoutExtension(function.Ref);
        return $"  given: ({TypeNames.Of(a, n)})\n  takes: {forms?.Replace("\n", "\n         ")}";
    }

    public static Exception BadValue(nint self, string member, string expected, BorrowedRef value) =>
        Misfit(
            $"{expected} argument expected, got {(value.IsNull ? "nothing" : TypeNames.Of(value))}",
            $"  for: {TypeNames.Of(new(self))}.{member}"
        );

    static PyError Misfit(string text, string? advice = null) =>
        PyError.TypeError(VAzavizEnv.isPrintCsTraceback && advice is not null ? $"{text}\n{advice}" : text);

    /// <param name="advice">A hint on how to do it right.</param>
    internal static Exception Misuse(string text, string advice) => new ScriptFault(text, advice);

    internal static Exception Missing(BorrowedRef self) => new ScriptFault($"The object cannot be found: {NameOf(self)}");

    internal static Exception NoConstructor(BorrowedRef self)
    {
        string name = TypeNames.Of(self);
        string advice =
            ProxyClass.Behind(InPlace.Type(self)) is not { } known
                ? "Scripts cannot create instances of classes that they derive from client classes."
            : known.Type.IsSubclassOf(typeof(Component))
                ? $"Components are created by their scene object: sceneObject.AddComponent({name})"
            : "Only the client can create instances of this class.";
        return new ScriptFault($"PyCSharpObject_init csharp_type({name}) csharp_constructor is null", advice);
    }

    static string NameOf(BorrowedRef self) => ProxyClass.Behind(InPlace.Type(self))?.Type.FullName ?? TypeNames.Of(self);

    /// <summary>Logs a warning if a constructor was called with keyword arguments, which have always been ignored.</summary>
    public static void TellOfNames(string type, BorrowedRef names)
    {
        foreach (var (name, _) in new PyEntries(names))
            Tell($"{type}() does not support keyword arguments and ignores \"{FromPython.String(name)}\".");
    }

    /// <summary>Logs a warning about an error in a script that does not stop the call.</summary>
    internal static void Tell(string text)
    {
        Engine.Debug.LogWarning(text);
        XLog.Warn(text);
    }

    /// <summary>
    /// Reports the error of a method or getter. Returns the value that the method must return to the interpreter.
    /// </summary>
    /// <param name="a">The arguments. Their number is <paramref name="n"/>.</param>
    public static nint Fail(
        Exception fault,
        nint self = 0,
        BorrowedRef* a = null,
        nint n = 0,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int line = 0,
        [CallerMemberName] string function = ""
    ) => Raise(Explain(fault, self, a, n), file, line, function) ? 0 : ToPython.None.Pointer;

    /// <summary>Reports the error of a setter. Returns the value that the setter must return to the interpreter.</summary>
    public static int FailToSet(
        Exception fault,
        nint self,
        BorrowedRef value,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int line = 0,
        [CallerMemberName] string function = ""
    ) => Raise(Explain(fault, self, &value, 1), file, line, function) ? -1 : 0;

    /// <summary>
    /// Reports the error of a constructor. It always raises an exception, because constructors cannot return None.
    /// </summary>
    public static int FailToMake(Exception fault, BorrowedRef* a = null, nint n = 0)
    {
        Raise(Explain(fault, 0, a, n));
        return -1;
    }

    /// <summary>Reports the error of an operator. It always raises an exception.</summary>
    public static nint FailToOperate(Exception fault)
    {
        Raise(fault);
        return 0;
    }

    /// <summary>
    /// Replaces general C# errors with messages that script authors understand, for example for destroyed objects, None or
    /// invalid values in lists.
    /// </summary>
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
        return new ScriptFault("a required object is missing or has not been set yet", StackOf(fault));
    }

    static bool HasNone(BorrowedRef value)
    {
        for (nint i = 0; PySequence.Is(value) && i < PySequence.Count(value); i++)
            if (PySequence.Item(value, i) == Known.None)
                return true;
        return false;
    }

    /// <summary>
    /// Returns a clearer message for errors of .NET that name neither the invalid value nor the cause. Returns null if the
    /// original message is clear.
    /// </summary>
    static string? InPlainWords(Exception fault) =>
        fault switch
        {
            IndexOutOfRangeException => TooFewItems,
            ArithmeticException or OutOfMemoryException => "a number is negative, too large or not a number",
            JsonException => "a string is not valid JSON: " + fault.Message,
            InvalidCastException when Casts().Match(fault.Message) is { Success: true } cast =>
                $"{NameOf(cast.Groups[1].Value)} cannot be used where {NameOf(cast.Groups[2].Value)} is needed",
            _ when !IsOfDotNet(fault) => null,
            ArgumentOutOfRangeException { ParamName: { } name, ActualValue: { } value } => $"{name} cannot be {value}",
            ArgumentOutOfRangeException { ParamName: { } name } when name != "index" => $"{name} is out of range",
            ArgumentOutOfRangeException => TooFewItems,
            ObjectDisposedException => "a required object has been closed",
            _ => null,
        };

    const string TooFewItems = "an index is out of range, or a list has too few items";

    /// <summary>Finds the names of the two types, without their namespaces.</summary>
    [GeneratedRegex(@"'(?:[\w.]+\.)?([^'.]+)' to type '(?:[\w.]+\.)?([^'.]+)'")]
    private static partial Regex Casts();

    /// <summary>Returns the Python name of a .NET type.</summary>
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

    /// <summary>Returns whether the exception was thrown by .NET or has a default message of .NET.</summary>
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

    /// <summary>Raises an exception in the calling script. Exceptions that come from a script are passed on unchanged.</summary>
    static void Raise(Exception fault)
    {
        if (fault is PyError)
            PyError.Fail(fault);
        else
            VAzaviz.PySetException(VAzavizEnv.isPrintCsTraceback ? Describe(fault) : PyError.TextOf(fault));
    }

    static string Describe(Exception fault) =>
        StackOf(fault) is { } stack ? $"{PyError.TextOf(fault)}\n{stack}" : PyError.TextOf(fault);

    /// <summary>
    /// Returns the stack trace without the generated function at its end, which adds nothing to the script's own traceback.
    /// </summary>
    static string? StackOf(Exception fault)
    {
        string stack = fault.StackTrace ?? "";
        int last = stack.LastIndexOf('\n');
        if (stack.IndexOf(" ScriptApi.Py_", last + 1, StringComparison.Ordinal) >= 0)
            stack = stack[..Math.Max(last, 0)];
        return stack.Length > 0 ? stack.TrimEnd() : null;
    }

    /// <summary>An error of the script instead of the client. The hint, if any, replaces the stack trace.</summary>
    sealed class ScriptFault(string message, string? advice = null) : Exception(message)
    {
        public override string? StackTrace => advice;
    }
}
