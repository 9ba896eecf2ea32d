using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

/// <summary>The requests for translations.</summary>
public sealed class BaseTranslateSDK
{
    const string Init = "registerTranslate";
    const string translateText = "requestTranslateText";
    const string translateTextWithMimeType = "requestTranslateTextWithMimeType";
    const string translateTextResult = "requestTranslateTextResult";
    const string checkNeedTranslateText = "requestCheckNeedTranslateText";
    const string checkNeedTranslateTextResult = "requestCheckNeedTranslateTextResult";

    public BaseTranslateSDK() => UNBridge.Call(Init);

    public void TranslateText(List<string> transList, Action<TranslateRet>? callback) =>
        Send(translateText, CreateParameters(transList), translateTextResult, callback, "translating text:");

    public void TranslateText(List<string> transList, QMTranslateMimeType mimeType, Action<TranslateRet>? callback)
    {
        JsonObject param = CreateParameters(transList);
        string? mimeTypeName = mimeType switch
        {
            QMTranslateMimeType.Text => "text",
            QMTranslateMimeType.HTML => "text_html",
            QMTranslateMimeType.HTMLATag => "text_html_atag",
            _ => null,
        };
        if (mimeTypeName is not null)
            param["translateMimeType"] = mimeTypeName;
        Send(translateTextWithMimeType, param, translateTextResult, callback, "translating text:");
    }

    public void CheckNeedTranslateText(List<string> transList, Action<CheckNeedTranslateRet>? callback) =>
        Send(
            checkNeedTranslateText,
            CreateParameters(transList),
            checkNeedTranslateTextResult,
            callback,
            "check need translating text:"
        );

    /// <summary>Returns the request parameters. The list is sent as JSON text.</summary>
    static JsonObject CreateParameters(List<string> texts) =>
        new() { ["translateStrings"] = Json.Serialize(new JsonArray([.. texts.Select(text => (JsonNode?)text)])) };

    static void Send<T>(string target, JsonObject param, string eventTarget, Action<T>? callback, string logPrefix)
        where T : new()
    {
        LogUtils.D(logPrefix, param);
        EventAnswers.Call(target, param, eventTarget, QMUNCallbackHandler.Create(callback, eventTarget, "Translate"));
    }
}

/// <summary>Provides the shared <see cref="BaseTranslateSDK"/> instance.</summary>
public sealed class QMTranslateMgr : ServiceSingleton<QMTranslateMgr>
{
    QMTranslateMgr() { }

    public BaseTranslateSDK SDK { get; } = new();
}
