/*
 * Combines a year with a month and calculates in months. Addition and subtraction go through
 * TotalMonths, a continuous count in which a carry into the year needs no special case.
 */
using Interpreter.Binding;

namespace Modules.Chrono;

[PyType("chrono.year_month", Doc = "A month of a year.")]
public sealed partial class YearMonth : CalendarValue
{
    readonly Year year;
    readonly Month month;

    [Py]
    public YearMonth(Year year, Month month) => (this.year, this.month) = (year, month);

    /// <summary>
    /// The factor leaves room for the month below the year, so for valid months a later year has
    /// the greater key.
    /// </summary>
    private protected override long Key => year.Value * 256L + month.Value;

    private protected override string TypeName => "year_month";

    [Py(Doc = "Returns the year.")]
    public Year Year() => year;

    [Py(Doc = "Returns the month.")]
    public Month Month() => month;

    public override bool Ok() => year.Ok() && month.Ok();

    /// <summary>Gets the number of months since January of the year 0.</summary>
    long TotalMonths => year.Value * 12L + month.Value - 1;

    [Py]
    public static YearMonth operator +(YearMonth value, Duration months)
    {
        long sum = value.TotalMonths + months.ConvertTo(Unit.Months).Count();
        // Rounding down keeps the remainder within 0 to 11 for negative sums, too. January of year
        // 0 minus one month: the sum is -1, the year -1 and the month -1 + 12 + 1 = 12.
        long year = CivilCalendar.FloorDivide(sum, 12);
        return new(new(checked((int)year)), new((int)(sum - year * 12) + 1));
    }

    [Py]
    public static YearMonth operator +(Duration months, YearMonth value) => value + months;

    [Py]
    public static YearMonth operator -(YearMonth value, Duration months) => value + -months;

    [Py]
    public static Duration operator -(YearMonth a, YearMonth b) => new(a.TotalMonths - b.TotalMonths, Unit.Months);

    private protected override string Describe() => $"{year}/{month}";
}
