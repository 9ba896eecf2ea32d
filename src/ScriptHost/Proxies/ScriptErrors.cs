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
/// Reports errors of calls from scripts to C#. Scripts receive an Exception with the message, or a TypeError for invalid
/// argument types. If <see cref="VAzavizEnv.isPrintCsTraceback"/> is set, the message also contains the C# stack or, if the
/// call itself was wrong, a hint. If <see cref="VAzavizEnv.isThrowCsTrace"/> is off, the error is logged instead, and the call
/// returns None. Constructors and operators raise an exception even then.
/// </summary>
public static unsafe partial class ScriptErrors
{
    public static Exception InvalidArguments(string method, string? hint = null) =>
        CreateTypeError($"invalid arguments to method: {method}", hint);

    /// <summary>
    /// Creates the error for arguments that match no overload. The message contains the overloads from the method's
    /// documentation.
    /// </summary>
    public static Exception InvalidArguments(BorrowedRef type, string method, BorrowedRef* a, nint n)
    {
        using var owner = new PyObject(type);
        using PyObject function = owner.Get(method);
        return InvalidArguments($"{TypeNames.OfType(type)}.{method}", DescribeMismatch(function, a, n));
    }

    /// <summary>Creates the error for arguments that match no overload of a constructor.</summary>
    public static Exception InvalidArguments(BorrowedRef type, BorrowedRef* a, nint n)
    {
        using var pythonClass = new PyObject(type);
        return InvalidArguments($"{TypeNames.OfType(type)}..ctor", DescribeMismatch(pythonClass, a, n));
    }

    static string DescribeMismatch(PyObject function, BorrowedRef* a, nint n)
    {
        string? signatures = PyDocumentation.GetOriginalText(function.Ref);
        return $"  given: ({TypeNames.Of(a, n)})\n  takes: {signatures?.Replace("\n", "\n         ")}";
    }

    public static Exception InvalidValue(nint self, string member, string expected, BorrowedRef value) =>
        CreateTypeError(
            $"{expected} argument expected, got {(value.IsNull ? "nothing" : TypeNames.Of(value))}",
            $"  for: {TypeNames.Of(new(self))}.{member}"
        );

    static PyError CreateTypeError(string text, string? hint = null) =>
        PyError.TypeError(VAzavizEnv.isPrintCsTraceback && hint is not null ? $"{text}\n{hint}" : text);

    /// <param name="hint">A hint that shows the correct use.</param>
    internal static Exception InvalidUse(string text, string hint) => new ScriptUsageException(text, hint);

    internal static Exception ObjectNotFound(BorrowedRef self) =>
        new ScriptUsageException($"The object cannot be found: {GetName(self)}");

    internal static Exception NoConstructor(BorrowedRef self)
    {
        string name = TypeNames.Of(self);
        string hint =
            ProxyClass.Find(ObjectMemory.Type(self)) is not { } exportedClass
                ? "Scripts cannot create instances of classes that they derive from client classes."
            : exportedClass.Type.IsSubclassOf(typeof(Component))
                ? $"Components are created by their scene object: sceneObject.AddComponent({name})"
            : "Only the client can create instances of this class.";
        return new ScriptUsageException($"PyCSharpObject_init csharp_type({name}) csharp_constructor is null", hint);
    }

    static string GetName(BorrowedRef self) => ProxyClass.Find(ObjectMemory.Type(self))?.Type.FullName ?? TypeNames.Of(self);

    /// <summary>
    /// Logs a warning for each keyword argument of a constructor call. Constructors ignore keyword arguments.
    /// </summary>
    public static void WarnAboutKeywords(string type, BorrowedRef names)
    {
        foreach (var (name, _) in new PyEntries(names))
            LogWarning($"{type}() does not support keyword arguments and ignores \"{FromPython.String(name)}\".");
    }

    /// <summary>Logs a warning about an error in a script that does not stop the call.</summary>
    internal static void LogWarning(string text)
    {
        Engine.Debug.LogWarning(text);
        XLog.Warn(text);
    }

    /// <summary>
    /// Reports the error of a method or getter. Returns the value that the method must return to the interpreter.
    /// </summary>
    /// <param name="a">The arguments. Their number is <paramref name="n"/>.</param>
    public static nint Fail(
        Exception exception,
        nint self = 0,
        BorrowedRef* a = null,
        nint n = 0,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int line = 0,
        [CallerMemberName] string function = ""
    ) => Raise(Translate(exception, self, a, n), file, line, function) ? 0 : ToPython.None.Pointer;

    /// <summary>Reports the error of a setter. Returns the value that the setter must return to the interpreter.</summary>
    public static int FailSetter(
        Exception exception,
        nint self,
        BorrowedRef value,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int line = 0,
        [CallerMemberName] string function = ""
    ) => Raise(Translate(exception, self, &value, 1), file, line, function) ? -1 : 0;

    /// <summary>
    /// Reports the error of a constructor by raising an exception in the script, because constructors cannot return None.
    /// </summary>
    public static int FailConstructor(Exception exception, BorrowedRef* a = null, nint n = 0)
    {
        Raise(Translate(exception, 0, a, n));
        return -1;
    }

