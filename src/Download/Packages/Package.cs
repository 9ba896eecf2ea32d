using Ambrix.AssetBundles;

namespace Kaldor;

/// <summary>
/// A resource package: a list of files on a server, and the local directory for these files. If a store is attached, files with a
/// store name are saved there. Scripts use a package through its <see cref="KVEXDownloader"/>, on the main thread.
/// </summary>
sealed partial class Package
{
    /// <summary>The default number of attempts per file. With an interrupted connection, they take about a minute.</summary>
    const int DefaultMaxAttempts = 8;

    const string ListExtension = ".list";

    /// <summary>All packages. Other threads read this array, so it is replaced instead of modified.</summary>
    static Package[] allPackages = [];

    /// <summary>The default directory for packages.</summary>
    static string defaultDirectory = "";

    readonly string directory;
    readonly Dictionary<int, Batch> batches = [];
    int latestBatchId;

    Package(string directory)
    {
        this.directory = directory;
        Session = new(this);
    }

    public int Id { get; private init; }

    /// <summary>Gets or sets the downloader that scripts use, or null if there is none.</summary>
    public KVEXDownloader? Downloader { get; set; }

    public int MaxParallelCount { get; set; } = DownloadQueue.MaxConcurrentDownloads;
    public int MaxAttempts { get; set; } = DefaultMaxAttempts;
    public SpeedLimit Limit { get; } = new();
    public PackageSession Session { get; }

    /// <summary>Gets the files of the latest file list, or null if there is no list.</summary>
    public PackageResources? Resources => resources;

    /// <summary>Returns whether the latest file list contains this version of a file.</summary>
    public bool IsListed(Resource resource) => resources?.Find(resource.SavePath) == resource;

    /// <summary>
    /// Returns the package with these names. Its ID is valid until the process ends. Names that lead to the same directory, for
    /// example with and without a slash at the end, refer to the same package.
    /// </summary>
    public static Package GetOrCreate(string name, string parentPath, string subPath)
    {
        defaultDirectory = AssetPathHelper.MakePersistentLoadPath("");
        string parentDirectory = Path.Combine(defaultDirectory, parentPath);
        string directory = Path.TrimEndingDirectorySeparator(Path.GetFullPath(Path.Join(parentDirectory, subPath, name)));
        if (Array.Find(allPackages, package => package.directory == directory) is { } existing)
            return existing;
        allPackages = [.. allPackages, new(directory) { Id = allPackages.Length + 1 }];
        return allPackages[^1];
    }

    public static Package? Find(long id) => id > 0 && id <= allPackages.Length ? allPackages[(int)id - 1] : null;

    /// <summary>Stops all downloads, and removes the file list and the batches. The files are kept.</summary>
    public void Release()
    {
        PauseBatches(-1);
        batches.Clear();
        RemoveList();
    }

    /// <summary>Creates a batch and returns its ID, or -1 if the package has no file list.</summary>
    public int CreateBatch(Resource[]? files, bool isSequential)
    {
        if (files is null || resources is null)
            return -1;
        int id = ++latestBatchId;
        batches.Add(id, new(this, id, files, isSequential));
        return id;
    }

    public Batch? FindBatch(int id) => batches.GetValueOrDefault(id);

    /// <summary>Starts a batch, or all batches if the ID is -1.</summary>
    public void StartBatches(int id)
    {
        foreach (Batch batch in GetBatches(id))
            DownloadQueue.Start(batch);
    }

    /// <summary>Pauses a batch, or all batches if the ID is -1.</summary>
    public void PauseBatches(int id)
    {
        foreach (Batch batch in GetBatches(id))
            DownloadQueue.Pause(batch);
    }

    /// <summary>Deletes all files that belong to no batch.</summary>
    public void DeleteFilesWithoutBatch()
    {
        var batchPaths = batches.Values.SelectMany(batch => batch.Resources).Select(resource => resource.SavePath).ToHashSet();
        foreach (Resource resource in resources?.AllWithRemoved ?? [])
            if (!batchPaths.Contains(resource.SavePath) && HasFile(resource))
                Delete(resource);
    }

    Batch[] GetBatches(int id) =>
        id == -1 ? [.. batches.Values]
        : FindBatch(id) is { } batch ? [batch]
        : [];
}
