using Engine;

namespace NimbraRenderer;

/// <summary>
/// Logs the problems of a camera's frames. A problem that occurs in successive frames is only logged once; it is logged again
/// after a frame without it.
/// </summary>
public sealed class FrameLog
{
    List<string> messages = [];
    List<string> previousMessages = [];

    /// <summary>Gets or sets the camera that the messages refer to.</summary>
    public Engine.Object? Context { get; set; }

    public void Info(string message)
    {
        if (IsNew(message))
            Debug.Log(message, Context);
    }

    /// <param name="key">The text that identifies the problem, if the message itself can differ between frames.</param>
    public void Error(string message, string? key = null)
    {
        if (IsNew(key ?? message))
            Debug.LogError(message, Context);
    }

    public void FrameEnd()
    {
        (messages, previousMessages) = (previousMessages, messages);
        messages.Clear();
    }

    bool IsNew(string message)
    {
        if (messages.Contains(message))
            return false;
        messages.Add(message);
        return !previousMessages.Contains(message);
    }
}
