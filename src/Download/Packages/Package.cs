using Ambrix.AssetBundles;

namespace Kaldor;

/// <summary>
/// A resource package: a list of files on a server, and the local directory for these files. If a store is attached, files with a
/// store name are saved there. Scripts use a package through its <see cref="KVEXDownloader"/>, on the main thread.
/// </summary>
sealed partial class Package
{
    /// <summary>The default number of attempts per file. With an interrupted connection, they take about a minute.</summary>
    const int UsualTries = 8;

    const string ListEnding = ".list";

    /// <summary>All packages. Other threads read this array, so it is replaced instead of modified.</summary>
    static Package[] all = [];

    /// <summary>The default directory for packages.</summary>
    static string sandbox = "";

    readonly string folder;
    readonly Dictionary<int, Batch> batches = [];
    int latestBatch;

    Package(string folder)
    {
        this.folder = folder;
        Session = new(this);
    }

    public int Id { get; private init; }

    /// <summary>Gets or sets the downloader that scripts use, or null after its release.</summary>
    public KVEXDownloader? Downloader { get; set; }

    public int MaxParallelCount { get; set; } = DownloadQueue.MostAtOnce;
    public int Tries { get; set; } = UsualTries;
    public SpeedLimit Limit { get; } = new();
    public PackageSession Session { get; }

    /// <summary>Gets the files of the latest file list, or null if there is no list.</summary>
    public PackageResources? Resources => resources;

    /// <summary>Returns whether the latest file list contains this version of a file.</summary>
    public bool IsListed(Resource resource) => resources?.At(resource.SavePath) == resource;

    /// <summary>
    /// Returns the package with these names. Its ID is valid until the process ends. Names that lead to the same directory, for
    /// example with and without a slash at the end, refer to the same package.
    /// </summary>
    public static Package Obtain(string name, string parentPath, string subPath)
    {
        sandbox = AssetPathHelper.MakePersistentLoadPath("");
        string root = Path.Combine(sandbox, parentPath);
        string folder = Path.TrimEndingDirectorySeparator(Path.GetFullPath(Path.Join(root, subPath, name)));
        if (Array.Find(all, package => package.folder == folder) is { } known)
            return known;
        all = [.. all, new(folder) { Id = all.Length + 1 }];
        return all[^1];
    }

    public static Package? Find(long id) => id > 0 && id <= all.Length ? all[(int)id - 1] : null;

    /// <summary>Stops all downloads, and removes the file list and the batches. The files are kept.</summary>
    public void Release()
    {
        Pause(-1);
        batches.Clear();
        StopInit();
    }

    /// <summary>Creates a batch and returns its ID, or -1 if the package has no file list.</summary>
    public int CreateBatch(Resource[]? files, bool isSequential)
    {
        if (files is null || resources is null)
            return -1;
        int id = ++latestBatch;
        batches.Add(id, new(this, id, files, isSequential));
        return id;
    }

    public Batch? BatchOf(int id) => batches.GetValueOrDefault(id);

    /// <summary>Starts a batch, or all batches if the ID is -1.</summary>
    public void Start(int id)
    {
        foreach (Batch batch in Named(id))
            DownloadQueue.Start(batch);
    }

    /// <summary>Pauses a batch, or all batches if the ID is -1.</summary>
    public void Pause(int id)
    {
        foreach (Batch batch in Named(id))
            DownloadQueue.Pause(batch);
    }

    /// <summary>Deletes all files that belong to no batch.</summary>
    public void ClearOthers()
    {
        var wanted = batches.Values.SelectMany(batch => batch.Resources).Select(resource => resource.SavePath).ToHashSet();
        foreach (Resource resource in resources?.Known ?? [])
            if (!wanted.Contains(resource.SavePath) && Holds(resource))
                Delete(resource);
    }

    Batch[] Named(int id) =>
        id == -1 ? [.. batches.Values]
        : BatchOf(id) is { } batch ? [batch]
        : [];
}
