/*
 * Checks when notifications fall due, how they reach the desktop, and what happens to missed or
 * invalid ones. The calendar and clock tests call ScheduledNotification directly with times they
 * choose, so they need no waiting. The others go through PushService, which keeps pending
 * notifications in Platform.Profile and processes them while frames run. Notifications can be
 * scheduled only after the service has found a notification server, so the order of starting the
 * server, waiting and sending matters.
 */
using QSDK;
using Sdk.Desktop;

namespace SdkTests.Desktop;

public sealed class NotificationTests : PlatformTest
{
    /// <summary>
    /// A fixed zone keeps the expected times independent of the zone of the computer that runs the
    /// tests.
    /// </summary>
    static readonly TimeZoneInfo berlin = TimeZoneInfo.FindSystemTimeZoneById("Europe/Berlin");

    readonly PushService push;

    public NotificationTests() => push = new();

    /// <summary>
    /// Each case consists of the schedule type, the schedule as "year-month-day week weekday hour:minute", the current time, and
    /// the next times, up to three. All times are those of Berlin.
    /// </summary>
    [Theory]
    [InlineData(nameof(ScheduleType.Date), "2027-2-28 0 0 7:30", "2026-12-30 16:00", "2027-02-28 07:30")]
    [InlineData(nameof(ScheduleType.Date), "2027-2-29 0 0 7:30", "2026-12-30 16:00", "")]
    [InlineData(nameof(ScheduleType.Date), "2026-12-30 0 0 15:59", "2026-12-30 16:00", "")]
    [InlineData(
        nameof(ScheduleType.Daily),
        "0-0-0 0 0 16:00",
        "2026-12-30 16:00",
        "2026-12-31 16:00, 2027-01-01 16:00, 2027-01-02 16:00"
    )]
    [InlineData(nameof(ScheduleType.Daily), "0-0-0 0 0 24:00", "2026-12-30 16:00", "")]
    // The start of summer time skips the hour after 02:00. The end of summer time repeats it.
    [InlineData(
        nameof(ScheduleType.Daily),
        "0-0-0 0 0 2:30",
        "2027-03-27 12:00",
        "2027-03-28 03:30, 2027-03-29 02:30, 2027-03-30 02:30"
    )]
    [InlineData(
        nameof(ScheduleType.Daily),
        "0-0-0 0 0 2:30",
        "2027-10-30 12:00",
        "2027-10-31 02:30, 2027-11-01 02:30, 2027-11-02 02:30"
    )]
    [InlineData(
        nameof(ScheduleType.Weekly),
        "0-0-0 0 1 8:00",
        "2026-12-30 16:00",
        "2027-01-03 08:00, 2027-01-10 08:00, 2027-01-17 08:00"
    )]
    [InlineData(nameof(ScheduleType.Weekly), "0-0-0 0 8 8:00", "2026-12-30 16:00", "")]
    [InlineData(
        nameof(ScheduleType.Monthly),
        "0-0-31 0 0 8:00",
        "2027-01-31 08:00",
        "2027-03-31 08:00, 2027-05-31 08:00, 2027-07-31 08:00"
    )]
    [InlineData(
        nameof(ScheduleType.Monthly),
        "0-0-0 1 1 8:00",
        "2026-12-30 16:00",
        "2027-01-03 08:00, 2027-02-07 08:00, 2027-03-07 08:00"
    )]
    [InlineData(
        nameof(ScheduleType.Monthly),
        "0-0-0 5 7 8:00",
        "2026-12-30 16:00",
        "2027-01-30 08:00, 2027-05-29 08:00, 2027-07-31 08:00"
    )]
    public void NotificationTimesFollowCalendar(string scheduleType, string rule, string now, string expected)
    {
        // The three separators yield seven numbers in a fixed order: "2027-2-28 0 0 7:30" becomes
        // 2027, 2, 28, 0, 0, 7, 30. Zero stands for a part that the schedule type does not use.
        int[] values = [.. rule.Split('-', ' ', ':').Select(int.Parse)];
        // Weekdays count from 1 for Sunday to 7 for Saturday, so 8 never falls due. Week 5 with
        // weekday 7 means a fifth Saturday, and months without one are skipped: after 2027-01-30
        // comes 2027-05-29.
        var notification = new ScheduledNotification
        {
            rhythm = Enum.Parse<ScheduleType>(scheduleType),
            year = values[0],
            month = values[1],
            day = values[2],
            week = values[3],
            weekday = values[4],
            hour = values[5],
            minute = values[6],
        };
        // The parsed time has no zone and is read as Berlin time, so 2026-12-30 16:00 becomes
        // 15:00 UTC.
        var time = new DateTimeOffset(TimeZoneInfo.ConvertTimeToUtc(DateTime.Parse(now), berlin));
        var times = new List<string>();
        // Either method returns false when no further time exists, which leaves the text empty for
        // an impossible date. Repeating schedules would go on without end, hence the limit of
        // three.
        for (
            bool hasNext = notification.ScheduleFirst(time, berlin);
            hasNext && times.Count < 3;
            hasNext = notification.ScheduleNext(time, berlin)
        )
        {
            // The due time becomes the current time of the next search. A schedule must therefore
            // find a time strictly later than the given one, or the loop would repeat the same
            // result. The daily 16:00 case shows this: asked at 16:00, it starts on the following
            // day.
            time = DateTimeOffset.FromUnixTimeMilliseconds(notification.due);
            times.Add($"{TimeZoneInfo.ConvertTime(time, berlin):yyyy-MM-dd HH:mm}");
        }
        Assert.Equal(expected, string.Join(", ", times));
    }

