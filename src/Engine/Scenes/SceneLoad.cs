namespace Engine;

/// <summary>A scene on its way.</summary>
public sealed class SceneLoad : AsyncOperation
{
    /// <summary>Null until it has come, and for good when it does not: all scenes were replaced meanwhile, or its file cannot be read.</summary>
    public Scene? Scene { get; internal set; }
}
