/*
 * Resolves asset paths to plain files below the given folders.
 */
using Engine;

namespace Walkable;

/// <summary>Loads unpacked assets from directories.</summary>
sealed class FolderAssets(params string[] folders) : IAssetResolver
{
    readonly LoadedAssets loaded = new();

    /// <summary>
    /// Earlier folders take precedence: a file in both the first and second comes from the first.
    /// </summary>
    public Engine.Object? Resolve(string path, Type type) =>
        folders.Select(folder => Path.Combine(folder, path)).FirstOrDefault(File.Exists) is { } file
            ? loaded.Get(path, type, _ => File.ReadAllBytes(file))
            : null;
}