    [Fact]
    public void NotificationIsShownAtScheduledTime()
    {
        // Leaving the block stops the server, after which the service has to notice that
        // notifications are no longer enabled.
        using (NotificationServer server = TestDesktop.StartNotificationServer())
            CheckScheduledNotifications(server);
        // Another notification may have been on its way when the notification server stopped.
        RunFramesUntil(() => !push.AreNotificationEnabled());
        Assert.All(TakeProblems(), problem => Assert.Contains("Cannot show a notification", problem));
    }

    void CheckScheduledNotifications(NotificationServer server)
    {
        // Scheduling before this point would fail with PushUnsupportedError, as it does without a
        // server.
        RunFramesUntil(push.AreNotificationEnabled);
        // Notification b is removed in the frame in which it is scheduled, while a is still being processed.
        Assert.Equal((0, "a"), Schedule("a", 1));
        push.SendNotification(RepeatNotification.CreateIntervalRepeat(CreateContent("b"), 1, true), null);
        push.SendNotification(RepeatNotification.CreateIntervalRepeat(CreateContent("c"), 1, true), null);
        push.RemoveNotification("b");
        // An empty name makes the service supply an identifier. The hour's delay keeps this
        // notification pending until everything is removed below.
        Assert.NotEqual("", Schedule("", 3600).Name);
        Assert.Equal(ErrorCode.PushIntervalTimeError, Schedule("d", 0).Error);
        // Seeing c twice proves that it repeats, and gives a and b time to appear wrongly before
        // the next two checks. The angle brackets must arrive escaped, while the quotes and the
        // dollar sign stay as they are.
        RunFramesUntil(() => server.Notifications.Count(text => text == "c: &lt;b&gt; \"$(x)\"") > 1);
        Assert.Single(server.Notifications, text => text.StartsWith("a:"));
        Assert.DoesNotContain(server.Notifications, text => text.StartsWith("b:"));
        push.RemoveAllNotification();
        RunFramesUntil(() => Platform.Profile.Data.notifications.Count == 0);
    }

