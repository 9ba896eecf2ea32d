/*
 * Calls one service method for a bridge message. Call creates a MethodInvoker on the first message
 * and reuses it, so that later calls skip its setup, and it parses the message's text only if the
 * method takes a parameter.
 */
using System.Reflection;
using System.Text.Json;
using System.Text.Json.Nodes;
using UNBridgeLib;

namespace Sdk.Desktop;

/// <summary>A method that answers requests.</summary>
sealed class RequestHandler(PlatformService service, MethodInfo method, AnswersAttribute answers)
{
    readonly bool takesParameters = method.GetParameters().Length > 0;
    MethodInvoker? invoker;

    public PlatformService Service => service;
    public string? Event => answers.Event;
    public string? Then => answers.Then;

    public object? Call(BridgeMsg message)
    {
        invoker ??= MethodInvoker.Create(method);
        // A void method yields null, just like a method that returns null.
        return takesParameters ? invoker.Invoke(service, Parameters(message)) : invoker.Invoke(service);
    }

    /// <summary>They come as a text within the message.</summary>
    static JsonObject Parameters(BridgeMsg message) =>
        Json.Text(message.Param) is { Length: > 0 } text
            ? JsonNode.Parse(text) as JsonObject ?? throw new JsonException("The parameters are no JSON object.")
            : [];
}
