/*
 * Resolves an asset path against the directories in the order given, so the first one that holds
 * the file wins, and returns null if none does.
 */
using Engine;

namespace BakeNavMesh;

/// <summary>Loads unpacked assets from directories.</summary>
sealed class DirectoryAssets(params string[] directories) : IAssetResolver
{
    readonly AssetCache loadedAssets = new();

    public Engine.Object? Resolve(string path, Type type) =>
        directories.Select(directory => Path.Combine(directory, path)).FirstOrDefault(File.Exists) is { } file
            ? loadedAssets.Get(path, type, _ => File.ReadAllBytes(file))
            : null;
}
