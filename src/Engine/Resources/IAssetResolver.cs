namespace Engine;

/// <summary>A place where assets come from: the folder that the client brings along, an open bundle.</summary>
public interface IAssetResolver
{
    /// <summary>
    /// The asset at a path such as "textures/brick.png"; null when this place has none there that is a
    /// <paramref name="type"/>. The same path gives the same object for as long as that lives.
    /// </summary>
    Object? Resolve(string path, Type type);

    /// <summary>The file of the scene with this name; null when it is not here.</summary>
    SceneFile? FindScene(string name) => null;
}

/// <summary>The stored form of a scene.</summary>
public sealed record SceneFile(string Path, ReadOnlyMemory<byte> Text)
{
    const string Folder = "scenes/";

    /// <summary>Scenes are the JSON files of a folder of that name, wherever it is. What belongs to them may lie there too.</summary>
    public static bool IsScene(string path) =>
        path.EndsWith(".json", StringComparison.OrdinalIgnoreCase)
        && (
            path.StartsWith(Folder, StringComparison.OrdinalIgnoreCase)
            || path.Contains("/" + Folder, StringComparison.OrdinalIgnoreCase)
        );
}
