/*
 * Holds a month number that may lie outside 1 to 12, with arithmetic that wraps within the year
 * and drops the carry; FullDate moves a YearMonth instead.
 */
using System.Globalization;
using Interpreter.Binding;

namespace Modules.Chrono;

[PyType("chrono.month", Doc = "A month, in any year.")]
public sealed partial class Month : CalendarValue
{
    [Py]
    public Month(int value) => Value = value;

    [Py("__int__")]
    public int Value { get; }

    private protected override long Key => Value;

    private protected override string TypeName => "month";

    public override bool Ok() => Value is >= 1 and <= 12;

    /// <summary>Adds months. January follows December.</summary>
    [Py]
    public static Month operator +(Month month, Duration months)
    {
        long index = month.Value - 1 + months.ConvertTo(Unit.Months).Count();
        // The second modulo lifts negative remainders: month 1 minus 2 months has index -2, which
        // becomes 10 and so month 11. The result is valid even if the operand is not: 13 plus 0
        // months gives 1.
        return new((int)(((index % 12) + 12) % 12) + 1);
    }

    [Py]
    public static Month operator +(Duration months, Month month) => month + months;

    [Py]
    public static Month operator -(Month month, Duration months) => month + -months;

    /// <summary>
    /// Returns the number of months from month <paramref name="b"/> to the next month <paramref name="a"/>, from 0 to 11.
    /// </summary>
    [Py]
    public static Duration operator -(Month a, Month b) => new((a.Value - b.Value + 12) % 12, Unit.Months);

    /// <summary>
    /// A number outside 1 to 12 has no name, so it is shown as digits.
    /// </summary>
    private protected override string Describe() =>
        Ok() ? DateTimeText.GetShortMonthName(Value) : Value.ToString(CultureInfo.InvariantCulture);
}
