namespace Engine.Events;

/// <summary>
/// Implemented by objects that can be started again after they have ended, such as tweens. Such an object keeps its listeners
/// when it ends. An ended object and a script that refer to each other can still be freed when nothing else uses them.
/// </summary>
public interface IRepeatable
{
    /// <summary>
    /// Gets whether the object has ended. From then on, only code that has a reference to the object can start it again.
    /// </summary>
    bool IsOver { get; }
}
