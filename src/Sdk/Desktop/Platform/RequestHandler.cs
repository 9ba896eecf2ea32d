using System.Reflection;
using System.Text.Json;
using System.Text.Json.Nodes;
using UNBridgeLib;

namespace Sdk.Desktop;

/// <summary>Calls a service method that answers requests.</summary>
sealed class RequestHandler(PlatformService service, MethodInfo method, AnswersAttribute answers)
{
    Func<JsonObject, object?>? call;

    public PlatformService Service => service;
    public string? Event => answers.Event;
    public string? Then => answers.Then;
    public bool InTurn => answers.InTurn;

    public object? Call(BridgeMsg message) => (call ??= Bind())(Parameters(message));

    Func<JsonObject, object?> Bind()
    {
        bool takesParameters = method.GetParameters().Length > 0;
        if (method.ReturnType == typeof(void))
        {
            Action<JsonObject> act = takesParameters ? Make<Action<JsonObject>>() : Without(Make<Action>());
            return param =>
            {
                act(param);
                return null;
            };
        }
        return takesParameters ? Make<Func<JsonObject, object?>>() : Without(Make<Func<object?>>());
    }

    T Make<T>()
        where T : Delegate => method.CreateDelegate<T>(service);

    static Action<JsonObject> Without(Action act) => _ => act();

    static Func<JsonObject, object?> Without(Func<object?> function) => _ => function();

    /// <summary>Returns the parameters of a request, which the message contains as JSON text.</summary>
    static JsonObject Parameters(BridgeMsg message) =>
        Json.Text(message.Param) is { Length: > 0 } text
            ? JsonNode.Parse(text) as JsonObject ?? throw new JsonException("The parameters are not a JSON object.")
            : [];
}
