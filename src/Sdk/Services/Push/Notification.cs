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

/// <summary>What a notification says.</summary>
[ScriptApi]
public sealed class PushContent(string? title, string? content)
{
    public string? Title = title;
    public string? Content = content;
    public string? SubTitle;

    /// <summary>By this it can be removed. Another notification with the same one takes its place; without one it gets its own.</summary>
    public string? Identifier;

    /// <summary>JSON, or nothing.</summary>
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

    /// <summary>A day of every month.</summary>
    public PushDate(int day)
        : this(0, 0, day) { }
}

/// <summary>When a notification comes, if it goes by the calendar.</summary>
public sealed class PushClock(RepeatType type, PushTime time)
{
    public RepeatType Type = type;
    public PushTime Time = time;
    public PushDate? Date;

    /// <summary>From 1, Sunday, to 7.</summary>
    public int Weekday;

    /// <summary>The first such day of the month, the second, ...</summary>
    public int Week;
}

/// <summary>Something to tell the player at some time, also while the game's window is not to be seen.</summary>
[ScriptApi]
public class Notification
{
    /// <summary>Null when the time is counted from now.</summary>
    [NoVAzaviz]
    public PushClock? Clock;
    public PushContent? Content;

    /// <summary>In seconds.</summary>
    public long TimeInterval;
    public bool IsRepeat;

    private protected Notification(PushContent? content, PushClock? clock)
    {
        if (content is null)
            GLog.LogError("PushContent is null.");
        (Content, Clock) = (content, clock);
    }
}

/// <summary>A notification that comes once, at a date.</summary>
[ScriptApi]
public sealed class OneTimeNotification : Notification
{
    OneTimeNotification(PushContent? content, PushClock clock)
        : base(content, clock) { }

    public static OneTimeNotification CreateOncePush(PushContent? content, PushDate date, PushTime time) =>
        new(content, new(RepeatType.Once, time) { Date = date });
}

/// <summary>A notification that comes again and again, or after a time.</summary>
[ScriptApi]
public sealed class RepeatNotification : Notification
{
    RepeatNotification(PushContent? content, PushClock? clock)
        : base(content, clock) { }

    /// <param name="timeInterval">In seconds.</param>
    /// <param name="isRepeat">Whether it comes more than once.</param>
    public static RepeatNotification CreateIntervalRepeat(PushContent? content, long timeInterval, bool isRepeat) =>
        new(content, null) { TimeInterval = timeInterval, IsRepeat = isRepeat };

    public static RepeatNotification CreateDailyRepeat(PushContent? content, PushTime time) =>
        new(content, new(RepeatType.Daily, time));

    /// <param name="weekday">From 1, Sunday, to 7.</param>
    public static RepeatNotification CreateWeeklyRepeat(PushContent? content, int weekday, PushTime time) =>
        new(content, new(RepeatType.Weekly, time) { Weekday = weekday });

    /// <summary>On the first Sunday of every month, for example. A month without a fifth one is passed over.</summary>
    public static RepeatNotification CreateMonthlyRepeat(PushContent? content, int week, int weekday, PushTime time) =>
        new(content, new(RepeatType.WeekDayOfMonth, time) { Weekday = weekday, Week = week });

    /// <summary>On a day of every month that has it.</summary>
    public static RepeatNotification CreateMonthlyRepeat(PushContent? content, int day, PushTime time) =>
        new(content, new(RepeatType.DayOfMonth, time) { Date = new(day) });
}
