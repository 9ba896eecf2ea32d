/*
 * Turns a LocalPushModel into bridge requests that schedule notifications, and also removes them
 * and handles the notification permission. The scheduling methods differ in the request name and
 * the numbers they pick from the model; Schedule adds the texts and the identifier and sends the
 * result. The constructor sends the registration first. A notification is later removed by the
 * identifier with which it was scheduled.
 */
using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

/// <summary>The data of a notification. Each request sends only the numbers that it needs.</summary>
public sealed class LocalPushModel
{
    public string? title;
    public string? subTitle;
    public string? body;

    /// <summary>The delay or the repeat interval of the notification in seconds.</summary>
    public long timeInterval;
    /// <summary>
    /// These numbers default to 0 and are sent unchecked, so the caller must set the ones that the
    /// chosen request uses.
    /// </summary>
    public int year;
    public int month;
    public int day;
    public int hour;
    public int minute;
    public int second;

    /// <summary>The day of the week, from 1 (Sunday) to 7.</summary>
    public int weekday;

    /// <summary>The occurrence of the weekday in the month: 1 for the first, 2 for the second, and so on.</summary>
    public int week;
    /// <summary>
    /// Needed to remove this one notification later. Null is sent as an empty string when
    /// scheduling.
    /// </summary>
    public string? identifier;
    public JsonNode? userInfo;
}

/// <summary>The requests for notifications on this device.</summary>
public sealed class BasePushSDK
{
    const string Init = "registerPush";
    const string LocalPushRemoveIdentifier = "localPushRemoveIdentifier";
    const string LocalPushRemoveAllIdentifier = "localPushRemoveAllIdentifier";
    const string LocalPushTimingRepeatMonth = "localPushTimingRepeatMonth";
    const string LocalPushTimingRepeatWeek = "localPushTimingRepeatWeek";
    const string LocalPushTimingRepeatDay = "localPushTimingRepeatDay";
    const string LocalPushTimingOnce = "localPushTimingOnce";
    const string LocalPushCountdownRepeat = "localPushCountdownRepeat";
    const string LocalPushCountdownOnce = "localPushCountdownOnce";
    const string AreNotificationEnabled = "areNotificationEnabled";
    const string EnableNotification = "enableNotification";

    public BasePushSDK() => UNBridge.Call(Init);

    /// <summary>
    /// A timeInterval of 60 asks for one notification after a minute. The calendar fields of the
    /// model are not sent.
    /// </summary>
    public void SDKAddLocalPushCountdownOnce(LocalPushModel model, Action<LocalPushResult>? callback) =>
        Schedule(LocalPushCountdownOnce, model, callback, ("timeInterval", model.timeInterval));

    public void SDKAddLocalPushCountdownRepeat(LocalPushModel model, Action<LocalPushResult>? callback) =>
        Schedule(LocalPushCountdownRepeat, model, callback, ("timeInterval", model.timeInterval));

    public void SDKAddLocalPushTimingOnce(LocalPushModel model, Action<LocalPushResult>? callback) =>
        Schedule(
            LocalPushTimingOnce,
            model,
            callback,
            ("year", model.year),
            ("month", model.month),
            ("day", model.day),
            ("hour", model.hour),
            ("minute", model.minute),
            ("second", model.second)
        );

    /// <summary>
    /// With hour 8, minute 30 and second 0, the request describes 08:30:00 on every day. A date in
    /// the model is left out.
    /// </summary>
    public void SDKAddLocalPushTimingRepeatDay(LocalPushModel model, Action<LocalPushResult>? callback) =>
        Schedule(
            LocalPushTimingRepeatDay,
            model,
            callback,
            ("hour", model.hour),
            ("minute", model.minute),
            ("second", model.second)
        );

    /// <summary>
    /// With weekday 2 and hour 8, the request describes Mondays at eight, because counting starts
    /// with Sunday as 1.
    /// </summary>
    public void SDKAddLocalPushTimingRepeatWeek(LocalPushModel model, Action<LocalPushResult>? callback) =>
        Schedule(
            LocalPushTimingRepeatWeek,
            model,
            callback,
            ("weekday", model.weekday),
            ("hour", model.hour),
            ("minute", model.minute),
            ("second", model.second)
        );

    /// <summary>
    /// Sends both ways to name a day: the day of the month, and the weekday with its occurrence,
    /// such as week 2 and weekday 1 for the second Sunday. No choice is made here, so unused fields
    /// arrive as 0 unless the caller set them.
    /// </summary>
    public void SDKAddLocalPushTimingRepeatMonth(LocalPushModel model, Action<LocalPushResult>? callback) =>
        Schedule(
            LocalPushTimingRepeatMonth,
            model,
            callback,
            ("day", model.day),
            ("week", model.week),
            ("weekday", model.weekday),
            ("hour", model.hour),
            ("minute", model.minute),
            ("second", model.second),
            ("year", model.year),
            ("month", model.month)
        );

    /// <summary>
    /// Builds the parameters shared by the scheduling requests. The values are long so that
    /// timeInterval fits; the int fields are widened implicitly.
    /// </summary>
    static void Schedule(
        string target,
        LocalPushModel model,
        Action<LocalPushResult>? callback,
        params ReadOnlySpan<(string Key, long Value)> fields
    )
    {
        var param = new JsonObject
        {
            ["title"] = model.title,
            ["subTitle"] = model.subTitle,
            ["body"] = model.body,
        };
        // Fields are written by key, so one named like a text above would replace it.
        foreach (var (key, value) in fields)
            param[key] = value;
        param["identifier"] = model.identifier ?? "";
        UNBridge.Call(target, param, QMUNCallbackHandler.Create(callback, "OnLocalPushCallBack ---", "Push"));
    }

    /// <summary>
    /// Expects the identifier used for scheduling. Null is sent as JSON null here, whereas Schedule
    /// turns it into an empty string.
    /// </summary>
    public void SDKRemoveLocalPush(string? identifier) =>
        UNBridge.Call(LocalPushRemoveIdentifier, new JsonObject { ["identifier"] = identifier });

    public void SDKRemoveAllLocalPush() => UNBridge.Call(LocalPushRemoveAllIdentifier);

    /// <summary>
    /// Waits for the answer instead of using a callback. Anything but true, including null, counts
    /// as disabled.
    /// </summary>
    public bool SDKAreNotificationEnabled() => UNBridge.CallSync(AreNotificationEnabled) is true;

    /// <summary>
    /// Reports no result, so the caller has to query SDKAreNotificationEnabled to learn the
    /// outcome.
    /// </summary>
    public void SDKEnableNotification(bool showDialog) =>
        UNBridge.Call(EnableNotification, new JsonObject { ["showDialog"] = showDialog });
}

/// <summary>Provides the shared <see cref="BasePushSDK"/> instance.</summary>
public sealed class QMPushMgr : ServiceSingleton<QMPushMgr>
{
    QMPushMgr() { }

    /// <summary>
    /// Created together with the manager, which therefore also triggers the registration request.
    /// </summary>
    public BasePushSDK SDK { get; } = new();
}
