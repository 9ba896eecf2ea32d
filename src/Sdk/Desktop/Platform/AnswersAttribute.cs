namespace Sdk.Desktop;

/// <summary>
/// Marks a method of a <see cref="PlatformService"/> that answers requests of the game. It takes their parameters as a JsonObject, or
/// nothing. The names that stand here are at once those that the platform side says it knows.
/// </summary>
[AttributeUsage(AttributeTargets.Method)]
sealed class AnswersAttribute(params string[] targets) : Attribute
{
    public string[] Targets { get; } = targets;

    /// <summary>The event that brings the answer. Without it the answer goes to who has called.</summary>
    public string? Event { get; init; }

    /// <summary>An event that follows it and only says that all is over.</summary>
    public string? Then { get; init; }

    /// <summary>For what nobody waits for: it must not overtake requests that somebody waits for.</summary>
    public bool InTurn { get; init; }
}

/// <summary>Names events that a service raises by itself.</summary>
[AttributeUsage(AttributeTargets.Class)]
sealed class RaisesAttribute(params string[] events) : Attribute
{
    public string[] Events { get; } = events;
}

/// <summary>Thrown by whoever cannot do what was asked: the game gets the code, see <see cref="QSDK.ErrorCode"/>, and the reason.</summary>
sealed class Refusal(int code, string reason) : Exception(reason)
{
    public int Code { get; } = code;
}
