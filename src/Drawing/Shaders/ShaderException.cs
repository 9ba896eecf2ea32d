namespace Engine.Rendering;

/// <summary>A fault in a shader's text, with the place as people look for it: file and line.</summary>
sealed class ShaderException(string file, int line, string fault) : Exception($"{file}({line}): {fault}");
