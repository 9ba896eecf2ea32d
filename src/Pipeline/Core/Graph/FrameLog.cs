using Engine;

namespace NimbraRenderer;

/// <summary>
/// Logs the problems of a camera's frames. A problem that occurs in successive frames is only logged once; it is logged again
/// after a frame without it.
/// </summary>
public sealed class FrameLog
{
    List<string> lines = [];
    List<string> lastLines = [];

    /// <summary>Gets or sets the camera that the messages refer to.</summary>
    public Engine.Object? Context { get; set; }

    public void Info(string line)
    {
        if (IsNew(line))
            Debug.Log(line, Context);
    }

    /// <param name="about">The text that identifies the problem, if the message itself can differ between frames.</param>
    public void Error(string line, string? about = null)
    {
        if (IsNew(about ?? line))
            Debug.LogError(line, Context);
    }

    public void FrameEnd()
    {
        (lines, lastLines) = (lastLines, lines);
        lines.Clear();
    }

    bool IsNew(string line)
    {
        if (lines.Contains(line))
            return false;
        lines.Add(line);
        return !lastLines.Contains(line);
    }
}
