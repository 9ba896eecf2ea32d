using System.Runtime.CompilerServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// The parameters of an exported function. Only used for calls with keyword arguments, omitted arguments or errors; all other
/// calls take a faster path.
/// </summary>
public sealed unsafe class PySignature
{
    const int MaxParameters = 16;

    readonly string function;
    readonly string[] parameters;
    readonly int requiredCount;
    readonly bool positionalOnly;
    readonly string? mismatchMessage;
    readonly string? wrongObjectMessage;

    /// <param name="function">The function name for error messages.</param>
    /// <param name="parameters">
    /// The parameter names, separated by spaces. The suffix "=" marks a parameter with a default value.
    /// </param>
    /// <param name="positionalOnly">Whether arguments can only be passed by position.</param>
    /// <param name="mismatchMessage">See <see cref="PyAttribute.MismatchMessage"/>.</param>
    /// <param name="wrongObjectMessage">See <see cref="PyAttribute.WrongObjectMessage"/>.</param>
    public PySignature(
        string function,
        string parameters,
        bool positionalOnly = false,
        string? mismatchMessage = null,
        string? wrongObjectMessage = null
    )
    {
        this.function = function;
        this.parameters = parameters.Split(' ', StringSplitOptions.RemoveEmptyEntries);
        requiredCount = this.parameters.Count(name => !name.EndsWith('='));
        for (int i = 0; i < this.parameters.Length; i++)
            this.parameters[i] = this.parameters[i].TrimEnd('=');
        (this.positionalOnly, this.mismatchMessage, this.wrongObjectMessage) = (
            positionalOnly,
            mismatchMessage,
            wrongObjectMessage
        );
    }

    /// <summary>
    /// Calls the function with the arguments in the order of the parameters. Omitted optional arguments are null.
    /// </summary>
    [SkipLocalsInit]
    public NewRef Call(
        delegate* <nint, BorrowedRef*, NewRef> function,
        nint self,
        BorrowedRef* arguments,
        nint count,
        BorrowedRef names
    )
    {
        BorrowedRef* boundArguments = stackalloc BorrowedRef[MaxParameters];
        Mismatch mismatch = Bind(arguments, count, names, boundArguments);
        if (!mismatch.IsNone)
            throw new PyArgumentException(Explain(mismatch, count));
        try
        {
            return function(self, boundArguments);
        }
        catch (PyTypeMismatchException exception) when (mismatchMessage is null && wrongObjectMessage is null)
        {
            throw new PyArgumentException(Explain(exception, boundArguments, parameters.Length));
        }
    }

    /// <summary>Creates the error for arguments that match no overload of a function.</summary>
    /// <param name="signatures">A description of the parameters of all overloads.</param>
    public static PyArgumentException NoMatchingOverload(string signatures, BorrowedRef* arguments, nint count, BorrowedRef names)
    {
        var types = new List<string>();
        for (nint i = 0; i < count; i++)
            types.Add(TypeNames.Of(arguments[i]));
        for (nint i = 0; !names.IsNull && i < ObjectMemory.TupleLength(names); i++)
            types.Add($"{FromPython.String(ObjectMemory.TupleItems(names)[i])}: {TypeNames.Of(arguments[count + i])}");
        return new($"takes {signatures}, not ({string.Join(", ", types)})");
    }

    /// <summary>
    /// Sorts the arguments into the order of the parameters. Returns false if their number or names do not match.
    /// </summary>
    public bool TryBind(BorrowedRef* arguments, nint count, BorrowedRef names, BorrowedRef* boundArguments) =>
        Bind(arguments, count, names, boundArguments).IsNone;

    Mismatch Bind(BorrowedRef* arguments, nint count, BorrowedRef names, BorrowedRef* boundArguments)
    {
        Mismatch mismatch = BindPositional(arguments, count, boundArguments);
        if (!names.IsNull)
            for (nint i = 0; i < ObjectMemory.TupleLength(names) && mismatch.IsNone; i++)
                mismatch = BindKeyword(ObjectMemory.TupleItems(names)[i], arguments[count + i], boundArguments);
        return mismatch.IsNone ? FindMissing(boundArguments) : mismatch;
    }

    Mismatch BindPositional(BorrowedRef* arguments, nint count, BorrowedRef* boundArguments)
    {
        if (count > parameters.Length)
            return new(Problem.TooManyArguments);
        for (int i = 0; i < parameters.Length; i++)
            boundArguments[i] = i < count ? arguments[i] : default;
        return default;
    }

