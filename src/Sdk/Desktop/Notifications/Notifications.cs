using System.Text.Json.Nodes;
using Engine;
using QSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.Notifications))]

namespace Sdk.Desktop;

/// <summary>
/// Schedules notifications and shows them when they are due, also while the window is minimized and no frames are drawn. They are
/// stored in the profile. If several clients are running, each notification is shown by one of them. Notifications that become
/// due while no client is running are discarded.
/// </summary>
sealed class Notifications : PlatformService
{
    /// <summary>
    /// The maximum wait before the due times are checked again. The clock may have been changed, and the wait does not count the
    /// time that the computer sleeps.
    /// </summary>
    static readonly TimeSpan longestPause = TimeSpan.FromSeconds(30);

    /// <summary>
    /// The maximum time for which the main thread waits for the bus, which usually responds within a millisecond.
    /// </summary>
    static readonly TimeSpan longestHalt = TimeSpan.FromMilliseconds(50);

    /// <summary>
    /// The maximum time for which the main thread waits for the first response, which includes the time to connect. Many scripts
    /// query only once.
    /// </summary>
    static readonly TimeSpan longestFirstHalt = TimeSpan.FromSeconds(1);

    readonly NotificationBus bus = new();
    readonly Lock asking = new();
    readonly Lock watching = new();
    Task<bool> question = Task.FromResult(false);
    bool? isServed;
    CancellationTokenSource watch = new();

    internal override void Begin()
    {
        if (Platform.Profile.Data.notifications.Count > 0)
            Watch(dropsMissed: true);
    }

    [Answers("registerPush", "enableNotification")]
    void Ignore() { }

    [Answers("areNotificationEnabled")]
    JsonNode AreShown()
    {
        lock (asking)
        {
            // Wait only once for a bus that does not respond. Until it responds, return the last known result.
            if (question.IsCompleted)
            {
                question = Task.Run(bus.IsServed);
                question.Wait(isServed is null ? longestFirstHalt : longestHalt);
            }
            if (question.IsCompleted)
                isServed = question.Result;
            return isServed ??= false;
        }
    }

    [Answers("localPushCountdownOnce")]
    Task<JsonObject> AfterATime(JsonObject param) => Plan(Rhythm.AfterATime, param);

    [Answers("localPushCountdownRepeat")]
    Task<JsonObject> EveryTime(JsonObject param) => Plan(Rhythm.EveryTime, param);

    [Answers("localPushTimingOnce")]
    Task<JsonObject> AtADate(JsonObject param) => Plan(Rhythm.AtADate, param);

    [Answers("localPushTimingRepeatDay")]
    Task<JsonObject> Daily(JsonObject param) => Plan(Rhythm.Daily, param);

    [Answers("localPushTimingRepeatWeek")]
    Task<JsonObject> Weekly(JsonObject param) => Plan(Rhythm.Weekly, param);

    [Answers("localPushTimingRepeatMonth")]
    Task<JsonObject> Monthly(JsonObject param) => Plan(Rhythm.Monthly, param);

    async Task<JsonObject> Plan(Rhythm rhythm, JsonObject param)
    {
        PlannedNotification notification = JsonUtility.FromJson<PlannedNotification>(Json.Write(param));
        notification.rhythm = rhythm;
        if (notification.identifier == "")
            notification.identifier = $"{RandomId.Number()}";
        if (!notification.Begin(DateTimeOffset.UtcNow, TimeZoneInfo.Local))
            throw new Refusal(ErrorCode.PushIntervalTimeError, "The notification time is not valid or in the past.");
        if (!await Task.Run(bus.IsServed))
            throw new Refusal(ErrorCode.PushUnsupportedError, "No notification service is available.");
        await RememberAsync(data =>
        {
            data.notifications.RemoveAll(other => other.identifier == notification.identifier);
            data.notifications.Add(notification);
        });
        Watch();
        return new() { ["identifier"] = notification.identifier };
    }

    [Answers("localPushRemoveIdentifier", InTurn = true)]
    void Remove(JsonObject param)
    {
        string identifier = DataUtils.GetString(param, "identifier");
        Remember(data => data.notifications.RemoveAll(notification => notification.identifier == identifier));
    }

    [Answers("localPushRemoveAllIdentifier", InTurn = true)]
    void RemoveAll() => Remember(data => data.notifications.Clear());

    /// <summary>
    /// Returns the notifications that are due. Repeated notifications are rescheduled, others are removed from the profile.
    /// </summary>
    List<PlannedNotification> TakeDue()
    {
        DateTimeOffset now = DateTimeOffset.UtcNow;
        return Platform.Profile.Change(data =>
        {
            data.notifications.ForEach(notification => notification.KeepUpWith(now));
            var due = data.notifications.FindAll(notification => notification.due <= now.ToUnixTimeMilliseconds());
            data.notifications.RemoveAll(notification =>
                due.Contains(notification) && !notification.GoOn(now, TimeZoneInfo.Local)
            );
            return due;
        });
    }

    /// <summary>Restarts the wait for the next notification.</summary>
    void Watch(bool dropsMissed = false)
    {
        lock (watching)
        {
            watch.Cancel();
            watch = new();
            CancellationToken end = watch.Token;
            _ = Task.Run(() => Watch(dropsMissed, end), CancellationToken.None);
        }
    }

    async Task Watch(bool dropsMissed, CancellationToken end)
    {
        try
        {
            if (dropsMissed)
                TakeDue();
            while (!end.IsCancellationRequested && Platform.Profile.Data.notifications is { Count: > 0 } planned)
            {
                var left = TimeSpan.FromMilliseconds(
                    planned.Min(notification => notification.due) - DateTimeOffset.UtcNow.ToUnixTimeMilliseconds()
                );
                if (left > TimeSpan.Zero)
                    await Task.Delay(left < longestPause ? left : longestPause, end)
                        .ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);
                if (end.IsCancellationRequested)
                    return;
                foreach (PlannedNotification notification in TakeDue())
                    await bus.Show(notification);
            }
        }
        catch (Exception fault)
        {
            LogUtils.E($"Notifications are disabled after an error: {fault}");
        }
    }
}
