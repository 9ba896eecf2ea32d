namespace Engine.Platform;

/// <summary>
/// The exception that is thrown when the program cannot start. The message is a single sentence for the player.
/// </summary>
public sealed class StartException(string message) : Exception(message);
