/*
 * Checks a notification, copies its text into a LocalPushModel and picks the BasePushSDK method
 * that matches its schedule. SendNotification rejects missing values first, then ToModel parses
 * the additional JSON, and Schedule relies on the earlier checks when it reads the time and the
 * date of a one-time notification. The SDK's answer returns to the game through ConvertPushError.
 * The other public methods pass straight to the same SDK object.
 */
using System.Text.Json;
using System.Text.Json.Nodes;
using Engine;
using QMSDK;

namespace QSDK;

/// <summary>Receives the ID with which the notification can be removed.</summary>
public delegate void SendNotificationDelegate(Result result, string? identifier);

[ScriptApi(WithoutMembers = true)]
public interface IPushService : IService
{
    void SendNotification(Notification? notification, SendNotificationDelegate? callback);
    void RemoveNotification(string? identifier);
    void RemoveAllNotification();
    bool AreNotificationEnabled();
    void EnableNotification(bool showDialog);
}

/// <summary>Provides access to notifications. Scripts call <c>Push.get_Service()</c>.</summary>
[ScriptApi]
public static class Push
{
    public static IPushService? Service => ServiceProvider.Instance.GetService(ServiceType.Push, "") as IPushService;
}

/// <summary>
/// Schedules notifications. They are kept when the game exits, but notifications that become due while the game is not running
/// are discarded.
/// </summary>
[ScriptApi]
public sealed class PushService : IPushService
{
    readonly BasePushSDK pushSDK = new();

    /// <summary>
    /// Schedules a notification. The callback receives the result in a later frame, or immediately if a required value is
    /// missing or <see cref="PushContent.UserInfo"/> is not valid JSON.
    /// </summary>
    public void SendNotification(Notification? notification, SendNotificationDelegate? callback)
    {
        if (notification is null)
        {
            // This rejection and the JSON error below pass an empty identifier, while the other
            // two rejections pass null, so a callback must expect both.
            Reject("Notification is null.", "");
            return;
        }
        if (notification.Content is not { } content)
        {
            Reject("PushContent is null.", null);
            return;
        }
        // Scripts can omit these values.
        if (notification.Clock is { Time: null } or { Type: RepeatType.Once, Date: null })
        {
            // Two cases end here: a clock without a time, and a one-time clock without a date. A
            // null Clock matches neither pattern and goes on as an interval notification.
            Reject("PushDate or PushTime is null.", null);
            return;
        }
        LocalPushModel model;
        // JsonNode.Parse throws a JsonException for malformed text such as "{a}". Schedule stays
        // outside the try block, so its exceptions are not reported as JSON errors.
        try
        {
            model = ToModel(content);
        }
        catch (JsonException exception)
        {
            GLog.LogError("Convert to JsonData Error: " + exception.Message);
            Result result = new(ErrorCode.PushJsonConvertError, $"userInfo is not json, others: {exception}", "");
            InnerTools.SafeInvoke(() => callback?.Invoke(result, ""));
            return;
        }
        // The identifier comes from the answer and not from the content, because one is generated
        // if the game gave none.
        Schedule(
            notification,
            model,
            answer => InnerTools.SafeInvoke(() => callback?.Invoke(ConvertPushError(answer), answer.identifier))
        );

        void Reject(string reason, string? identifier)
        {
            callback?.Invoke(new(ErrorCode.PushLackOfParametersError, reason, ""), identifier);
            GLog.LogError(reason);
        }
    }

    /// <summary>
    /// Null or empty UserInfo skips the parser, which would throw on an empty text. The time and
    /// date fields are left to Schedule, because they depend on the repeat type.
    /// </summary>
    static LocalPushModel ToModel(PushContent content) =>
        new()
        {
            title = content.Title,
            body = content.Content,
            subTitle = content.SubTitle,
            identifier = content.Identifier,
            userInfo = string.IsNullOrEmpty(content.UserInfo) ? null : JsonNode.Parse(content.UserInfo),
        };

    void Schedule(Notification notification, LocalPushModel model, Action<LocalPushResult> callback)
    {
        // Without a clock, TimeInterval and IsRepeat decide; with one, both are ignored.
        // CreateIntervalRepeat(content, 3600, true) thus ends in SDKAddLocalPushCountdownRepeat
        // with a timeInterval of 3600.
        if (notification.Clock is not { } clock)
        {
            model.timeInterval = notification.TimeInterval;
            if (notification.IsRepeat)
                pushSDK.SDKAddLocalPushCountdownRepeat(model, callback);
            else
                pushSDK.SDKAddLocalPushCountdownOnce(model, callback);
            return;
        }
        (model.hour, model.minute, model.second) = (clock.Time.Hour, clock.Time.Minute, clock.Time.Second);
        // Each case must fill in its own model fields before it calls the SDK, which receives the
        // schedule through the model.
        switch (clock.Type)
        {
            case RepeatType.Once:
                (model.year, model.month, model.day) = (clock.Date!.Year, clock.Date.Month, clock.Date.Day);
                pushSDK.SDKAddLocalPushTimingOnce(model, callback);
                break;
            case RepeatType.Daily:
                pushSDK.SDKAddLocalPushTimingRepeatDay(model, callback);
                break;
            case RepeatType.Weekly:
                model.weekday = clock.Weekday;
                pushSDK.SDKAddLocalPushTimingRepeatWeek(model, callback);
                break;
            // Both monthly types use the same SDK method and differ in the fields they set. Here,
            // weekday 1 with week 2 means the second Sunday; DayOfMonth sets the day instead.
            case RepeatType.WeekDayOfMonth:
                (model.weekday, model.week) = (clock.Weekday, clock.Week);
                pushSDK.SDKAddLocalPushTimingRepeatMonth(model, callback);
                break;
            case RepeatType.DayOfMonth:
                // CreateMonthlyRepeat builds this date with year and month 0, so just the day is
                // copied.
                model.day = clock.Date!.Day;
                pushSDK.SDKAddLocalPushTimingRepeatMonth(model, callback);
                break;
            // A new RepeatType needs its own case: this exception leaves SendNotification without
            // a call to the callback.
            default:
                throw new ArgumentOutOfRangeException(nameof(notification), clock.Type, "Unknown repeat type.");
        }
    }

    /// <summary>
    /// A success is replaced by a fixed result, so other details of a successful answer do not
    /// reach the game.
    /// </summary>
    static Result ConvertPushError(LocalPushResult answer) =>
        answer.IsSuccess() ? new(ErrorCode.Success, "Success", 0, "", "") : answer.ConvertToResult();

    /// <param name="identifier">The ID that the callback received.</param>
    public void RemoveNotification(string? identifier) => pushSDK.SDKRemoveLocalPush(identifier);

    public void RemoveAllNotification() => pushSDK.SDKRemoveAllLocalPush();

    /// <summary>Returns whether the desktop has a service that shows notifications.</summary>
    public bool AreNotificationEnabled() => pushSDK.SDKAreNotificationEnabled();

    public void EnableNotification(bool showDialog) => pushSDK.SDKEnableNotification(showDialog);
}
