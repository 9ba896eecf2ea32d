namespace Engine;

/// <summary>
/// Marks an object that moves as a unit. There is no physics simulation: the settings are stored for scripts that read them.
/// </summary>
[ScriptApi]
public sealed class Rigidbody : Component
{
    public bool freezeRotation;
}
