namespace Engine;

/// <summary>
/// Knows all assets of the game by their names, also those whose place is not open yet. A project above this one has it and gives it to
/// <see cref="Resources.UseCatalogue"/>.
/// </summary>
public interface IAssetCatalogue : IAssetResolver
{
    /// <summary>
    /// The paths that a name can mean, the first one before the others: scripts leave out the folder in which all assets of the
    /// game lie.
    /// </summary>
    IEnumerable<string> PathsOf(string name);

    /// <summary>
    /// The asset at a path, whose place is opened for it and stays open for as long as somebody refers to the asset. Null when there is
    /// none of the type, and while it is on its way. False for a path that the catalogue does not know.
    /// </summary>
    bool TryLoad(string path, Type type, out Object? asset);

    /// <summary>Whether the asset at a path, or something that it needs, has yet to be downloaded. Asking has it fetched.</summary>
    bool IsComing(string path);
}
