namespace Packer;

/// <summary>
/// Copies the tiles of open-world terrains. The tiles are already bundles, which are loaded and unloaded as the camera moves.
/// They are stored next to the store, with the same relative paths as in the content.
/// </summary>
static class TerrainFiles
{
    const string TerrainDirectory = "/RVTRelease/";

    public static bool IsTerrainFile(string path) => path.Contains(TerrainDirectory, StringComparison.Ordinal);

    /// <summary>Makes the output contain exactly the tiles of the content. Only files that have changed are written.</summary>
    public static void Copy(string[] contentDirectories, string outputDirectory)
    {
        var files = contentDirectories
            .SelectMany(directory =>
                EnumerateFiles(directory).Select(file => (file, Path: Path.GetRelativePath(directory, file.FullName)))
            )
            .DistinctBy(entry => entry.Path)
            .ToDictionary(entry => entry.Path, entry => entry.file);
        foreach (
            FileInfo obsoleteFile in EnumerateFiles(outputDirectory)
                .Where(file => !files.ContainsKey(Path.GetRelativePath(outputDirectory, file.FullName)))
        )
            obsoleteFile.Delete();
        foreach (var (path, file) in files)
        {
            var copy = new FileInfo(Path.Combine(outputDirectory, path));
            if (copy.Exists && copy.Length == file.Length && copy.LastWriteTimeUtc == file.LastWriteTimeUtc)
                continue;
            copy.Directory!.Create();
            // Running clients continue to read the old file.
            file.CopyTo(copy.FullName + ".new", overwrite: true);
            File.Move(copy.FullName + ".new", copy.FullName, overwrite: true);
        }
    }

    static IEnumerable<FileInfo> EnumerateFiles(string directory) =>
        new DirectoryInfo(directory)
            .EnumerateFiles("*.ab", SearchOption.AllDirectories)
            .Where(file => IsTerrainFile(file.FullName));
}
