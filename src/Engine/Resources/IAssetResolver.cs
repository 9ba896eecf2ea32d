namespace Engine;

/// <summary>A source of assets, such as the content folder of the client or an open bundle.</summary>
public interface IAssetResolver
{
    /// <summary>
    /// Returns the asset at a path such as "textures/brick.png", or null if the source has no asset of the
    /// <paramref name="type"/> there. Repeated calls return the same object as long as it exists.
    /// </summary>
    Object? Resolve(string path, Type type);

    /// <summary>Returns the file of the scene with the given name, or null if the source does not contain it.</summary>
    SceneFile? FindScene(string name) => null;
}

/// <summary>The file of a scene: its path and its JSON text.</summary>
public sealed record SceneFile(string Path, ReadOnlyMemory<byte> Text)
{
    const string SceneDirectory = "scenes/";

    /// <summary>
    /// Returns whether the path is that of a scene. Scenes are the JSON files in a folder named "scenes" at any level. The folder
    /// may also contain other files.
    /// </summary>
    public static bool IsScene(string path) =>
        path.EndsWith(".json", StringComparison.OrdinalIgnoreCase)
        && (
            path.StartsWith(SceneDirectory, StringComparison.OrdinalIgnoreCase)
            || path.Contains("/" + SceneDirectory, StringComparison.OrdinalIgnoreCase)
        );
}
