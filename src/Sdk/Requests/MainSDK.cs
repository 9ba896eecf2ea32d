using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

/// <summary>
/// The requests to the platform side, one method each, in a file for each kind. A request is sent and forgotten, awaits one answer,
/// asks for a value at once, or is answered by events. Who asks twice is answered twice.
/// </summary>
public sealed partial class MainSDK
{
    public const string Version = "3.16.2.0";

    internal MainSDK() { }

    static void Await<T>(string target, JsonNode? param, Action<T>? callback, string line)
        where T : new() => UNBridge.Call(target, param, QMUNCallbackHandler.For(callback, line));

    static void AwaitEvent<T>(string eventTarget, string target, JsonNode? param, Action<T>? callback, string line)
        where T : new() => EventAnswers.Call(target, param, eventTarget, QMUNCallbackHandler.For(callback, line));

    static void Listen<T>(string eventTarget, Action<T>? callback, string line)
        where T : new() => UNBridge.Listen(eventTarget, QMUNCallbackHandler.For(callback, line));

    /// <summary>For events that have no record.</summary>
    static void Listen(string eventTarget, Action<JsonNode?> callback, string line) =>
        UNBridge.Listen(eventTarget, QMUNCallbackHandler.ForJson(callback, line));

    /// <summary>Any value as text; null when there is none.</summary>
    static string? AskTextOrNull(string target, JsonNode? param = null) =>
        UNBridge.CallSync(target, param) switch
        {
            null => null,
            JsonNode value => Json.Write(value),
            var value => Convert.ToString(value, System.Globalization.CultureInfo.InvariantCulture),
        };

    /// <summary>Any value as text; the empty text when there is none.</summary>
    static string AskText(string target, JsonNode? param = null) => AskTextOrNull(target, param) ?? "";

    /// <summary>Throws an <see cref="InvalidCastException"/> when the value is of another type.</summary>
    static T Ask<T>(string target, JsonNode? param, T none) => UNBridge.CallSync(target, param) is { } value ? (T)value : none;

    static bool AskBool(string target, JsonNode? param = null) => Ask(target, param, false);

    static double AskNumber(string target) =>
        Convert.ToDouble(UNBridge.CallSync(target) ?? 0, System.Globalization.CultureInfo.InvariantCulture);

    static JsonArray Texts(IEnumerable<string> texts) => new([.. texts.Select(text => (JsonNode)text)]);
}
