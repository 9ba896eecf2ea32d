using Engine;

namespace NimbraRenderer;

/// <summary>
/// Logs what goes wrong in a camera's frames. What is wrong in one frame is mostly wrong in the next one too, so a line
/// comes again only after a frame without it.
/// </summary>
public sealed class FrameLog
{
    List<string> lines = [];
    List<string> lastLines = [];

    /// <summary>The camera that the lines are about.</summary>
    public Engine.Object? Context { get; set; }

    public void Info(string line)
    {
        if (IsNew(line))
            Debug.Log(line, Context);
    }

    /// <param name="about">What makes it the same line, where the rest of it can differ from frame to frame.</param>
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
