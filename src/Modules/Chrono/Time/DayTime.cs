using System.Globalization;
using Interpreter.Binding;

namespace Modules.Chrono;

[PyType("chrono.hh_mm_ss", Doc = "A duration in hours, minutes, seconds and what is left.")]
public sealed partial class DayTime
{
    readonly Duration whole;

    [Py]
    public DayTime(AnyDuration duration) => whole = duration;

    Duration Size => IsNegative() ? -whole : whole;

    [Py(Doc = "Whether it is less than nothing.")]
    public bool IsNegative() => whole < default(Duration);

    [Py(Doc = "The whole hours.")]
    public Duration Hours() => Size.In(Unit.Hours, Rounding.Floor);

    [Py(Doc = "The whole minutes beyond the hours.")]
    public Duration Minutes() => (Size % new Duration(1, Unit.Hours)).In(Unit.Minutes, Rounding.Floor);

    [Py(Doc = "The whole seconds beyond the minutes.")]
    public Duration Seconds() => (Size % new Duration(1, Unit.Minutes)).In(Unit.Seconds, Rounding.Floor);

    /// <summary>Returns the fraction of a second, in the unit of the duration.</summary>
    [Py(Doc = "What is left beyond the seconds.")]
    public Duration Subseconds() => Size % new Duration(1, Unit.Seconds);

    [Py(Doc = "All of it as one duration.")]
    public Duration ToDuration() => whole;

    /// <summary>Returns the seconds with as many decimals as the unit of the duration can represent.</summary>
    public string DescribeSeconds()
    {
        string seconds = Seconds().Count().ToString("00", CultureInfo.InvariantCulture);
        int digits = 0;
        for (long length = whole.Unit.Length; length < Unit.Seconds.Length; length *= 10)
            digits++;
        return digits == 0
            ? seconds
            : $"{seconds}.{Subseconds().Count().ToString(CultureInfo.InvariantCulture).PadLeft(digits, '0')}";
    }

    [Py("__str__")]
    public override string ToString() => TimeFormatter.Format("%T", FormatFields.Of(whole));

    [Py("__repr__")]
    string ToRepr() => Texts.Repr("hh_mm_ss", ToString());
}
