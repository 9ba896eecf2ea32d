/*
 * Holds a day number, stored without a check so that Ok can judge it later, and a marker without
 * data that DateComposition turns into the last day of a month.
 */
using System.Globalization;
using Interpreter.Binding;

namespace Modules.Chrono;

[PyType("chrono.day", Doc = "A day of the month, in any month.")]
public sealed partial class Day : CalendarValue
{
    [Py]
    public Day(int value) => Value = value;

    [Py("__int__")]
    public int Value { get; }

    private protected override long Key => Value;

    private protected override string TypeName => "day";

    public override bool Ok() => Value is >= 1 and <= 31;

    /// <summary>
    /// Does not wrap at the end of a month: day 30 plus 5 days gives day 35, for which Ok returns
    /// false. A sum outside the int range throws an OverflowException.
    /// </summary>
    [Py]
    public static Day operator +(Day day, Duration days) => new(checked(day.Value + (int)days.ConvertTo(Unit.Days).Count()));

    [Py]
    public static Day operator +(Duration days, Day day) => day + days;

    [Py]
    public static Day operator -(Day day, Duration days) => day + -days;

    [Py]
    public static Duration operator -(Day a, Day b) => new(a.Value - b.Value, Unit.Days);

    private protected override string Describe() => Value.ToString("00", CultureInfo.InvariantCulture);
}

[PyType("chrono.last_spec", Doc = "The last day or weekday of a month: chrono.last.")]
public sealed partial class LastSpec : CalendarValue
{
    [Py]
    public LastSpec() { }

    /// <summary>
    /// The constant key makes all instances equal.
    /// </summary>
    private protected override long Key => 0;

    private protected override string TypeName => "last_spec";

    private protected override bool IsOrdered => false;

    public override bool Ok() => true;

    private protected override string Describe() => "last";
}
