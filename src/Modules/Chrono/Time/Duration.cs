using System.Globalization;
using Interpreter.Binding;

namespace Modules.Chrono;

/// <summary>
/// A span of time, stored as a whole number of a unit such as seconds. Sums and differences are exact and use a smaller unit if
/// necessary. A result that exceeds 64 bits causes an exception.
/// </summary>
[PyType("chrono.duration")]
public readonly partial struct Duration : IEquatable<Duration>, IComparable<Duration>
{
    const string NotDurationMessage = "Argument is not a duration object.";

    readonly long count;

    /// <summary>Creates a duration from a number of milliseconds or from another duration.</summary>
    [Py]
    public Duration(AnyDuration value) => this = value.Value;

    [Py]
    public Duration(long count, Unit unit) => (this.count, Unit) = (count, unit);

    /// <summary>
    /// Creates a duration from a number that may have a fraction. A fractional duration is rounded to nanoseconds and stored in
    /// the largest unit, up to <paramref name="unit"/>, in which it is a whole number.
    /// </summary>
    [Py]
    public Duration(double count, Unit unit)
    {
        if (!double.IsFinite(count))
            throw new CastFailed($"{count.ToString(CultureInfo.InvariantCulture)} is not a duration.");
        if (count == Math.Truncate(count))
        {
            (this.count, Unit) = (checked((long)count), unit);
            return;
        }
        var total = (Int128)Math.Round(count * unit.Length);
        while (total % unit.Length != 0)
            unit = unit.Finer;
        (this.count, Unit) = (checked((long)(total / unit.Length)), unit);
    }

    [Py]
    public Duration(UnsupportedValue value) => this = default;

    public static Duration FromNanoseconds(long nanoseconds) => new(nanoseconds, Unit.Nanoseconds);

    public static Duration FromMilliseconds(long milliseconds) => new(milliseconds, Unit.Milliseconds);

    public Unit Unit { get; }

    Int128 TotalNanoseconds => (Int128)count * Unit.Length;

    [Py(Doc = "Returns the number of units.")]
    public long Count() => count;

    [Py(Doc = "Returns the duration 0.")]
    public static Duration Zero() => default;

    [Py(Doc = "Returns the minimum duration.")]
    public static Duration Min() => FromNanoseconds(long.MinValue);

    [Py(Doc = "Returns the maximum duration.")]
    public static Duration Max() => FromNanoseconds(long.MaxValue);

    /// <summary>Returns the length in nanoseconds, limited to about 292 years.</summary>
    public long ToNanoseconds() => (long)Int128.Clamp(TotalNanoseconds, long.MinValue, long.MaxValue);

    /// <summary>
    /// Converts the duration to another unit. By default, throws an exception if the result would have a fraction.
    /// </summary>
    public Duration ConvertTo(Unit unit, Rounding rounding = Rounding.Exact)
    {
        var (quotient, remainder) = Int128.DivRem(TotalNanoseconds, unit.Length);
        if (remainder < 0)
            (quotient, remainder) = (quotient - 1, remainder + unit.Length);
        bool roundUp = rounding switch
        {
            Rounding.Exact when remainder != 0 => throw new CastFailed($"{this} is not a whole count of {unit}."),
            Rounding.Ceil => remainder > 0,
            Rounding.Round => 2 * remainder > unit.Length || (2 * remainder == unit.Length && quotient % 2 != 0),
            _ => false,
        };
        return new(checked((long)(roundUp ? quotient + 1 : quotient)), unit);
    }

    [Py(MismatchMessage = NotDurationMessage)]
    public static Duration operator +(Duration a, Duration b)
    {
        var unit = Unit.GetCommonUnit(a.Unit, b.Unit);
        return new(checked((long)((a.TotalNanoseconds + b.TotalNanoseconds) / unit.Length)), unit);
    }

    [Py]
    public static TimePoint operator +(Duration a, TimePoint b) => b + a;

    [Py(MismatchMessage = NotDurationMessage)]
    public static Duration operator -(Duration a, Duration b) => a + -b;

    [Py]
    public static Duration operator -(Duration a) => new(checked(-a.count), a.Unit);

    [Py]
    public static Duration operator *(Duration a, long factor) => new(checked(a.count * factor), a.Unit);

    [Py]
    public static Duration operator *(Duration a, double factor) => new(a.count * factor, a.Unit);

    [Py]
    public static Duration operator *(long factor, Duration a) => a * factor;

    [Py]
    public static Duration operator *(double factor, Duration a) => a * factor;

    [Py]
    public static Duration operator /(Duration a, long divisor) => new(a.count / divisor, a.Unit);

    [Py]
    public static Duration operator /(Duration a, double divisor) => new(a.count / divisor, a.Unit);

    /// <summary>Returns how often <paramref name="b"/> is contained in <paramref name="a"/>, truncated toward zero.</summary>
    [Py]
    public static long operator /(Duration a, Duration b) => checked((long)(a.TotalNanoseconds / b.TotalNanoseconds));

    [Py]
    public static Duration operator %(Duration a, long divisor) => new(a.count % divisor, a.Unit);

    [Py]
    public static Duration operator %(Duration a, Duration b)
    {
        var unit = Unit.GetCommonUnit(a.Unit, b.Unit);
        return new((long)(a.TotalNanoseconds % b.TotalNanoseconds / unit.Length), unit);
    }

    [Py]
    public static bool operator ==(Duration a, Duration b) => a.TotalNanoseconds == b.TotalNanoseconds;

    public static bool operator !=(Duration a, Duration b) => a.TotalNanoseconds != b.TotalNanoseconds;

    [Py]
    public static bool operator <(Duration a, Duration b) => a.TotalNanoseconds < b.TotalNanoseconds;

    [Py]
    public static bool operator >(Duration a, Duration b) => a.TotalNanoseconds > b.TotalNanoseconds;

    [Py]
    public static bool operator <=(Duration a, Duration b) => a.TotalNanoseconds <= b.TotalNanoseconds;

    [Py]
    public static bool operator >=(Duration a, Duration b) => a.TotalNanoseconds >= b.TotalNanoseconds;

    public int CompareTo(Duration other) => TotalNanoseconds.CompareTo(other.TotalNanoseconds);

    public bool Equals(Duration other) => TotalNanoseconds == other.TotalNanoseconds;

    public override bool Equals(object? other) => other is Duration duration && Equals(duration);

    [Py("__hash__")]
    public override int GetHashCode() => TotalNanoseconds.GetHashCode();

    [Py("__str__")]
    public override string ToString() => count.ToString(CultureInfo.InvariantCulture) + Unit.Suffix;

    [Py("__repr__")]
    string ToRepr() => DateTimeText.FormatRepr("duration", ToString());
}
