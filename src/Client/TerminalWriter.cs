using System.Text;

namespace Client;

/// <summary>
/// Writes to the terminal. The output may be redirected to a file on a full disk. In that case, the text is lost and the game
/// continues. The default writer of .NET is not used, because it first examines the terminal, which takes time.
/// </summary>
sealed class TerminalWriter(Stream stream) : TextWriter
{
    public override Encoding Encoding => Encoding.UTF8;

    public override void Write(char value) => Write(value.ToString());

    public override void Write(string? value)
    {
        try
        {
            stream.Write(Encoding.GetBytes(value ?? ""));
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException) { }
    }

    /// <summary>Writes the line in a single call, so that it is not mixed with the output of other processes.</summary>
    public override void WriteLine(string? value) => Write(value + NewLine);
}
