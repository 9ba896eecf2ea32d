using Ambrix.AssetBundles;

namespace Kaldor;

/// <summary>
/// A resource package: a list of files on a server, and the folder here that they come into. Those that a store takes go there
/// when one is attached. Scripts use it through its <see cref="KVEXDownloader"/>, on the main thread.
/// </summary>
sealed partial class Package
{
    /// <summary>About a minute of a broken line.</summary>
    const int UsualTries = 8;

    const string ListEnding = ".list";

    /// <summary>Other threads read it, so it is replaced and never changed.</summary>
    static Package[] all = [];

    /// <summary>Where packages lie, unless somebody says otherwise.</summary>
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

    /// <summary>What scripts use it through; null after they have released it.</summary>
    public KVEXDownloader? Downloader { get; set; }

    public int MaxParallelCount { get; set; } = DownloadQueue.MostAtOnce;
    public int Tries { get; set; } = UsualTries;
    public SpeedLimit Limit { get; } = new();
    public PackageSession Session { get; }

    /// <summary>All files by the latest list; null while there is none.</summary>
    public PackageResources? Resources => resources;

    /// <summary>Whether the latest list has the file, and the same version of it.</summary>
    public bool IsListed(Resource resource) => resources?.At(resource.SavePath) == resource;

    /// <summary>
    /// The package of these names, which has the same number for as long as the program runs. Names that lead to the same folder, as
    /// with and without a slash at the end, mean the same one.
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

    /// <summary>Ends everything that is under way, and forgets the list and the batches. The files stay.</summary>
    public void Release()
    {
        Pause(-1);
        batches.Clear();
        StopInit();
    }

    /// <summary>Answers the number of the new batch; -1 when there is nothing that it could be of.</summary>
    public int CreateBatch(Resource[]? files, bool isSequential)
    {
        if (files is null || resources is null)
            return -1;
        int id = ++latestBatch;
        batches.Add(id, new(this, id, files, isSequential));
        return id;
    }

    public Batch? BatchOf(int id) => batches.GetValueOrDefault(id);

    /// <summary>Starts a batch, or all with -1.</summary>
    public void Start(int id)
    {
        foreach (Batch batch in Named(id))
            DownloadQueue.Start(batch);
    }

    /// <summary>Pauses a batch, or all with -1.</summary>
    public void Pause(int id)
    {
        foreach (Batch batch in Named(id))
            DownloadQueue.Pause(batch);
    }

    /// <summary>Deletes all files that no batch asks for.</summary>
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
