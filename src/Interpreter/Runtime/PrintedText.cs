using System.Text;

namespace Interpreter.Runtime;

/// <summary>
/// Joins what scripts print into whole texts: <c>print("a", "b")</c> writes "a", " ", "b" and the line end one by one. A text
/// goes out when a line end closes it, so a traceback that is written at once stays in one piece.
/// </summary>
/// <remarks>Scripts write while they hold the interpreter lock, and so does whoever flushes; no other lock is needed.</remarks>
public sealed class PrintedText(Action<string> receiver)
{
    readonly StringBuilder open = new();

    public void Write(string text)
    {
        open.Append(text);
        if (text.EndsWith('\n'))
            Flush();
    }

    /// <summary>Hands on what was printed without a line end. Empty lines are dropped.</summary>
    public void Flush()
    {
        if (open.Length == 0)
            return;
        string text = open.ToString().TrimEnd('\n');
        open.Clear();
        if (text.Length > 0)
            receiver(text);
    }
}