    [Fact]
    public void MissedNotificationIsDropped()
    {
        // No notification server has been started in this test.
        Assert.False(push.AreNotificationEnabled());
        Assert.Equal(ErrorCode.PushUnsupportedError, Schedule("a", 5).Error);
        long now = DateTimeOffset.UtcNow.ToUnixTimeMilliseconds();
        ScheduledNotification CreateOverdue(string name, ScheduleType scheduleType) =>
            new()
            {
                identifier = name,
                rhythm = scheduleType,
                timeInterval = 3600,
                due = now - 1000,
            };
        // Both entries are written straight to the profile, one second overdue, since scheduling
        // is refused without a server.
        Platform.Profile.Change(data =>
        {
            data.notifications = [CreateOverdue("once", ScheduleType.Delay), CreateOverdue("hourly", ScheduleType.Interval)];
            return true;
        });
        Restart();
        RunFramesUntil(() => Platform.Profile.Data.notifications.Count == 1);
        ScheduledNotification remaining = Assert.Single(Platform.Profile.Data.notifications);
        // The next time is counted from the missed one and not from the restart, so the hourly
        // rhythm is kept: 1 second ago plus 3600 seconds.
        Assert.Equal(("hourly", now - 1000 + 3600 * 1000), (remaining.identifier, remaining.due));
    }

    [Fact]
    public void ClockChangeDoesNotDelayNotification()
    {
        DateTimeOffset now = DateTimeOffset.UtcNow;
        var notification = new ScheduledNotification { rhythm = ScheduleType.Delay, timeInterval = 600 };
        notification.ScheduleFirst(now, berlin);
        // The steps build on each other. The due time starts at now + 600 s. At +60 s it is
        // unchanged and 540 s remain. When the clock goes back to -3600 s, it is pulled in to
        // -3000 s, so that no more than the full 600 s remain. At -3500 s it stays there, leaving
        // 500 s.
        foreach (var (offset, remainingSeconds) in new[] { (60, 540), (-3600, 600), (-3500, 500) })
        {
            notification.LimitDueTime(now.AddSeconds(offset));
            Assert.Equal(now.AddSeconds(offset + remainingSeconds).ToUnixTimeMilliseconds(), notification.due);
        }
    }

    [Fact]
    public void InvalidNotificationIsRejectedImmediately()
    {
        var results = new List<string>();
        // Writes "none" for a null identifier, which keeps it apart from an empty one.
        void RecordResult(Result result, string? identifier) => results.Add($"{result.Error} {identifier ?? "none"}");
        push.SendNotification(null, RecordResult);
        push.SendNotification(RepeatNotification.CreateDailyRepeat(null, new(8, 0, 0)), RecordResult);
        push.SendNotification(RepeatNotification.CreateDailyRepeat(CreateContent("a"), null!), RecordResult);
        push.SendNotification(OneTimeNotification.CreateOncePush(CreateContent("b"), null!, new(8, 0, 0)), RecordResult);
        push.SendNotification(RepeatNotification.CreateDailyRepeat(new("", "") { UserInfo = "{" }, new(8, 0, 0)), RecordResult);
        // No frames have been run, so each callback must have been called within SendNotification.
        Assert.Equal(["-150001 ", "-150001 none", "-150001 none", "-150001 none", "-159901 "], results);
        // Takes problems one by one until the one about the unreadable UserInfo, passing over
        // those recorded before it.
        while (!TakeProblem().Contains("Convert to JsonData Error")) { }
    }

    /// <summary>
    /// The text holds markup and shell characters, which have to reach the notification server as
    /// plain text.
    /// </summary>
    static PushContent CreateContent(string name) => new(name, "<b> \"$(x)\"") { Identifier = name };

    (int Error, string? Name) Schedule(string name, int seconds) =>
        WaitForResult<(int, string?)>(complete =>
            push.SendNotification(
                RepeatNotification.CreateIntervalRepeat(CreateContent(name), seconds, false),
                (result, identifier) => complete((result.Error, identifier))
            )
        );
}
