/*
 * Sends the game's sharing requests over UNBridge and hands the outcome to the caller's callback.
 * Constructing a ShareSDK registers for sharing, so that happens before any request can be made
 * through the object. The two content requests build a JSON payload and pass it to Send, which
 * pairs the request name with the name of its result event. The panel setting and the availability
 * check go to the bridge directly and take no callback. Game code can reach one shared object
 * through QMShareMgr, whose first use triggers the registration.
 */
using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

/// <summary>The requests for sharing. The result of each request arrives as an event.</summary>
/// <remarks>The public methods are part of the published interface. Keep them, even if they have no caller.</remarks>
public sealed class ShareSDK
{
    /// <summary>
    /// These strings go to the bridge unchanged, so their values are part of the message format,
    /// unlike the constant names. Each name ending in Result is the event that answers the content
    /// request declared just before it.
    /// </summary>
    const string SDKInit = "registerShare";
    const string SDKNeedUsePanel = "requestNeedUsePanel";
    const string SDKShareContent = "requestShareContent";
    const string SDKShareContentResult = "requestShareContentResult";
    const string SDKShareContentBehind = "requestShareContentBehindWithStatus";
    const string SDKShareContentBehindResult = "requestShareContentBehindResult";
    const string SDKShareBehindEnable = "requestShareBehindEnable";

    /// <summary>
    /// Every construction sends the registration call again, so prefer QMShareMgr.instance.sSDK to
    /// a new object.
    /// </summary>
    public ShareSDK() => UNBridge.Call(SDKInit);

    /// <summary>Sets whether the player selects the sharing target in a panel.</summary>
    public void SdkSetNeedUsePanel(bool need) => UNBridge.Call(SDKNeedUsePanel, new JsonObject { ["need"] = need });

    public void SdkShareContent(
        string? title,
        string? desc,
        string? imagePath,
        string? thumbImagePath,
        string? imageUrl,
        string? webPageUrl,
        string? videoUrl,
        string? videoPath,
        QMShareContentType contentType,
        QMUGShareSource shareSource,
        Action<QMShareResult>? shareCallback,
        string? lupekUniqueId = null,
        string? lupekHashtag = null,
        string? lupekExtraJson = null,
        string? weiboSgName = null,
        string? weiboSecName = null,
        string? weiboExtParam = null,
        string? imageCode = null
    )
    {
        var data = new JsonObject();
        // These six keys are left out when the value is null or empty, while the keys set directly
        // below are always present. For example, title "" and imagePath null give a payload
        // without "title" but with "imagePath": "".
        AddIfNotEmpty("title", title);
        AddIfNotEmpty("desc", desc);
        AddIfNotEmpty("imageUrl", imageUrl);
        AddIfNotEmpty("webPageUrl", webPageUrl);
        AddIfNotEmpty("videoUrl", videoUrl);
        AddIfNotEmpty("videoPath", videoPath);
        data["imagePath"] = imagePath ?? "";
        data["thumbImagePath"] = thumbImagePath ?? "";
        // Enums travel as numbers, so renumbering the members of either enum changes what is sent.
        data["contentType"] = (int)contentType;
        data["shareSource"] = (int)shareSource;
        data["lupekUniqueId"] = lupekUniqueId ?? "";
        data["lupekHashtag"] = lupekHashtag ?? "";
        data["lupekExtraJson"] = lupekExtraJson ?? "";
        data["weiboSgName"] = weiboSgName ?? "";
        data["weiboSecName"] = weiboSecName ?? "";
        data["weiboExtParam"] = weiboExtParam ?? "";
        data["imageCode"] = imageCode ?? "";
        Send(SDKShareContent, data, SDKShareContentResult, shareCallback);

        void AddIfNotEmpty(string key, string? value)
        {
            if (!string.IsNullOrEmpty(value))
                data[key] = value;
        }
    }

    /// <summary>
    /// Waits for the bridge's answer instead of using an event. The pattern accepts only a true
    /// value, so null or an answer of another type counts as not enabled.
    /// </summary>
    public bool SdkShareBehindEnable() => UNBridge.CallSync(SDKShareBehindEnable, new JsonObject()) is true;

    /// <summary>
    /// Requests to share a video in the background, while the player continues to play. On a desktop, this always fails.
    /// </summary>
    public void SdkShareContentBehind(
        string? videoUrl,
        string? videoPath,
        Action<QMShareResult>? callback,
        string? title,
        string? lupekHashtag,
        string? lupekExtraJson,
        bool withAnchor
    )
    {
        // All six keys are always sent here, so a missing videoUrl arrives as "", whereas
        // SdkShareContent omits that key.
        var data = new JsonObject
        {
            ["title"] = title ?? "",
            ["videoUrl"] = videoUrl ?? "",
            ["videoPath"] = videoPath ?? "",
            ["lupekHashtag"] = lupekHashtag ?? "",
            ["lupekExtraJson"] = lupekExtraJson ?? "",
            ["withAnchor"] = withAnchor,
        };
        Send(SDKShareContentBehind, data, SDKShareContentBehindResult, callback);
    }

    /// <summary>
    /// Nests the payload under a single "data" key, so a payload field added by a caller ends up
    /// inside that object and not beside it.
    /// </summary>
    static void Send(string target, JsonObject data, string eventTarget, Action<QMShareResult>? callback) =>
        EventAnswers.Call(
            target,
            new JsonObject { ["data"] = data },
            eventTarget,
            QMUNCallbackHandler.Create(callback, "OnShareContentCallBack", "Share")
        );
}

/// <summary>Provides the shared <see cref="ShareSDK"/> instance.</summary>
public sealed class QMShareMgr : ServiceSingleton<QMShareMgr>
{
    /// <summary>
    /// ServiceSingleton creates the object by reflection and needs a constructor without
    /// parameters; it may be private because nonPublic is set.
    /// </summary>
    QMShareMgr() { }

    /// <summary>
    /// The initializer runs during the singleton's construction, so the share registration is sent
    /// while ServiceSingleton still holds its creation lock.
    /// </summary>
    public ShareSDK sSDK { get; } = new();
}
