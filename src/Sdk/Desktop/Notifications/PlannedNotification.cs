namespace Sdk.Desktop;

enum Rhythm
{
    AfterATime,
    EveryTime,
    AtADate,
    Daily,
    Weekly,
    Monthly,
}

/// <summary>A notification as the game has planned it, and as it is stored. The names are those of the request.</summary>
sealed class PlannedNotification
{
    /// <summary>In days. From one fifth Sunday of a month to the next it can be 17 weeks.</summary>
    const int LongestGap = 20 * 7;
    const long LongestInterval = 100L * 366 * 24 * 60 * 60;

    public string identifier = "";
    public string title = "";
    public string subTitle = "";
    public string body = "";

    public Rhythm rhythm;

    /// <summary>In seconds.</summary>
    public long timeInterval;
    public int year;
    public int month;
    public int day;
    public int hour;
    public int minute;
    public int second;

    /// <summary>From 1, Sunday, to 7. With <see cref="week"/> it is the first such day of the month, the second, ...</summary>
    public int weekday;
    public int week;

    /// <summary>When it comes next, in milliseconds since 1970.</summary>
    public long due;

    /// <summary>Looks for the first time; false when there is none to come.</summary>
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

    /// <summary>When the clock was set back, a time that is counted from now on takes no longer for it.</summary>
    public void KeepUpWith(DateTimeOffset now)
    {
        if (rhythm is Rhythm.AfterATime or Rhythm.EveryTime)
            due = Math.Min(due, now.ToUnixTimeMilliseconds() + timeInterval * 1000);
    }

    /// <summary>Looks for the next time after one has come, or was missed; false when that was the last.</summary>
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

    /// <summary>The hour that summer time leaves out counts as the next one; one that comes twice counts once.</summary>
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
