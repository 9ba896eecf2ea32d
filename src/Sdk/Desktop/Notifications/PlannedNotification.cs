namespace Sdk.Desktop;

/// <summary>The type of a notification's schedule.</summary>
enum Rhythm
{
    AfterATime,
    EveryTime,
    AtADate,
    Daily,
    Weekly,
    Monthly,
}

/// <summary>A scheduled notification as it is stored in the profile. The field names are those of the request.</summary>
sealed class PlannedNotification
{
    /// <summary>
    /// The maximum number of days between two dates of a schedule. From one fifth Sunday of a month to the next, it can be 17
    /// weeks.
    /// </summary>
    const int LongestGap = 20 * 7;
    const long LongestInterval = 100L * 366 * 24 * 60 * 60;

    public string identifier = "";
    public string title = "";
    public string subTitle = "";
    public string body = "";

    public Rhythm rhythm;

    /// <summary>The delay or interval in seconds.</summary>
    public long timeInterval;
    public int year;
    public int month;
    public int day;
    public int hour;
    public int minute;
    public int second;

    /// <summary>
    /// The day of the week, from 1 (Sunday) to 7. For monthly schedules, <see cref="week"/> selects the first, second, ... such
    /// day of the month.
    /// </summary>
    public int weekday;
    public int week;

    /// <summary>The next time at which the notification is shown, in milliseconds since 1970.</summary>
    public long due;

    /// <summary>Calculates the first time of the schedule. Returns false if there is none.</summary>
    public bool Begin(DateTimeOffset now, TimeZoneInfo zone)
    {
        due = now.ToUnixTimeMilliseconds();
        return rhythm switch
        {
            Rhythm.AfterATime or Rhythm.EveryTime => timeInterval is >= 1 and <= LongestInterval
                && MoveTo(now.AddSeconds(timeInterval)),
            Rhythm.AtADate => MoveTo(Date() is { } date ? At(date, zone) : null, now),
            _ => GoOn(now, zone),
        };
    }

    /// <summary>Limits the remaining time to the interval, which it can exceed if the clock was set back.</summary>
    public void KeepUpWith(DateTimeOffset now)
    {
        if (rhythm is Rhythm.AfterATime or Rhythm.EveryTime)
            due = Math.Min(due, now.ToUnixTimeMilliseconds() + timeInterval * 1000);
    }

    /// <summary>Calculates the next time after the notification was shown or missed. Returns false if there is none.</summary>
    public bool GoOn(DateTimeOffset now, TimeZoneInfo zone)
    {
        if (rhythm is Rhythm.AfterATime or Rhythm.AtADate)
            return false;
        if (rhythm == Rhythm.EveryTime)
        {
            long interval = timeInterval * 1000;
            due += ((now.ToUnixTimeMilliseconds() - due) / interval + 1) * interval;
            return true;
        }
        DateTime today = TimeZoneInfo.ConvertTime(now, zone).Date;
        for (int days = 0; days <= LongestGap; days++)
            if (FallsOn(today.AddDays(days)) && MoveTo(At(today.AddDays(days), zone), now))
                return true;
        return false;
    }

    bool MoveTo(DateTimeOffset? time, DateTimeOffset now = default)
    {
        if (time is not { } next || next <= now)
            return false;
        due = next.ToUnixTimeMilliseconds();
        return true;
    }

    DateTime? Date() =>
        year is >= 1970 and < 9999 && month is >= 1 and <= 12 && day >= 1 && day <= DateTime.DaysInMonth(year, month)
            ? new(year, month, day)
            : null;

    bool FallsOn(DateTime date) =>
        rhythm switch
        {
            Rhythm.Daily => true,
            Rhythm.Monthly when day > 0 => date.Day == day,
            Rhythm.Monthly => IsWeekday(date) && (date.Day - 1) / 7 + 1 == week,
            _ => IsWeekday(date),
        };

    bool IsWeekday(DateTime date) => (int)date.DayOfWeek + 1 == weekday;

    /// <summary>
    /// Returns the notification's time on a date, or null if the time is not valid. A time that daylight saving time skips is
    /// moved by one hour; a time that occurs twice is used once.
    /// </summary>
    DateTimeOffset? At(DateTime date, TimeZoneInfo zone)
    {
        if (hour is < 0 or > 23 || minute is < 0 or > 59 || second is < 0 or > 59)
            return null;
        DateTime time = date.Add(new(hour, minute, second));
        if (zone.IsInvalidTime(time))
            time = time.AddHours(1);
        return new(TimeZoneInfo.ConvertTimeToUtc(time, zone));
    }
}
