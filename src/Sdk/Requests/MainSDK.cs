using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

/// <summary>
/// The requests to the platform side, with one method each. Each file contains a group of related requests. A request has no
/// answer, a single answer, a synchronous return value, or answers in the form of events. If a request is repeated, each call
/// gets a separate answer. Logins that are answered by the event "requestLoginResult" are an exception: only the callback of
/// the latest call receives the event.
/// </summary>
/// <remarks>
/// The public methods are part of the published interface. Methods without a caller must therefore not be removed.
/// </remarks>
public sealed partial class MainSDK
{
    public const string Version = "3.16.2.0";

    internal MainSDK() { }

    static void SendRequest<T>(string target, JsonNode? param, Action<T>? callback, string logPrefix)
        where T : new() => UNBridge.Call(target, param, QMUNCallbackHandler.Create(callback, logPrefix));

    static void SendEventRequest<T>(string eventTarget, string target, JsonNode? param, Action<T>? callback, string logPrefix)
        where T : new() => EventAnswers.Call(target, param, eventTarget, QMUNCallbackHandler.Create(callback, logPrefix));

    static void Listen<T>(string eventTarget, Action<T>? callback, string logPrefix)
        where T : new() => UNBridge.Listen(eventTarget, QMUNCallbackHandler.Create(callback, logPrefix));

    /// <summary>Listens to an event that has no answer class.</summary>
    static void Listen(string eventTarget, Action<JsonNode?> callback, string logPrefix) =>
        UNBridge.Listen(eventTarget, QMUNCallbackHandler.CreateForJson(callback, logPrefix));

    /// <summary>Returns the value of a synchronous request as text, or null if there is none.</summary>
    static string? QueryTextOrNull(string target, JsonNode? param = null) =>
        UNBridge.CallSync(target, param) switch
        {
            null => null,
            JsonNode value => Json.Serialize(value),
            var value => Convert.ToString(value, System.Globalization.CultureInfo.InvariantCulture),
        };

    /// <summary>Returns the value of a synchronous request as text, or an empty string if there is none.</summary>
    static string QueryText(string target, JsonNode? param = null) => QueryTextOrNull(target, param) ?? "";

    /// <summary>
    /// Returns the value of a synchronous request, or <paramref name="defaultValue"/> if there is none. Throws an
    /// <see cref="InvalidCastException"/> if the value has another type.
    /// </summary>
    static T Query<T>(string target, JsonNode? param, T defaultValue) =>
        UNBridge.CallSync(target, param) is { } value ? (T)value : defaultValue;

    static bool QueryBool(string target, JsonNode? param = null) => Query(target, param, false);

    static double QueryNumber(string target) =>
        Convert.ToDouble(UNBridge.CallSync(target) ?? 0, System.Globalization.CultureInfo.InvariantCulture);

    static JsonArray ToJsonArray(IEnumerable<string> texts) => new([.. texts.Select(text => (JsonNode)text)]);
}
