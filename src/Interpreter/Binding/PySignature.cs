using System.Runtime.CompilerServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// The parameters of one bound function, for the calls that are not plain: with keywords, with defaults, with mistakes.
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

    /// <param name="function">The name that error texts use.</param>
    /// <param name="parameters">The names, separated by spaces; "=" marks one with a default.</param>
    /// <param name="positional">Whether names of arguments are refused.</param>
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

    /// <summary>Calls the function with every argument in its place, null for those left out.</summary>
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

    /// <summary>The error for arguments that no overload of a function takes.</summary>
    /// <param name="forms">What the overloads take.</param>
    public static PyMismatch NoneFits(string forms, BorrowedRef* arguments, nint count, BorrowedRef names)
    {
        var given = new List<string>();
        for (nint i = 0; i < count; i++)
            given.Add(TypeNames.Of(arguments[i]));
        for (nint i = 0; !names.IsNull && i < InPlace.TupleLength(names); i++)
            given.Add($"{FromPython.String(InPlace.TupleItems(names)[i])}: {TypeNames.Of(arguments[count + i])}");
        return new($"takes {forms}, not ({string.Join(", ", given)})");
    }

    /// <summary>Puts the arguments into the order of the parameters. False when they do not fit in number and name.</summary>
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

    /// <summary>Why arguments do not fit; the text is made only when nothing else fits either.</summary>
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

    /// <summary>Turns what went wrong in a call into the script's exception; answers null for the function to return.</summary>
    public nint Fail(Exception fault, BorrowedRef* arguments, nint count)
    {
        try
        {
            // A function with a text of its own has it for numbers out of range too.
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

    /// <summary>The same for functions that answer with a number, where -1 means a failure.</summary>
    public int FailNumber(Exception fault, BorrowedRef* arguments, nint count)
    {
        Fail(fault, arguments, count);
        return -1;
    }

    /// <summary>Says which argument it is, or that it is something inside one.</summary>
    string Explain(PyMisfit fault, BorrowedRef* arguments, nint count)
    {
        for (int i = 0; i < count && i < parameters.Length; i++)
            if (arguments[i] == fault.Value)
                return $"argument '{parameters[i]}' {fault.Message}";
        return $"got a value that {fault.Message}";
    }

    /// <summary>Puts the type names of the arguments into an error text, for {0}, {1} and so on.</summary>
    internal static string Fill(string text, BorrowedRef* arguments, nint count)
    {
        for (int i = 0; i < count; i++)
            text = text.Replace($"{{{i}}}", TypeNames.Of(arguments[i]), StringComparison.Ordinal);
        return text;
    }
}

/// <summary>The arguments of a call do not fit the function in number or name, or none of its overloads.</summary>
public sealed class PyMismatch(string message) : Exception(message);
