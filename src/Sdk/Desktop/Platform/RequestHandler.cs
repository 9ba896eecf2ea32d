/*
 * Turns a bridge message into a call of one service method, given as a MethodInfo. Invoke binds
 * the method to a delegate on the first message, keeps it in a field, and passes it the object
 * that GetParameters parses from the message. Methods with or without a parameter, and with or
 * without a result, are adapted to one delegate signature.
 */
using System.Reflection;
using System.Text.Json;
using System.Text.Json.Nodes;
using UNBridgeLib;

namespace Sdk.Desktop;

/// <summary>Calls a service method that answers requests.</summary>
sealed class RequestHandler(PlatformService service, MethodInfo method, AnswersAttribute answers)
{
    Func<JsonObject, object?>? invoke;

    public PlatformService Service => service;
    public string? Event => answers.Event;
    public string? NextEvent => answers.NextEvent;
    public bool IsQueued => answers.IsQueued;

    /// <summary>
    /// The text is parsed before the delegate runs, so malformed text throws even if the method
    /// takes no parameters.
    /// </summary>
    public object? Invoke(BridgeMsg message) => (invoke ??= BindMethod())(GetParameters(message));

    Func<JsonObject, object?> BindMethod()
    {
        bool hasParameters = method.GetParameters().Length > 0;
        if (method.ReturnType == typeof(void))
        {
            Action<JsonObject> action = hasParameters
                ? CreateDelegate<Action<JsonObject>>()
                : IgnoreParameters(CreateDelegate<Action>());
            return param =>
            {
                action(param);
                return null;
            };
        }
        // Return type covariance lets a method that returns JsonObject or a Task bind as object?,
        // but a value type such as bool fails here.
        return hasParameters ? CreateDelegate<Func<JsonObject, object?>>() : IgnoreParameters(CreateDelegate<Func<object?>>());
    }

    T CreateDelegate<T>()
        where T : Delegate => method.CreateDelegate<T>(service);

    static Action<JsonObject> IgnoreParameters(Action action) => _ => action();

    static Func<JsonObject, object?> IgnoreParameters(Func<object?> function) => _ => function();

    /// <summary>Returns the parameters of a request, which the message contains as JSON text.</summary>
    static JsonObject GetParameters(BridgeMsg message) =>
        Json.ToText(message.Param) is { Length: > 0 } text
            ? JsonNode.Parse(text) as JsonObject ?? throw new JsonException("The parameters are not a JSON object.")
            : [];
}
