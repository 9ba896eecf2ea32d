using System.Runtime.CompilerServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// The parameters of a bound function. Used for calls with keywords, default values or errors; other calls take a faster path.
/// </summary>
public sealed unsafe class PySignature
{
    const int MostParameters = 16;

    readonly string function;
    readonly string[] parameters;
    readonly int required;
    readonly bool positional;
    readonly string? misfit;
    readonly string? wrongObject;

    /// <param name="function">The function name for error messages.</param>
    /// <param name="parameters">
    /// The parameter names, separated by spaces. The suffix "=" marks a parameter with a default value.
    /// </param>
    /// <param name="positional">Whether arguments can only be passed by position.</param>
    /// <param name="misfit">See <see cref="PyAttribute.Misfit"/>.</param>
    /// <param name="wrongObject">See <see cref="PyAttribute.WrongObject"/>.</param>
    public PySignature(
        string function,
        string parameters,
        bool positional = false,
        string? misfit = null,
        string? wrongObject = null
    )
    {
        this.function = function;
        this.parameters = parameters.Split(' ', StringSplitOptions.RemoveEmptyEntries);
        required = this.parameters.Count(name => !name.EndsWith('='));
        for (int i = 0; i < this.parameters.Length; i++)
            this.parameters[i] = this.parameters[i].TrimEnd('=');
        (this.positional, this.misfit, this.wrongObject) = (positional, misfit, wrongObject);
    }

    /// <summary>Calls the function with the arguments in parameter order. Omitted arguments are null.</summary>
    [SkipLocalsInit]
    public NewRef Call(
        delegate* <nint, BorrowedRef*, NewRef> function,
        nint self,
        BorrowedRef* arguments,
        nint count,
        BorrowedRef names
    )
    {
        BorrowedRef* places = stackalloc BorrowedRef[MostParameters];
        Mismatch mismatch = Place(arguments, count, names, places);
        if (!mismatch.IsNone)
            throw new PyMismatch(Explain(mismatch, count));
        try
        {
            return function(self, places);
        }
        catch (PyMisfit fault) when (misfit is null && wrongObject is null)
        {
            throw new PyMismatch(Explain(fault, places, parameters.Length));
        }
    }

    /// <summary>Creates the error for arguments that match no overload of a function.</summary>
    /// <param name="forms">A description of the parameters of all overloads.</param>
    public static PyMismatch NoneFits(string forms, BorrowedRef* arguments, nint count, BorrowedRef names)
    {
        var given = new List<string>();
        for (nint i = 0; i < count; i++)
            given.Add(TypeNames.Of(arguments[i]));
        for (nint i = 0; !names.IsNull && i < InPlace.TupleLength(names); i++)
            given.Add($"{FromPython.String(InPlace.TupleItems(names)[i])}: {TypeNames.Of(arguments[count + i])}");
        return new($"takes {forms}, not ({string.Join(", ", given)})");
    }

    /// <summary>
    /// Sorts the arguments into the order of the parameters. Returns false if their number or names do not match.
    /// </summary>
    public bool TryPlace(BorrowedRef* arguments, nint count, BorrowedRef names, BorrowedRef* places) =>
        Place(arguments, count, names, places).IsNone;

    Mismatch Place(BorrowedRef* arguments, nint count, BorrowedRef names, BorrowedRef* places)
    {
        Mismatch mismatch = PlaceUnnamed(arguments, count, places);
        if (!names.IsNull)
            for (nint i = 0; i < InPlace.TupleLength(names) && mismatch.IsNone; i++)
                mismatch = PlaceNamed(InPlace.TupleItems(names)[i], arguments[count + i], places);
        return mismatch.IsNone ? FindMissing(places) : mismatch;
    }

    Mismatch PlaceUnnamed(BorrowedRef* arguments, nint count, BorrowedRef* places)
    {
        if (count > parameters.Length)
            return new(Problem.TooMany);
        for (int i = 0; i < parameters.Length; i++)
            places[i] = i < count ? arguments[i] : default;
        return default;
    }

