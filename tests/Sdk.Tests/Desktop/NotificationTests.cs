using QSDK;
using Sdk.Desktop;

namespace SdkTests.Desktop;

public sealed class NotificationTests : PlatformTest
{
    static readonly TimeZoneInfo berlin = TimeZoneInfo.FindSystemTimeZoneById("Europe/Berlin");

    readonly PushService push;

    public NotificationTests() => push = new();

    /// <summary>
    /// Rhythm, "year-month-day week weekday hour:minute", the current time, and the next three times, all in Berlin.
    /// </summary>
    [Theory]
    [InlineData(nameof(Rhythm.AtADate), "2027-2-28 0 0 7:30", "2026-12-30 16:00", "2027-02-28 07:30")]
    [InlineData(nameof(Rhythm.AtADate), "2027-2-29 0 0 7:30", "2026-12-30 16:00", "")]
    [InlineData(nameof(Rhythm.AtADate), "2026-12-30 0 0 15:59", "2026-12-30 16:00", "")]
    [InlineData(
        nameof(Rhythm.Daily),
        "0-0-0 0 0 16:00",
        "2026-12-30 16:00",
        "2026-12-31 16:00, 2027-01-01 16:00, 2027-01-02 16:00"
    )]
    [InlineData(nameof(Rhythm.Daily), "0-0-0 0 0 24:00", "2026-12-30 16:00", "")]
    // The start of summer time skips the hour after 02:00. The end of summer time repeats it.
    [InlineData(
        nameof(Rhythm.Daily),
        "0-0-0 0 0 2:30",
        "2027-03-27 12:00",
        "2027-03-28 03:30, 2027-03-29 02:30, 2027-03-30 02:30"
    )]
    [InlineData(
        nameof(Rhythm.Daily),
        "0-0-0 0 0 2:30",
        "2027-10-30 12:00",
        "2027-10-31 02:30, 2027-11-01 02:30, 2027-11-02 02:30"
    )]
    [InlineData(
        nameof(Rhythm.Weekly),
        "0-0-0 0 1 8:00",
        "2026-12-30 16:00",
        "2027-01-03 08:00, 2027-01-10 08:00, 2027-01-17 08:00"
    )]
    [InlineData(nameof(Rhythm.Weekly), "0-0-0 0 8 8:00", "2026-12-30 16:00", "")]
    [InlineData(
        nameof(Rhythm.Monthly),
        "0-0-31 0 0 8:00",
        "2027-01-31 08:00",
        "2027-03-31 08:00, 2027-05-31 08:00, 2027-07-31 08:00"
    )]
    [InlineData(
        nameof(Rhythm.Monthly),
        "0-0-0 1 1 8:00",
        "2026-12-30 16:00",
        "2027-01-03 08:00, 2027-02-07 08:00, 2027-03-07 08:00"
    )]
    [InlineData(
        nameof(Rhythm.Monthly),
        "0-0-0 5 7 8:00",
        "2026-12-30 16:00",
        "2027-01-30 08:00, 2027-05-29 08:00, 2027-07-31 08:00"
    )]
    public void TimesGoByTheCalendar(string rhythm, string rule, string now, string expected)
    {
        int[] numbers = [.. rule.Split('-', ' ', ':').Select(int.Parse)];
        var notification = new PlannedNotification
        {
            rhythm = Enum.Parse<Rhythm>(rhythm),
            year = numbers[0],
            month = numbers[1],
            day = numbers[2],
            week = numbers[3],
            weekday = numbers[4],
            hour = numbers[5],
            minute = numbers[6],
        };
        var time = new DateTimeOffset(TimeZoneInfo.ConvertTimeToUtc(DateTime.Parse(now), berlin));
        var times = new List<string>();
        for (bool isLeft = notification.Begin(time, berlin); isLeft && times.Count < 3; isLeft = notification.GoOn(time, berlin))
        {
            time = DateTimeOffset.FromUnixTimeMilliseconds(notification.due);
            times.Add($"{TimeZoneInfo.ConvertTime(time, berlin):yyyy-MM-dd HH:mm}");
        }
        Assert.Equal(expected, string.Join(", ", times));
    }

