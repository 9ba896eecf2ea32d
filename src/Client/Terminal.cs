using System.Text;

namespace Client;

/// <summary>
/// What the client says on the terminal. A desktop may have put a file in its place, whose disk can be full: the words are lost then, and
/// the game goes on. The runtime's own writer would first find out what the terminal is like, which takes a while.
/// </summary>
sealed class Terminal(Stream terminal) : TextWriter
{
    public override Encoding Encoding => Encoding.UTF8;

    public override void Write(char value) => Write(value.ToString());

    public override void Write(string? value)
    {
        try
        {
            terminal.Write(Encoding.GetBytes(value ?? ""));
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException) { }
    }

    /// <summary>In one piece, since others write there, too.</summary>
    public override void WriteLine(string? value) => Write(value + NewLine);
}
