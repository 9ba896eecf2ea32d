namespace Sdk.Desktop;

/// <summary>The type of a notification's schedule.</summary>
enum ScheduleType
{
    Delay,
    Interval,
    Date,
    Daily,
    Weekly,
    Monthly,
}

/// <summary>A scheduled notification as it is stored in the profile. The field names are those of the request.</summary>
sealed class ScheduledNotification
{
    /// <summary>
    /// The maximum number of days between two dates of a schedule. From one fifth Sunday of a month to the next, it can be 17
    /// weeks.
    /// </summary>
    const int MaxGapDays = 20 * 7;
    const long MaxInterval = 100L * 366 * 24 * 60 * 60;

    public string identifier = "";
    public string title = "";
    public string subTitle = "";
    public string body = "";

    public ScheduleType rhythm;

    /// <summary>The delay or the repeat interval of the notification in seconds.</summary>
    public long timeInterval;
    public int year;
    public int month;
    public int day;
    public int hour;
    public int minute;
    public int second;

    /// <summary>
    /// The day of the week, from 1 (Sunday) to 7. For monthly schedules, <see cref="week"/> is the occurrence of this day in the
    /// month, starting with 1.
    /// </summary>
    public int weekday;
    public int week;

    /// <summary>The next time at which the notification is shown, in milliseconds since 1970.</summary>
    public long due;

    /// <summary>Calculates the first time of the schedule. Returns false if there is none.</summary>
    public bool ScheduleFirst(DateTimeOffset now, TimeZoneInfo zone)
    {
        due = now.ToUnixTimeMilliseconds();
        return rhythm switch
        {
            ScheduleType.Delay or ScheduleType.Interval => timeInterval is >= 1 and <= MaxInterval
                && TrySetDueTime(now.AddSeconds(timeInterval)),
            ScheduleType.Date => TrySetDueTime(GetDate() is { } date ? GetTimeOn(date, zone) : null, now),
            _ => ScheduleNext(now, zone),
        };
    }

    /// <summary>
    /// Limits the time until the notification is shown to its delay or interval. The time can be longer if the clock was set
    /// back.
    /// </summary>
    public void LimitDueTime(DateTimeOffset now)
    {
        if (rhythm is ScheduleType.Delay or ScheduleType.Interval)
            due = Math.Min(due, now.ToUnixTimeMilliseconds() + timeInterval * 1000);
    }

    /// <summary>Calculates the next time after the notification was shown or missed. Returns false if there is none.</summary>
    public bool ScheduleNext(DateTimeOffset now, TimeZoneInfo zone)
    {
        if (rhythm is ScheduleType.Delay or ScheduleType.Date)
            return false;
        if (rhythm == ScheduleType.Interval)
        {
            long interval = timeInterval * 1000;
            due += ((now.ToUnixTimeMilliseconds() - due) / interval + 1) * interval;
            return true;
        }
        DateTime today = TimeZoneInfo.ConvertTime(now, zone).Date;
        for (int days = 0; days <= MaxGapDays; days++)
            if (OccursOn(today.AddDays(days)) && TrySetDueTime(GetTimeOn(today.AddDays(days), zone), now))
                return true;
        return false;
    }

    bool TrySetDueTime(DateTimeOffset? time, DateTimeOffset now = default)
    {
        if (time is not { } next || next <= now)
            return false;
        due = next.ToUnixTimeMilliseconds();
        return true;
    }

    DateTime? GetDate() =>
        year is >= 1970 and < 9999 && month is >= 1 and <= 12 && day >= 1 && day <= DateTime.DaysInMonth(year, month)
            ? new(year, month, day)
            : null;

    bool OccursOn(DateTime date) =>
        rhythm switch
        {
            ScheduleType.Daily => true,
            ScheduleType.Monthly when day > 0 => date.Day == day,
            ScheduleType.Monthly => IsWeekday(date) && (date.Day - 1) / 7 + 1 == week,
            _ => IsWeekday(date),
        };

    bool IsWeekday(DateTime date) => (int)date.DayOfWeek + 1 == weekday;

    /// <summary>
    /// Returns the notification's time on a date, or null if the time is not valid. A time that daylight saving time skips is
    /// moved by one hour; a time that occurs twice is used once.
    /// </summary>
    DateTimeOffset? GetTimeOn(DateTime date, TimeZoneInfo zone)
    {
        if (hour is < 0 or > 23 || minute is < 0 or > 59 || second is < 0 or > 59)
            return null;
        DateTime time = date.Add(new(hour, minute, second));
        if (zone.IsInvalidTime(time))
            time = time.AddHours(1);
        return new(TimeZoneInfo.ConvertTimeToUtc(time, zone));
    }
}
