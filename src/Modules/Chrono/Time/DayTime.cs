using System.Globalization;
using Interpreter.Binding;

namespace Modules.Chrono;

[PyType("chrono.hh_mm_ss", Doc = "A duration in hours, minutes, seconds and a fraction of a second.")]
public sealed partial class DayTime
{
    readonly Duration duration;

    [Py]
    public DayTime(AnyDuration duration) => this.duration = duration;

    Duration AbsoluteDuration => IsNegative() ? -duration : duration;

    [Py(Doc = "Returns whether the duration is negative.")]
    public bool IsNegative() => duration < default(Duration);

    [Py(Doc = "Returns the number of whole hours.")]
    public Duration Hours() => AbsoluteDuration.ConvertTo(Unit.Hours, Rounding.Floor);

    [Py(Doc = "Returns the number of whole minutes after the hours.")]
    public Duration Minutes() => (AbsoluteDuration % new Duration(1, Unit.Hours)).ConvertTo(Unit.Minutes, Rounding.Floor);

    [Py(Doc = "Returns the number of whole seconds after the minutes.")]
    public Duration Seconds() => (AbsoluteDuration % new Duration(1, Unit.Minutes)).ConvertTo(Unit.Seconds, Rounding.Floor);

    /// <summary>
    /// Returns the fraction of a second in the unit of the duration, or 0 if this unit is a second or longer.
    /// </summary>
    [Py(Doc = "Returns the fraction of a second after the seconds.")]
    public Duration Subseconds() => AbsoluteDuration % new Duration(1, Unit.Seconds);

    [Py(Doc = "Returns the complete duration.")]
    public Duration ToDuration() => duration;

    /// <summary>Returns the seconds with as many decimals as the unit of the duration can represent.</summary>
    public string FormatSeconds()
    {
        string seconds = Seconds().Count().ToString("00", CultureInfo.InvariantCulture);
        int decimals = 0;
        for (long unitLength = duration.Unit.Length; unitLength < Unit.Seconds.Length; unitLength *= 10)
            decimals++;
        return decimals == 0
            ? seconds
            : $"{seconds}.{Subseconds().Count().ToString(CultureInfo.InvariantCulture).PadLeft(decimals, '0')}";
    }

    [Py("__str__")]
    public override string ToString() => TimeFormatter.Format("%T", FormatFields.From(duration));

    [Py("__repr__")]
    string ToRepr() => DateTimeText.FormatRepr("hh_mm_ss", ToString());
}
