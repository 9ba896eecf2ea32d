using System.Text;

namespace Client;

/// <summary>
/// What the client says on the terminal. A desktop may have put a file in its place, whose disk can be full: the words are lost then, and
/// the game goes on.
/// </summary>
sealed class Terminal(TextWriter terminal) : TextWriter
{
    public override Encoding Encoding => terminal.Encoding;

    public override void Write(char value) => Write(value.ToString());

    public override void Write(string? value)
    {
        try
        {
            terminal.Write(value);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException) { }
    }

    /// <summary>In one piece, since others write there, too.</summary>
    public override void WriteLine(string? value) => Write(value + NewLine);
}
