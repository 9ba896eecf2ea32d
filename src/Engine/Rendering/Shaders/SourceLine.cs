namespace Engine.Rendering;

/// <summary>A line of shader text that remembers where it was written.</summary>
readonly record struct SourceLine(string File, int Number, string Text)
{
    public ShaderException Fault(string fault) => new(File, Number, fault);

    public static IEnumerable<SourceLine> Read(string file)
    {
        string text = ShaderFiles.Read(file) ?? throw new ShaderException(file, 1, "there is no such file");
        int number = 0;
        foreach (string line in text.Split('\n'))
            yield return new(file, ++number, line.TrimEnd('\r'));
    }
}
