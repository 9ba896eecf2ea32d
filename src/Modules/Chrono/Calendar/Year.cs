/*
 * Holds a year number for scripts and calculates with it in whole years. The constructor takes any
 * int, and Ok() tells whether it lies within the supported range. Durations are converted to years
 * before they are added, and the difference of two years is a Duration in years.
 */
using Interpreter.Binding;

namespace Modules.Chrono;

[PyType("chrono.year", Doc = "A year of the Gregorian calendar, which is extended into the past.")]
public sealed partial class Year : CalendarValue
{
    const int MaxValue = 32767;

    [Py]
    public Year(int value) => Value = value;

    [Py("__int__")]
    public int Value { get; }

    private protected override long Key => Value;

    private protected override string TypeName => "year";

    [Py(Doc = "Returns the first supported year.")]
    public static Year Min() => new(-MaxValue);

    [Py(Doc = "Returns the last supported year.")]
    public static Year Max() => new(MaxValue);

    public override bool Ok() => Value is >= -MaxValue and <= MaxValue;

    [Py(Doc = "Returns whether the year has 366 days.")]
    public bool IsLeap() => CivilCalendar.IsLeapYear(Value);

    /// <summary>
    /// Throws an OverflowException if the count or the sum does not fit into an int, instead of
    /// wrapping around. A sum beyond Max() that still fits is returned, with Ok() false.
    /// </summary>
    [Py]
    public static Year operator +(Year year, Duration years) =>
        new(checked(year.Value + (int)years.ConvertTo(Unit.Years).Count()));

    [Py]
    public static Year operator +(Duration years, Year year) => year + years;

    [Py]
    public static Year operator -(Year year, Duration years) => year + -years;

    [Py]
    public static Duration operator -(Year a, Year b) => new(a.Value - b.Value, Unit.Years);

    private protected override string Describe() => DateTimeText.FormatYear(Value);
}