    Mismatch BindKeyword(BorrowedRef name, BorrowedRef value, BorrowedRef* boundArguments)
    {
        if (positionalOnly)
            return new(Problem.PositionalOnly, name);
        for (int i = 0; i < parameters.Length; i++)
        {
            if (!PyNames.AreEqual(name, parameters[i]))
                continue;
            if (!boundArguments[i].IsNull)
                return new(Problem.DuplicateValue, name);
            boundArguments[i] = value;
            return default;
        }
        return new(Problem.UnknownKeyword, name);
    }

    Mismatch FindMissing(BorrowedRef* boundArguments)
    {
        for (int i = 0; i < requiredCount; i++)
            if (boundArguments[i].IsNull)
                return new(Problem.MissingArgument, Parameter: i);
        return default;
    }

    enum Problem
    {
        None,
        TooManyArguments,
        PositionalOnly,
        UnknownKeyword,
        DuplicateValue,
        MissingArgument,
    }

    /// <summary>The reason why arguments do not match. The message is only created if no overload matches.</summary>
    readonly record struct Mismatch(Problem Problem, BorrowedRef Name = default, int Parameter = 0)
    {
        public bool IsNone => Problem == Problem.None;
    }

    string Explain(Mismatch mismatch, nint count) =>
        mismatch.Problem switch
        {
            Problem.TooManyArguments when requiredCount == parameters.Length =>
                $"takes {requiredCount} arguments ({count} given)",
            Problem.TooManyArguments => $"takes {requiredCount} to {parameters.Length} arguments ({count} given)",
            Problem.PositionalOnly => "takes no keyword arguments",
            Problem.UnknownKeyword => $"got an unexpected keyword argument '{FromPython.String(mismatch.Name)}'",
            Problem.DuplicateValue => $"got multiple values for argument '{FromPython.String(mismatch.Name)}'",
            _ => $"is missing the argument '{parameters[mismatch.Parameter]}'",
        };

    /// <summary>
    /// Sets the pending error for an exception in a call and returns null as the result of the native function.
    /// </summary>
    public nint Fail(Exception exception, BorrowedRef* arguments, nint count)
    {
        try
        {
            // If the function defines its own error text, use it for numbers out of range as well.
            if (
                mismatchMessage is not null
                && exception is PyError outOfRange
                && outOfRange.Is(Builtins.ErrorType("OverflowError"))
            )
            {
                outOfRange.Dispose();
                exception = new PyArgumentException(outOfRange.Message);
            }
            if (exception is PyArgumentException or PyTypeMismatchException)
            {
                string? text = exception is PyTypeMismatchException { NeedsObject: true }
                    ? wrongObjectMessage ?? mismatchMessage
                    : mismatchMessage;
                string message =
                    text is not null ? FormatMessage(text, arguments, count)
                    : exception is PyTypeMismatchException typeMismatch
                        ? $"{function}() {Explain(typeMismatch, arguments, count)}"
                    : $"{function}() {exception.Message}";
                exception = PyError.TypeError(message);
            }
        }
        catch (Exception secondException)
        {
            exception = secondException;
        }
        return PyError.Fail(exception);
    }

    /// <summary>
    /// Sets the pending error for an exception in a call and returns -1, for native functions that report failure with this
    /// number.
    /// </summary>
    public int FailNumber(Exception exception, BorrowedRef* arguments, nint count)
    {
        Fail(exception, arguments, count);
        return -1;
    }

    /// <summary>
    /// Returns the message of a type mismatch. The message names the argument, unless the wrong value is only an item of a list
    /// or other container.
    /// </summary>
    string Explain(PyTypeMismatchException exception, BorrowedRef* arguments, nint count)
    {
        for (int i = 0; i < count && i < parameters.Length; i++)
            if (arguments[i] == exception.Value)
                return $"argument '{parameters[i]}' {exception.Message}";
        return $"got a value that {exception.Message}";
    }

    /// <summary>Replaces {0}, {1} and so on in an error text with the type names of the arguments.</summary>
    internal static string FormatMessage(string format, BorrowedRef* arguments, nint count)
    {
        for (int i = 0; i < count; i++)
            format = format.Replace($"{{{i}}}", TypeNames.Of(arguments[i]), StringComparison.Ordinal);
        return format;
    }
}

/// <summary>
/// The exception that is thrown when the number or names of arguments do not match a function, or when no overload matches.
/// </summary>
public sealed class PyArgumentException(string message) : Exception(message);
