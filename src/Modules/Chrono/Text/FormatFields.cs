namespace Modules.Chrono;

/// <summary>
/// The values that the flags of a format string can use, such as the year. A flag whose value is missing causes an exception.
/// </summary>
sealed record FormatFields
{
    public long? Year { get; init; }
    public int? Month { get; init; }
    public int? Day { get; init; }
    public int? Weekday { get; init; }

    /// <summary>Gets the number of days since 1970-01-01.</summary>
    public long? Days { get; init; }

    /// <summary>Gets the time of day, or an entire duration.</summary>
    public Duration? Time { get; init; }

    /// <summary>Gets whether the time is a duration, which can be negative or longer than a day.</summary>
    public bool IsDuration { get; init; }

    public string? ZoneName { get; init; }

    /// <summary>Gets the offset from UTC.</summary>
    public Duration? Offset { get; init; }

    public static FormatFields From(Duration duration) => new() { Time = duration, IsDuration = true };

    public static FormatFields From(TimePoint point)
    {
        if (point.Clock > ClockKind.Local)
            return From(point.SinceEpoch);
        FormatFields fields = FromDays(point.SinceEpoch.ConvertTo(Unit.Days, Rounding.Floor).Count()) with
        {
            Time = point.SinceMidnight(),
        };
        return point.Clock == ClockKind.Local ? fields : fields with { ZoneName = "UTC", Offset = default(Duration) };
    }

    public static FormatFields From(ZonedTime time) =>
        From(time.GetLocalTime()) with
        {
            ZoneName = time.Period.Abbreviation,
            Offset = time.Period.Offset,
        };

    public static FormatFields From(CalendarValue value)
    {
        if (!value.Ok())
            throw new ArgumentException($"Cannot perform this operation on invalid date: {value}");
        return value switch
        {
            FullDate date => FromDays(date.ToDays()) with { Time = default(Duration) },
            Year year => new() { Year = year.Value },
            Month month => new() { Month = month.Value },
            Day day => new() { Day = day.Value },
            Weekday weekday => new() { Weekday = weekday.Value },
            YearMonth date => new() { Year = date.Year().Value, Month = date.Month().Value },
            MonthDay date => new() { Month = date.Month().Value, Day = date.Day().Value },
            _ => throw new ArgumentException($"{value} cannot be formatted."),
        };
    }

    static FormatFields FromDays(long days)
    {
        var (year, month, day) = CivilCalendar.FromDays(days);
        return new()
        {
            Year = year,
            Month = month,
            Day = day,
            Weekday = CivilCalendar.GetWeekday(days),
            Days = days,
        };
    }
}
