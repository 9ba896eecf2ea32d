namespace Engine.Sound;

/// <summary>
/// A scene object that plays sounds. The sound engine removes it when the object has been destroyed and its last sound has
/// ended.
/// </summary>
sealed class Emitter(SceneObject sceneObject, ulong id)
{
    public readonly Dictionary<string, string> Switches = [];
    public readonly Dictionary<string, float> Parameters = [];

    /// <summary>The volume of all sounds of the object, from 0 to 1.</summary>
    public float Volume = 1f;

    public SceneObject SceneObject => sceneObject;
    public ulong Id => id;

    /// <summary>Gets the current position of the object, or its last one if it was destroyed.</summary>
    public Vector3 Position { get; private set; } = sceneObject.transform.position;

    public void UpdatePosition()
    {
        if (sceneObject.Exists())
            Position = sceneObject.transform.position;
    }
}
