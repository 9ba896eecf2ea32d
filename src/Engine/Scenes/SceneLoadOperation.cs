namespace Engine;

/// <summary>An asynchronous operation that loads a scene.</summary>
public sealed class SceneLoadOperation : AsyncOperation
{
    readonly Func<bool>? isStillRequested;

    internal SceneLoadOperation(Func<bool>? isStillRequested) => this.isStillRequested = isStillRequested;

    /// <summary>
    /// Gets the scene. It is null until the scene opens. It remains null if the request was canceled, if
    /// <see cref="SceneManager.LoadScene"/> replaced all scenes in the meantime, or if the file cannot be read.
    /// </summary>
    public Scene? Scene { get; internal set; }

    internal bool IsStillRequested => isStillRequested?.Invoke() != false;
}
