namespace Packer;

/// <summary>
/// The tiles of wide lands are bundles already, which come and go with the camera: they lie beside the store, below the same paths as in the
/// content.
/// </summary>
static class LandFiles
{
    const string Folder = "/RVTRelease/";

    public static bool IsOne(string path) => path.Contains(Folder, StringComparison.Ordinal);

    /// <summary>Leaves in the output exactly those of the content. Only what has changed is written.</summary>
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
            // A client that runs goes on reading the old one.
            file.CopyTo(copy.FullName + ".new", overwrite: true);
            File.Move(copy.FullName + ".new", copy.FullName, overwrite: true);
        }
    }

    static IEnumerable<FileInfo> In(string folder) =>
        new DirectoryInfo(folder).EnumerateFiles("*.ab", SearchOption.AllDirectories).Where(file => IsOne(file.FullName));
}
