using Interpreter.Binding;
using Interpreter.CApi;
using Modules.Chrono;

[assembly: PyConverter(typeof(AnyDurationConverter))]

namespace Modules.Chrono;

/// <summary>A duration as scripts can pass it: a duration object, or a number of milliseconds.</summary>
public readonly record struct AnyDuration(Duration Value)
{
    public static implicit operator AnyDuration(Duration duration) => new(duration);

    public static implicit operator Duration(AnyDuration duration) => duration.Value;

    public long ToNanoseconds() => Value.ToNanoseconds();
}

sealed class AnyDurationConverter : PyConverter<AnyDuration>
{
    public override bool Matches(BorrowedRef value, bool exact) =>
        PyConvert<Duration>.Matches(value, exact) || (!exact && PyConvert<double>.Matches(value, exact));

    public override AnyDuration Read(BorrowedRef value)
    {
        if (PyConvert<Duration>.Matches(value, exact: true))
            return PyConvert<Duration>.Read(value);
        if (PyConvert<long>.Matches(value, exact: true))
            return new Duration(FromPython.Int64(value), Unit.Milliseconds);
        if (PyConvert<double>.Matches(value, exact: false))
            return new Duration(FromPython.Double(value), Unit.Milliseconds);
        throw new PyTypeMismatchException(value, "duration");
    }

    public override NewRef Write(AnyDuration value) => PyConvert<Duration>.Write(value);
}
