namespace Engine;

/// <summary>
/// Marks an object that moves as a whole. There is no simulation, so nothing but the game moves or turns it; the settings are
/// kept for those who ask.
/// </summary>
[ScriptApi]
public sealed class Rigidbody : Component
{
    public bool freezeRotation;
}
