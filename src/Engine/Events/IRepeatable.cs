namespace Engine.Events;

/// <summary>
/// Something that can begin anew when it is over, and keeps its listeners for that; other things drop theirs. A script that holds it
/// and listens to it can be freed all the same, once it is over.
/// </summary>
public interface IRepeatable
{
    /// <summary>The client is through with it: only who holds it can begin it anew.</summary>
    bool IsOver { get; }
}
