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
    static readonly TimeSpan maxCheckInterval = TimeSpan.FromSeconds(30);

    /// <summary>
    /// The maximum time for which the main thread waits for the bus, which usually responds within a millisecond.
    /// </summary>
    static readonly TimeSpan maxQueryWait = TimeSpan.FromMilliseconds(50);

    /// <summary>
    /// The maximum time for which the main thread waits for the first response, which includes the time to connect. Many scripts
    /// query only once.
    /// </summary>
    static readonly TimeSpan maxFirstQueryWait = TimeSpan.FromSeconds(1);

    readonly NotificationBus bus = new();
    readonly Lock queryLock = new();
    readonly Lock watchLock = new();
    Task<bool> serviceQuery = Task.FromResult(false);
    bool? isServiceAvailable;
    CancellationTokenSource watchCancellation = new();

    internal override void Initialize()
    {
        if (Platform.Profile.Data.notifications.Count > 0)
            RestartWatch(discardMissed: true);
    }

    [Answers("registerPush", "enableNotification")]
    void Ignore() { }

    [Answers("areNotificationEnabled")]
    JsonNode AreEnabled()
    {
        lock (queryLock)
        {
            // Wait only once for a bus that does not respond. Until it responds, return the last known result.
            if (serviceQuery.IsCompleted)
            {
                serviceQuery = Task.Run(bus.IsServiceAvailable);
                serviceQuery.Wait(isServiceAvailable is null ? maxFirstQueryWait : maxQueryWait);
            }
            if (serviceQuery.IsCompleted)
                isServiceAvailable = serviceQuery.Result;
            return isServiceAvailable ??= false;
        }
    }

    [Answers("localPushCountdownOnce")]
    Task<JsonObject> ScheduleAfterDelay(JsonObject param) => Schedule(ScheduleType.Delay, param);

    [Answers("localPushCountdownRepeat")]
    Task<JsonObject> ScheduleRepeated(JsonObject param) => Schedule(ScheduleType.Interval, param);

    [Answers("localPushTimingOnce")]
    Task<JsonObject> ScheduleAtDate(JsonObject param) => Schedule(ScheduleType.Date, param);

    [Answers("localPushTimingRepeatDay")]
    Task<JsonObject> ScheduleDaily(JsonObject param) => Schedule(ScheduleType.Daily, param);

    [Answers("localPushTimingRepeatWeek")]
    Task<JsonObject> ScheduleWeekly(JsonObject param) => Schedule(ScheduleType.Weekly, param);

    [Answers("localPushTimingRepeatMonth")]
    Task<JsonObject> ScheduleMonthly(JsonObject param) => Schedule(ScheduleType.Monthly, param);

    async Task<JsonObject> Schedule(ScheduleType scheduleType, JsonObject param)
    {
        ScheduledNotification notification = JsonUtility.FromJson<ScheduledNotification>(Json.Serialize(param));
        notification.rhythm = scheduleType;
        if (notification.identifier == "")
            notification.identifier = $"{RandomId.CreateNumber()}";
        if (!notification.ScheduleFirst(DateTimeOffset.UtcNow, TimeZoneInfo.Local))
            throw new RequestException(ErrorCode.PushIntervalTimeError, "The notification time is not valid or in the past.");
        if (!await Task.Run(bus.IsServiceAvailable))
            throw new RequestException(ErrorCode.PushUnsupportedError, "No notification service is available.");
        await ChangeProfileAsync(data =>
        {
            data.notifications.RemoveAll(other => other.identifier == notification.identifier);
            data.notifications.Add(notification);
        });
        RestartWatch();
        return new() { ["identifier"] = notification.identifier };
    }

    [Answers("localPushRemoveIdentifier", IsQueued = true)]
    void Remove(JsonObject param)
    {
        string identifier = DataUtils.GetString(param, "identifier");
        ChangeProfile(data => data.notifications.RemoveAll(notification => notification.identifier == identifier));
    }

    [Answers("localPushRemoveAllIdentifier", IsQueued = true)]
    void RemoveAll() => ChangeProfile(data => data.notifications.Clear());

    /// <summary>
    /// Returns the notifications that are due. Repeated notifications are rescheduled, others are removed from the profile.
    /// </summary>
    List<ScheduledNotification> TakeDueNotifications()
    {
        DateTimeOffset now = DateTimeOffset.UtcNow;
        return Platform.Profile.Change(data =>
        {
            data.notifications.ForEach(notification => notification.LimitDueTime(now));
            var due = data.notifications.FindAll(notification => notification.due <= now.ToUnixTimeMilliseconds());
            data.notifications.RemoveAll(notification =>
                due.Contains(notification) && !notification.ScheduleNext(now, TimeZoneInfo.Local)
            );
            return due;
        });
    }

    /// <summary>Restarts the wait for the next notification.</summary>
    void RestartWatch(bool discardMissed = false)
    {
        lock (watchLock)
        {
            watchCancellation.Cancel();
            watchCancellation = new();
            CancellationToken cancellationToken = watchCancellation.Token;
            _ = Task.Run(() => WatchSchedule(discardMissed, cancellationToken), CancellationToken.None);
        }
    }

    async Task WatchSchedule(bool discardMissed, CancellationToken cancellationToken)
    {
        try
        {
            if (discardMissed)
                TakeDueNotifications();
            while (
                !cancellationToken.IsCancellationRequested && Platform.Profile.Data.notifications is { Count: > 0 } notifications
            )
            {
                var remaining = TimeSpan.FromMilliseconds(
                    notifications.Min(notification => notification.due) - DateTimeOffset.UtcNow.ToUnixTimeMilliseconds()
                );
                if (remaining > TimeSpan.Zero)
                    await Task.Delay(remaining < maxCheckInterval ? remaining : maxCheckInterval, cancellationToken)
                        .ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);
                if (cancellationToken.IsCancellationRequested)
                    return;
                foreach (ScheduledNotification notification in TakeDueNotifications())
                    await bus.Show(notification);
            }
        }
        catch (Exception exception)
        {
            LogUtils.E($"Notifications are disabled after an error: {exception}");
        }
    }
}