    /// <summary>
    /// Reports the error of an operator by raising an exception in the script, even if <see cref="VAzavizEnv.isThrowCsTrace"/> is
    /// off.
    /// </summary>
    public static nint FailOperator(Exception exception)
    {
        Raise(exception);
        return 0;
    }

    /// <summary>
    /// Replaces general C# errors with messages that script authors understand, for example for destroyed objects, None or
    /// invalid values in lists.
    /// </summary>
    static Exception Translate(Exception exception, nint self, BorrowedRef* a, nint n)
    {
        if (exception is PyTypeMismatchException)
            return CreateTypeError("a value " + exception.Message);
        if (exception is ArgumentNullException { ParamName: { } name })
            return new ScriptUsageException($"None cannot be used as {name}", GetStackTrace(exception));
        if (exception is not NullReferenceException)
            return GetClearMessage(exception) is { } text ? new ScriptUsageException(text, GetStackTrace(exception)) : exception;
        if (self != 0 && Proxies.Target(new(self)) is Engine.Object o && !o.Exists())
            return ObjectNotFound(new(self));
        for (nint i = 0; i < n; i++)
            if (a[i] == Builtins.None || ContainsNone(a[i]))
                return new ScriptUsageException(
                    $"None cannot be used {(a[i] == Builtins.None ? "as" : "inside of")} argument {i + 1}",
                    GetStackTrace(exception)
                );
        return new ScriptUsageException("a required object is missing or has not been set yet", GetStackTrace(exception));
    }

    static bool ContainsNone(BorrowedRef value)
    {
        for (nint i = 0; PySequence.Is(value) && i < PySequence.Count(value); i++)
            if (PySequence.Item(value, i) == Builtins.None)
                return true;
        return false;
    }

    /// <summary>
    /// Returns a clearer message for errors of .NET that name neither the invalid value nor the cause. Returns null if the
    /// original message is clear.
    /// </summary>
    static string? GetClearMessage(Exception exception) =>
        exception switch
        {
            IndexOutOfRangeException => TooFewItems,
            ArithmeticException or OutOfMemoryException => "a number is negative, too large or not a number",
            JsonException => "a string is not valid JSON: " + exception.Message,
            InvalidCastException when InvalidCastTypes().Match(exception.Message) is { Success: true } match =>
                $"{GetName(match.Groups[1].Value)} cannot be used where {GetName(match.Groups[2].Value)} is needed",
            _ when !IsFromDotNet(exception) => null,
            ArgumentOutOfRangeException { ParamName: { } name, ActualValue: { } value } => $"{name} cannot be {value}",
            ArgumentOutOfRangeException { ParamName: { } name } when name != "index" => $"{name} is out of range",
            ArgumentOutOfRangeException => TooFewItems,
            ObjectDisposedException => "a required object has been closed",
            _ => null,
        };

    const string TooFewItems = "an index is out of range, or a list has too few items";

    /// <summary>
    /// Matches the names of the two types in the message of an <see cref="InvalidCastException"/>, without their namespaces.
    /// </summary>
    [GeneratedRegex(@"'(?:[\w.]+\.)?([^'.]+)' to type '(?:[\w.]+\.)?([^'.]+)'")]
    private static partial Regex InvalidCastTypes();

    /// <summary>Returns the Python name of a .NET type.</summary>
    static string GetName(string type) =>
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
    static bool IsFromDotNet(Exception exception) =>
        exception.TargetSite?.Module == typeof(object).Module
        || exception.Message.StartsWith("Specified argument", StringComparison.Ordinal);

    static bool Raise(Exception exception, string file, int line, string function)
    {
        if (VAzavizEnv.isThrowCsTrace)
            Raise(exception);
        else
            XLog.Error(Describe(exception), file, line, function);
        return VAzavizEnv.isThrowCsTrace;
    }

    /// <summary>Raises an exception in the calling script. Exceptions that come from a script are passed on unchanged.</summary>
    static void Raise(Exception exception)
    {
        if (exception is PyError)
            PyError.Fail(exception);
        else
            VAzaviz.PySetException(VAzavizEnv.isPrintCsTraceback ? Describe(exception) : PyError.GetMessage(exception));
    }

    static string Describe(Exception exception) =>
        GetStackTrace(exception) is { } stack ? $"{PyError.GetMessage(exception)}\n{stack}" : PyError.GetMessage(exception);

    /// <summary>
    /// Returns the stack trace without the generated function at its end, which adds nothing to the script's own traceback.
    /// </summary>
    static string? GetStackTrace(Exception exception)
    {
        string stack = exception.StackTrace ?? "";
        int last = stack.LastIndexOf('\n');
        if (stack.IndexOf(" ScriptApi.Py_", last + 1, StringComparison.Ordinal) >= 0)
            stack = stack[..Math.Max(last, 0)];
        return stack.Length > 0 ? stack.TrimEnd() : null;
    }

    /// <summary>An error that the script has caused, not the client. The hint, if any, replaces the stack trace.</summary>
    sealed class ScriptUsageException(string message, string? hint = null) : Exception(message)
    {
        public override string? StackTrace => hint;
    }
}
