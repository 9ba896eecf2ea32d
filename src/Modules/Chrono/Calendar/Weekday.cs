/*
 * Models a day of the week for scripts, either on its own or as a numbered or last occurrence
 * within a month. Indexing a Weekday with a number gives a WeekdayIndexed, and indexing it with a
 * LastSpec gives a WeekdayLast; both keep the weekday and include its validity in their own. The
 * constructors store numbers without rejecting them, so Ok() has to be asked whether a value is
 * usable. Adding days wraps around the week.
 */
using System.Globalization;
using Interpreter.Binding;

namespace Modules.Chrono;

[PyType("chrono.weekday", Doc = "A day of the week, from 0 for Sunday to 6 for Saturday. 7 is accepted for Sunday, too.")]
public sealed partial class Weekday : CalendarValue
{
    /// <summary>
    /// Folds 7 to 0 so that both numbers for Sunday are equal. Other numbers are stored as they
    /// are: 8 or -1 throws nothing but makes Ok() false.
    /// </summary>
    [Py]
    public Weekday(int value) => Value = value == 7 ? 0 : value;

    /// <summary>Creates the weekday of a date, or of a time point that counts whole days.</summary>
    [Py]
    public Weekday(AnyTimePoint day) => Value = CivilCalendar.GetWeekday(day.ToDays());

    [Py("__int__")]
    public int Value { get; }

    private protected override long Key => Value;

    private protected override string TypeName => "weekday";

    private protected override bool IsOrdered => false;

    public override bool Ok() => Value is >= 0 and <= 6;

    /// <summary>Returns an occurrence of the weekday in a month: weekday(1)[2] is the second Monday.</summary>
    [Py("__getitem__")]
    public WeekdayIndexed Indexed(int index) => new(this, index);

    [Py("__getitem__")]
    public WeekdayLast Indexed(LastSpec last) => new(this);

    [Py]
    public static Weekday operator +(Weekday weekday, Duration days)
    {
        // The remainder takes the sign of the dividend in C#, so 7 is added and the remainder
        // taken again. Saturday + 2 days: 8 gives 1, Monday. Sunday - 1 day: -1 stays -1, then
        // becomes 6, Saturday.
        long value = weekday.Value + days.ConvertTo(Unit.Days).Count();
        return new((int)(((value % 7) + 7) % 7));
    }

    [Py]
    public static Weekday operator +(Duration days, Weekday weekday) => weekday + days;

    [Py]
    public static Weekday operator -(Weekday weekday, Duration days) => weekday + -days;

    /// <summary>
    /// Returns the number of days from weekday <paramref name="b"/> to the next weekday <paramref name="a"/>, from 0 to 6.
    /// </summary>
    [Py]
    public static Duration operator -(Weekday a, Weekday b) => new((a.Value - b.Value + 7) % 7, Unit.Days);

    /// <summary>
    /// The name lookup throws for numbers outside 0 to 6, so an invalid weekday is shown as its
    /// number.
    /// </summary>
    private protected override string Describe() =>
        Ok() ? DateTimeText.GetShortWeekdayName(Value) : Value.ToString(CultureInfo.InvariantCulture);
}

[PyType("chrono.weekday_indexed", Doc = "The first to fifth occurrence of a weekday in a month.")]
public sealed partial class WeekdayIndexed : CalendarValue
{
    readonly Weekday weekday;

    [Py]
    public WeekdayIndexed(Weekday weekday, int index) => (this.weekday, IndexInMonth) = (weekday, index);

    public int IndexInMonth { get; }

    /// <summary>
    /// Valid positions stay below 16, so valid pairs cannot share a key: weekday 1 at position 2
    /// gives 18.
    /// </summary>
    private protected override long Key => weekday.Value * 16 + IndexInMonth;

    private protected override string TypeName => "weekday_indexed";

    private protected override bool IsOrdered => false;

    [Py(Doc = "Returns the weekday.")]
    public Weekday Weekday() => weekday;

    [Py(Doc = "Returns the position in the month, starting at 1.")]
    public int Index() => IndexInMonth;

    /// <summary>
    /// Position 5 passes although many months lack it. That can be decided only with a year and a
    /// month, as YearMonthWeekday does.
    /// </summary>
    public override bool Ok() => weekday.Ok() && IndexInMonth is >= 1 and <= 5;

    private protected override string Describe() => $"{weekday}[{IndexInMonth}]";
}

[PyType("chrono.weekday_last", Doc = "The last occurrence of a weekday in a month.")]
public sealed partial class WeekdayLast : CalendarValue
{
    readonly Weekday weekday;

    [Py]
    public WeekdayLast(Weekday weekday) => this.weekday = weekday;

    private protected override long Key => weekday.Value;

    private protected override string TypeName => "weekday_last";

    private protected override bool IsOrdered => false;

    [Py(Doc = "Returns the weekday.")]
    public Weekday Weekday() => weekday;

    public override bool Ok() => weekday.Ok();

    private protected override string Describe() => $"{weekday}[last]";
}
