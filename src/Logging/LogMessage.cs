using System.ComponentModel;
using System.Runtime.CompilerServices;
using Ambrix;

namespace Logging;

/// <summary>
/// The interpolated string handler of the log methods. It formats text directly into a buffer of the calling thread. If the level
/// is disabled, the interpolated values are not evaluated.
/// </summary>
[InterpolatedStringHandler]
[EditorBrowsable(EditorBrowsableState.Never)]
public readonly ref struct LogMessage<TLevel>
    where TLevel : struct, ILogLevel
{
    internal readonly Utf8Buffer? Buffer;

    public LogMessage(int literalLength, int formattedCount, out bool isEnabled)
    {
        isEnabled = XLog.ShouldLog(TLevel.Level);
        if (isEnabled)
            Buffer = Utf8Buffer.Rent();
    }

    public void AppendLiteral(string text) => Buffer!.Append(text.AsSpan());

    public void AppendFormatted(string? text) => Buffer!.Append(text.AsSpan());

    public void AppendFormatted(ReadOnlySpan<char> text) => Buffer!.Append(text);

    public void AppendFormatted<T>(T value, string? format = null) => Buffer!.AppendValue(value, format);

    public void AppendFormatted<T>(T value, int alignment, string? format = null)
    {
        int start = Buffer!.Length;
        Buffer.AppendValue(value, format);
        int padding = Math.Max(0, Math.Abs(alignment) - (Buffer.Length - start));
        Buffer.Pad(start, before: alignment > 0 ? padding : 0, after: alignment > 0 ? 0 : padding);
    }
}
