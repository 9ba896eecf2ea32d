using Engine;

namespace QSDK;

public enum RepeatType
{
    Once,
    Daily,
    Weekly,
    WeekDayOfMonth,
    DayOfMonth,
}

/// <summary>The text and the ID of a notification.</summary>
[ScriptApi]
public sealed class PushContent(string? title, string? content)
{
    public string? Title = title;
    public string? Content = content;
    public string? SubTitle;

    /// <summary>
    /// The ID with which the notification can be removed. A new notification replaces an existing one with the same ID. If the ID
    /// is null, one is generated.
    /// </summary>
    public string? Identifier;

    /// <summary>Additional information as JSON text, or null. On a desktop, it is only checked and not used.</summary>
    public string? UserInfo;
}

[ScriptApi]
public sealed class PushTime(int hour, int minute, int second)
{
    public int Hour = hour;
    public int Minute = minute;
    public int Second = second;
}

[ScriptApi]
public sealed class PushDate(int year, int month, int day)
{
    public int Year = year;
    public int Month = month;
    public int Day = day;

    /// <summary>Creates a date that repeats on a day of every month.</summary>
    public PushDate(int day)
        : this(0, 0, day) { }
}

/// <summary>The calendar schedule of a notification.</summary>
public sealed class PushClock(RepeatType type, PushTime time)
{
    public RepeatType Type = type;
    public PushTime Time = time;
    public PushDate? Date;

    /// <summary>The day of the week, from 1 (Sunday) to 7.</summary>
    public int Weekday;

    /// <summary>The occurrence of the weekday in the month: 1 for the first, 2 for the second, and so on.</summary>
    public int Week;
}

/// <summary>A notification for the player, which is also shown while the game window is not visible.</summary>
[ScriptApi]
public class Notification
{
    /// <summary>The calendar schedule, or null if the notification is shown after <see cref="TimeInterval"/>.</summary>
    [NoVAzaviz]
    public PushClock? Clock;
    public PushContent? Content;

    /// <summary>The delay or the repeat interval of the notification in seconds.</summary>
    public long TimeInterval;
    public bool IsRepeat;

    private protected Notification(PushContent? content, PushClock? clock)
    {
        if (content is null)
            GLog.LogError("PushContent is null.");
        (Content, Clock) = (content, clock);
    }
}

/// <summary>A notification that is shown once, on a date.</summary>
[ScriptApi]
public sealed class OneTimeNotification : Notification
{
    OneTimeNotification(PushContent? content, PushClock clock)
        : base(content, clock) { }

    public static OneTimeNotification CreateOncePush(PushContent? content, PushDate date, PushTime time) =>
        new(content, new(RepeatType.Once, time) { Date = date });
}

/// <summary>A notification that is repeated, or shown after a delay.</summary>
[ScriptApi]
public sealed class RepeatNotification : Notification
{
    RepeatNotification(PushContent? content, PushClock? clock)
        : base(content, clock) { }

    /// <param name="timeInterval">The delay or the repeat interval of the notification in seconds.</param>
    /// <param name="isRepeat">Whether the notification is repeated.</param>
    public static RepeatNotification CreateIntervalRepeat(PushContent? content, long timeInterval, bool isRepeat) =>
        new(content, null) { TimeInterval = timeInterval, IsRepeat = isRepeat };

    public static RepeatNotification CreateDailyRepeat(PushContent? content, PushTime time) =>
        new(content, new(RepeatType.Daily, time));

    /// <param name="weekday">The day of the week, from 1 (Sunday) to 7.</param>
    public static RepeatNotification CreateWeeklyRepeat(PushContent? content, int weekday, PushTime time) =>
        new(content, new(RepeatType.Weekly, time) { Weekday = weekday });

    /// <summary>
    /// Creates a notification for a weekday of every month, for example the first Sunday. Months without such a day are skipped.
    /// </summary>
    public static RepeatNotification CreateMonthlyRepeat(PushContent? content, int week, int weekday, PushTime time) =>
        new(content, new(RepeatType.WeekDayOfMonth, time) { Weekday = weekday, Week = week });

    /// <summary>Creates a notification for a day of every month. Months without this day are skipped.</summary>
    public static RepeatNotification CreateMonthlyRepeat(PushContent? content, int day, PushTime time) =>
        new(content, new(RepeatType.DayOfMonth, time) { Date = new(day) });
}