    Mismatch PlaceNamed(BorrowedRef name, BorrowedRef value, BorrowedRef* places)
    {
        if (positional)
            return new(Problem.Named, name);
        for (int i = 0; i < parameters.Length; i++)
        {
            if (!PyNames.Is(name, parameters[i]))
                continue;
            if (!places[i].IsNull)
                return new(Problem.Twice, name);
            places[i] = value;
            return default;
        }
        return new(Problem.Unknown, name);
    }

    Mismatch FindMissing(BorrowedRef* places)
    {
        for (int i = 0; i < required; i++)
            if (places[i].IsNull)
                return new(Problem.Missing, Parameter: i);
        return default;
    }

    enum Problem
    {
        None,
        TooMany,
        Named,
        Unknown,
        Twice,
        Missing,
    }

    /// <summary>The reason why arguments do not match. The message is only created if no overload matches.</summary>
    readonly record struct Mismatch(Problem Problem, BorrowedRef Name = default, int Parameter = 0)
    {
        public bool IsNone => Problem == Problem.None;
    }

    string Explain(Mismatch mismatch, nint count) =>
        mismatch.Problem switch
        {
            Problem.TooMany when required == parameters.Length => $"takes {required} arguments ({count} given)",
            Problem.TooMany => $"takes {required} to {parameters.Length} arguments ({count} given)",
            Problem.Named => "takes no keyword arguments",
            Problem.Unknown => $"got an unexpected keyword argument '{FromPython.String(mismatch.Name)}'",
            Problem.Twice => $"got multiple values for argument '{FromPython.String(mismatch.Name)}'",
            _ => $"is missing the argument '{parameters[mismatch.Parameter]}'",
        };

    /// <summary>Sets the script exception for an error in a call and returns null as the result of the native function.</summary>
    public nint Fail(Exception fault, BorrowedRef* arguments, nint count)
    {
        try
        {
            // If the function defines its own error text, use it for numbers out of range as well.
            if (misfit is not null && fault is PyError outOfRange && outOfRange.Is(Known.ErrorType("OverflowError")))
            {
                outOfRange.Dispose();
                fault = new PyMismatch(outOfRange.Message);
            }
            if (fault is PyMismatch or PyMisfit)
            {
                string? text = fault is PyMisfit { NeedsObject: true } ? wrongObject ?? misfit : misfit;
                string explained =
                    text is not null ? Fill(text, arguments, count)
                    : fault is PyMisfit value ? $"{function}() {Explain(value, arguments, count)}"
                    : $"{function}() {fault.Message}";
                fault = PyError.TypeError(explained);
            }
        }
        catch (Exception another)
        {
            fault = another;
        }
        return PyError.Fail(fault);
    }

    /// <summary>Sets the script exception for functions that report failure with -1.</summary>
    public int FailNumber(Exception fault, BorrowedRef* arguments, nint count)
    {
        Fail(fault, arguments, count);
        return -1;
    }

    /// <summary>
    /// Returns the message of a type mismatch with the name of the argument, if the value is an argument itself and not an item
    /// of one.
    /// </summary>
    string Explain(PyMisfit fault, BorrowedRef* arguments, nint count)
    {
        for (int i = 0; i < count && i < parameters.Length; i++)
            if (arguments[i] == fault.Value)
                return $"argument '{parameters[i]}' {fault.Message}";
        return $"got a value that {fault.Message}";
    }

    /// <summary>Replaces {0}, {1} and so on in an error text with the type names of the arguments.</summary>
    internal static string Fill(string text, BorrowedRef* arguments, nint count)
    {
        for (int i = 0; i < count; i++)
            text = text.Replace($"{{{i}}}", TypeNames.Of(arguments[i]), StringComparison.Ordinal);
        return text;
    }
}

/// <summary>
/// The exception that is thrown when the number or names of arguments do not match a function, or when no overload matches.
/// </summary>
public sealed class PyMismatch(string message) : Exception(message);