    [Fact]
    public void ANotificationComesWhenItsTimeHasCome()
    {
        using (NotificationDesk desk = TestDesktop.ShowNotifications())
            ShowsWhatIsPlanned(desk);
        // Another notification may have been on its way when the notification server stopped.
        FramesUntil(() => !push.AreNotificationEnabled());
        Assert.All(TakeProblems(), problem => Assert.Contains("Cannot show a notification", problem));
    }

    void ShowsWhatIsPlanned(NotificationDesk desk)
    {
        FramesUntil(push.AreNotificationEnabled);
        // Notification b is removed in the frame in which it is scheduled, while a is still being processed.
        Assert.Equal((0, "a"), Plan("a", 1));
        push.SendNotification(RepeatNotification.CreateIntervalRepeat(Content("b"), 1, true), null);
        push.SendNotification(RepeatNotification.CreateIntervalRepeat(Content("c"), 1, true), null);
        push.RemoveNotification("b");
        Assert.NotEqual("", Plan("", 3600).Name);
        Assert.Equal(ErrorCode.PushIntervalTimeError, Plan("d", 0).Error);
        FramesUntil(() => desk.Shown.Count(text => text == "c: &lt;b&gt; \"$(x)\"") > 1);
        Assert.Single(desk.Shown, text => text.StartsWith("a:"));
        Assert.DoesNotContain(desk.Shown, text => text.StartsWith("b:"));
        push.RemoveAllNotification();
        FramesUntil(() => Platform.Profile.Data.notifications.Count == 0);
    }

    [Fact]
    public void WhatWasMissedIsDropped()
    {
        Assert.False(push.AreNotificationEnabled());
        Assert.Equal(ErrorCode.PushUnsupportedError, Plan("a", 5).Error);
        long now = DateTimeOffset.UtcNow.ToUnixTimeMilliseconds();
        PlannedNotification Past(string name, Rhythm rhythm) =>
            new()
            {
                identifier = name,
                rhythm = rhythm,
                timeInterval = 3600,
                due = now - 1000,
            };
        Platform.Profile.Change(data =>
        {
            data.notifications = [Past("once", Rhythm.AfterATime), Past("hourly", Rhythm.EveryTime)];
            return true;
        });
        Restart();
        FramesUntil(() => Platform.Profile.Data.notifications.Count == 1);
        PlannedNotification left = Assert.Single(Platform.Profile.Data.notifications);
        Assert.Equal(("hourly", now - 1000 + 3600 * 1000), (left.identifier, left.due));
    }

    [Fact]
    public void AClockThatIsSetBackKeepsNoNotificationWaiting()
    {
        DateTimeOffset now = DateTimeOffset.UtcNow;
        var notification = new PlannedNotification { rhythm = Rhythm.AfterATime, timeInterval = 600 };
        notification.Begin(now, berlin);
        foreach (var (later, left) in new[] { (60, 540), (-3600, 600), (-3500, 500) })
        {
            notification.KeepUpWith(now.AddSeconds(later));
            Assert.Equal(now.AddSeconds(later + left).ToUnixTimeMilliseconds(), notification.due);
        }
    }

    [Fact]
    public void WhatIsNoNotificationIsRefusedAtOnce()
    {
        var answers = new List<string>();
        void Answer(Result result, string? identifier) => answers.Add($"{result.Error} {identifier ?? "none"}");
        push.SendNotification(null, Answer);
        push.SendNotification(RepeatNotification.CreateDailyRepeat(null, new(8, 0, 0)), Answer);
        push.SendNotification(RepeatNotification.CreateDailyRepeat(Content("a"), null!), Answer);
        push.SendNotification(OneTimeNotification.CreateOncePush(Content("b"), null!, new(8, 0, 0)), Answer);
        push.SendNotification(RepeatNotification.CreateDailyRepeat(new("", "") { UserInfo = "{" }, new(8, 0, 0)), Answer);
        Assert.Equal(["-150001 ", "-150001 none", "-150001 none", "-150001 none", "-159901 "], answers);
        while (!TakeProblem().Contains("Convert to JsonData Error")) { }
    }

    static PushContent Content(string name) => new(name, "<b> \"$(x)\"") { Identifier = name };

    (int Error, string? Name) Plan(string name, int seconds) =>
        Ask<(int, string?)>(answer =>
            push.SendNotification(
                RepeatNotification.CreateIntervalRepeat(Content(name), seconds, false),
                (result, identifier) => answer((result.Error, identifier))
            )
        );
}
