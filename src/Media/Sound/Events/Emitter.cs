namespace Engine.Sound;

/// <summary>A scene object that sounds come from. It is known from its first sound on, until the last one after its end.</summary>
sealed class Emitter(SceneObject sceneObject, ulong id)
{
    public readonly Dictionary<string, string> Switches = [];
    public readonly Dictionary<string, float> Parameters = [];

    /// <summary>0 to 1, for all sounds of the object.</summary>
    public float Volume = 1f;

    public SceneObject SceneObject => sceneObject;
    public ulong Id => id;

    /// <summary>Where the object is, or was last.</summary>
    public Vector3 Position { get; private set; } = sceneObject.transform.position;

    public void Follow()
    {
        if (sceneObject.Exists())
            Position = sceneObject.transform.position;
    }
}
