namespace Engine.Platform;

/// <summary>Why the program cannot start, in one sentence for the person in front of it.</summary>
public sealed class StartException(string message) : Exception(message);
