namespace Packer;

/// <summary>
/// Copies the tiles of open-world terrains. The tiles are already bundles, which are loaded and unloaded as the camera moves.
/// They are stored next to the store, with the same relative paths as in the content.
/// </summary>
static class LandFiles
{
    const string Folder = "/RVTRelease/";

    public static bool IsOne(string path) => path.Contains(Folder, StringComparison.Ordinal);

    /// <summary>Makes the output contain exactly the tiles of the content. Only files that have changed are written.</summary>
    public static void Copy(string[] contentFolders, string outputFolder)
    {
        var files = contentFolders
            .SelectMany(folder => In(folder).Select(file => (file, Path: Path.GetRelativePath(folder, file.FullName))))
            .DistinctBy(each => each.Path)
            .ToDictionary(each => each.Path, each => each.file);
        foreach (
            FileInfo gone in In(outputFolder).Where(file => !files.ContainsKey(Path.GetRelativePath(outputFolder, file.FullName)))
        )
            gone.Delete();
        foreach (var (path, file) in files)
        {
            var copy = new FileInfo(Path.Combine(outputFolder, path));
            if (copy.Exists && copy.Length == file.Length && copy.LastWriteTimeUtc == file.LastWriteTimeUtc)
                continue;
            copy.Directory!.Create();
            // Running clients continue to read the old file.
            file.CopyTo(copy.FullName + ".new", overwrite: true);
            File.Move(copy.FullName + ".new", copy.FullName, overwrite: true);
        }
    }

    static IEnumerable<FileInfo> In(string folder) =>
        new DirectoryInfo(folder).EnumerateFiles("*.ab", SearchOption.AllDirectories).Where(file => IsOne(file.FullName));
}
