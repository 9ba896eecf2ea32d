namespace Engine.Rendering;

/// <summary>The exception that is thrown when a shader file contains an error. The message starts with file and line.</summary>
sealed class ShaderException(string file, int line, string message) : Exception($"{file}({line}): {message}");
