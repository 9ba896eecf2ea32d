namespace Engine.Rendering;

/// <summary>A line of shader source with its file and line number.</summary>
readonly record struct SourceLine(string File, int Number, string Text)
{
    public ShaderException Error(string message) => new(File, Number, message);
}
