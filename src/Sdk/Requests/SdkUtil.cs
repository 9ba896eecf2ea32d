using System.Text.Json;
using System.Text.Json.Nodes;
using Engine;
using Interpreter.Binding;
using UNBridgeLib;

namespace QMSDK;

/// <summary>Helper methods for the requests and answers of all services.</summary>
/// <remarks>The public methods are part of the published interface. Keep them, even if they have no caller.</remarks>
public static partial class SdkUtil
{
    public const string PalladTag = "QMSDK Pallad";

    /// <summary>The code of an answer that cannot be read.</summary>
    const int UnreadableCode = -1;

    /// <summary>Whether the requests come from the services in the namespace QSDK. Monitor events contain this value.</summary>
    public static bool IsFromPallad3;

    /// <summary>
    /// Converts JSON to an object. Returns null for an empty text. If the JSON cannot be read, the returned object contains an
    /// error code, so that callers do not mistake it for a success.
    /// </summary>
    public static T? ToObject<T>(string json)
        where T : new() => json == "" ? default : ReadOrReport(() => JsonSerializer.Deserialize<T>(json, LenientJson.Options));

    /// <summary>
    /// Converts JSON to an object. Returns an object with default values for null. If the JSON cannot be read, the returned
    /// object contains an error code, so that callers do not mistake it for a success.
    /// </summary>
    public static T ToObject<T>(JsonNode? data)
        where T : new() => ReadOrReport(() => data.Deserialize<T>(LenientJson.Options))!;

    static T? ReadOrReport<T>(Func<T?> read)
        where T : new()
    {
        try
        {
            return read() ?? new();
        }
        catch (Exception exception) when (exception is JsonException or InvalidOperationException or NotSupportedException)
        {
            QMSDKMgr.instance.ReportException(exception);
            return new JsonObject { ["code"] = UnreadableCode, ["message"] = exception.Message }.Deserialize<T>(
                LenientJson.Options
            );
        }
    }

    /// <summary>Converts a dictionary from a script to JSON. The values may be Python objects.</summary>
    internal static JsonObject ToJson(Dictionary<string, object?> values) =>
        new(values.Select(pair => KeyValuePair.Create(pair.Key, ToJson(pair.Value))));

    /// <summary>Converts a value to JSON. Python objects are converted with Python's json module.</summary>
    static JsonNode? ToJson(object? value)
    {
        if (value is not PyObject pythonObject)
            return JsonSerializer.SerializeToNode(value);
        using var json = PyObject.Import("json");
        return JsonNode.Parse(json.CallMethod<string>("dumps", pythonObject));
    }

    /// <summary>Calls the callback of a request. Exceptions from the callback are reported and not passed on.</summary>
    public static void InvokeAction<T>(Action<T>? act, T res)
    {
        try
        {
            act?.Invoke(res);
        }
        catch (Exception exception)
        {
            QMSDKMgr.instance.ReportException(exception);
        }
    }

    public static void SdkTrackSDKEvent(string eventName, JsonObject? eventParams = null)
    {
        var param = new JsonObject { ["eventName"] = eventName };
        if (eventParams is not null)
            param["eventParams"] = eventParams;
        UNBridge.Call(SDKMethodName.SdkTrackSDKEvent, param);
    }

    public static void SdkMonitorEvent(string eventName, JsonObject? category = null) =>
        SdkMonitorEvent(eventName, category, IsFromPallad3);

    public static void SdkMonitorEvent(string eventName, JsonObject? category, bool isFromPallad3)
    {
        category ??= [];
        category["is_from_pallad3"] = isFromPallad3;
        SdkMonitorEvent(eventName, category, null, null);
    }

    public static void SdkMonitorEvent(string eventName, JsonObject category, JsonNode? metric, JsonNode? extra)
    {
        category["package_name"] = Application.identifier;
        category["app_version"] = Application.version;
        category["sdk_version"] = MainSDK.Version;
        var data = new JsonObject
        {
            ["event"] = eventName,
            ["category"] = category,
            ["metric"] = metric,
            ["extra"] = extra,
        };
        UNBridge.Call(SDKMethodName.SdkMonitorEvent, new JsonObject { ["data"] = data });
    }
}
