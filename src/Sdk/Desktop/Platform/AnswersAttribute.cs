namespace Sdk.Desktop;

/// <summary>
/// Marks a method of a <see cref="PlatformService"/> that answers requests of the game. The method accepts the request parameters
/// as a JsonObject, or has no parameters. The platform side reports the names in this attribute as supported.
/// </summary>
[AttributeUsage(AttributeTargets.Method)]
sealed class AnswersAttribute(params string[] targets) : Attribute
{
    public string[] Targets { get; } = targets;

    /// <summary>
    /// Gets the event that contains the answer. If it is null, the answer is passed to the callback of the call.
    /// </summary>
    public string? Event { get; init; }

    /// <summary>Gets an event without data that follows the answer, for example to report a closed panel.</summary>
    public string? NextEvent { get; init; }

    /// <summary>
    /// Gets whether a call without an answer waits until earlier requests are finished. Other calls without an answer run
    /// immediately.
    /// </summary>
    public bool IsQueued { get; init; }
}

/// <summary>Names the events that a service raises without a request.</summary>
[AttributeUsage(AttributeTargets.Class)]
sealed class RaisesAttribute(params string[] events) : Attribute
{
    public string[] Events { get; } = events;
}

/// <summary>
/// The exception that is thrown when a service rejects a request. The game receives the code, see <see cref="QSDK.ErrorCode"/>,
/// and the reason.
/// </summary>
sealed class RequestException(int code, string reason) : Exception(reason)
{
    public int Code { get; } = code;
}
