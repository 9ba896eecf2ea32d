namespace Engine;

/// <summary>The load of a scene.</summary>
public sealed class SceneLoad : AsyncOperation
{
    readonly Func<bool>? isWanted;

    internal SceneLoad(Func<bool>? isWanted) => this.isWanted = isWanted;

    /// <summary>
    /// The opened scene. Null before it opens, and also afterwards if it did not open: it is no longer wanted, all scenes were replaced
    /// meanwhile, or its file cannot be read.
    /// </summary>
    public Scene? Scene { get; internal set; }

    internal bool IsWanted => isWanted?.Invoke() != false;
}
