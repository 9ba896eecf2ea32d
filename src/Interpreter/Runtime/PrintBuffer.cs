using System.Text;

namespace Interpreter.Runtime;

/// <summary>
/// Combines the parts that scripts print into complete messages. <c>print("a", "b")</c> writes "a", " ", "b" and the line break
/// separately. A message ends when a part ends with a line break, so that a traceback that is written in one call remains a
/// single message.
/// </summary>
/// <remarks>All callers hold the interpreter lock, so no other lock is needed.</remarks>
public sealed class PrintBuffer(Action<string> receiver)
{
    readonly StringBuilder pendingText = new();

    public void Write(string text)
    {
        pendingText.Append(text);
        if (text.EndsWith('\n'))
            Flush();
    }

    /// <summary>
    /// Passes the pending text to the receiver, without line breaks at its end. Text that consists only of line breaks is
    /// dropped.
    /// </summary>
    public void Flush()
    {
        if (pendingText.Length == 0)
            return;
        string text = pendingText.ToString().TrimEnd('\n');
        pendingText.Clear();
        if (text.Length > 0)
            receiver(text);
    }
}
