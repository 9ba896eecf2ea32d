namespace Engine.Rendering;

/// <summary>A line of shader text that remembers where it was written.</summary>
readonly record struct SourceLine(string File, int Number, string Text)
{
    public ShaderException Fault(string fault) => new(File, Number, fault);
}
