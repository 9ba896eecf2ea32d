namespace Engine;

/// <summary>
/// The catalog of all assets of the game by name, including those whose bundle is not open yet. A higher project implements the
/// interface and registers the catalog with <see cref="Resources.SetCatalog"/>.
/// </summary>
public interface IAssetCatalog : IAssetResolver
{
    /// <summary>
    /// Returns the paths that a name can refer to, in order of priority. Scripts omit the folder that contains all assets of the
    /// game.
    /// </summary>
    IEnumerable<string> GetPaths(string name);

    /// <summary>
    /// Loads the asset at a path. Its bundle is opened if necessary and stays open as long as the asset is referenced. The asset
    /// is null if there is none of the type or if it is still being downloaded. Returns false if the catalog does not contain the
    /// path.
    /// </summary>
    bool TryLoad(string path, Type type, out Object? asset);

    /// <summary>
    /// Returns whether the asset at a path, or an asset that it depends on, must still be downloaded. The call also starts the
    /// download.
    /// </summary>
    bool IsDownloading(string path);
}
