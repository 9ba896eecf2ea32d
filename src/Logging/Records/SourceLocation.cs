namespace Logging;

/// <summary>The source location of a log record. Line 0 means that the location is unknown.</summary>
public readonly ref struct SourceLocation(ReadOnlySpan<byte> file, int line, ReadOnlySpan<byte> function)
{
    public ReadOnlySpan<byte> File { get; } = file;
    public int Line { get; } = line;
    public ReadOnlySpan<byte> Function { get; } = function;
}
