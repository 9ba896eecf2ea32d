using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

/// <summary>
/// The requests to the platform side, with one method each. Each file contains a group of related requests. A request has no
/// answer, a single answer, a synchronous return value, or answers in the form of events. Repeated calls are answered separately.
/// </summary>
/// <remarks>
/// The public methods are part of the published interface. Methods without a caller must therefore not be removed.
/// </remarks>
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

    /// <summary>Listens to an event that has no answer class.</summary>
    static void Listen(string eventTarget, Action<JsonNode?> callback, string line) =>
        UNBridge.Listen(eventTarget, QMUNCallbackHandler.ForJson(callback, line));

    /// <summary>Returns the value of a synchronous request as text, or null if there is none.</summary>
    static string? AskTextOrNull(string target, JsonNode? param = null) =>
        UNBridge.CallSync(target, param) switch
        {
            null => null,
            JsonNode value => Json.Write(value),
            var value => Convert.ToString(value, System.Globalization.CultureInfo.InvariantCulture),
        };

    /// <summary>Returns the value of a synchronous request as text, or an empty string if there is none.</summary>
    static string AskText(string target, JsonNode? param = null) => AskTextOrNull(target, param) ?? "";

    /// <summary>
    /// Returns the value of a synchronous request, or <paramref name="none"/> if there is none. Throws an
    /// <see cref="InvalidCastException"/> if the value has another type.
    /// </summary>
    static T Ask<T>(string target, JsonNode? param, T none) => UNBridge.CallSync(target, param) is { } value ? (T)value : none;

    static bool AskBool(string target, JsonNode? param = null) => Ask(target, param, false);

    static double AskNumber(string target) =>
        Convert.ToDouble(UNBridge.CallSync(target) ?? 0, System.Globalization.CultureInfo.InvariantCulture);

    static JsonArray Texts(IEnumerable<string> texts) => new([.. texts.Select(text => (JsonNode)text)]);
}
