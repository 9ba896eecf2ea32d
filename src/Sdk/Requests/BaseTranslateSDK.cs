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
        Send(translateText, Texts(transList), translateTextResult, callback, "translating text:");

    public void TranslateText(List<string> transList, QMTranslateMimeType mimeType, Action<TranslateRet>? callback)
    {
        JsonObject param = Texts(transList);
        string? name = mimeType switch
        {
            QMTranslateMimeType.Text => "text",
            QMTranslateMimeType.HTML => "text_html",
            QMTranslateMimeType.HTMLATag => "text_html_atag",
            _ => null,
        };
        if (name is not null)
            param["translateMimeType"] = name;
        Send(translateTextWithMimeType, param, translateTextResult, callback, "translating text:");
    }

    public void CheckNeedTranslateText(List<string> transList, Action<CheckNeedTranslateRet>? callback) =>
        Send(checkNeedTranslateText, Texts(transList), checkNeedTranslateTextResult, callback, "check need translating text:");

    /// <summary>Returns the request parameters. The list is sent as JSON text.</summary>
    static JsonObject Texts(List<string> texts) =>
        new() { ["translateStrings"] = Json.Write(new JsonArray([.. texts.Select(text => (JsonNode?)text)])) };

    static void Send<T>(string target, JsonObject param, string eventTarget, Action<T>? callback, string line)
        where T : new()
    {
        LogUtils.D(line, param);
        EventAnswers.Call(target, param, eventTarget, QMUNCallbackHandler.For(callback, eventTarget, "Translate"));
    }
}

/// <summary>Provides the shared <see cref="BaseTranslateSDK"/> instance.</summary>
public sealed class QMTranslateMgr : ServiceSingleton<QMTranslateMgr>
{
    QMTranslateMgr() { }

    public BaseTranslateSDK SDK { get; } = new();
}
