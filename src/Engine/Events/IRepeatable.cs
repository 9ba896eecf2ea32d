namespace Engine.Events;

/// <summary>
/// Implemented by objects that can be started again after they have ended, such as tweens. They keep their listeners when they
/// end. The garbage collector can still free an ended object and a script that refer to each other.
/// </summary>
public interface IRepeatable
{
    /// <summary>
    /// Gets whether the object has ended. From then on, only code that has a reference to the object can start it again.
    /// </summary>
    bool IsOver { get; }
}
