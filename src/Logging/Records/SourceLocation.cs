namespace Logging;

/// <summary>Where a record was written. Line 0 means that nobody knows.</summary>
public readonly ref struct SourceLocation(ReadOnlySpan<byte> file, int line, ReadOnlySpan<byte> function)
{
    public ReadOnlySpan<byte> File { get; } = file;
    public int Line { get; } = line;
    public ReadOnlySpan<byte> Function { get; } = function;
}
