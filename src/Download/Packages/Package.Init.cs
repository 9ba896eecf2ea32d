using System.Text;
using Debug = Engine.Debug;

namespace Kaldor;

// The file list of the package. It is loaded in the background, again at each start of the package.
sealed partial class Package
{
    CancellationTokenSource stopping = new();
    Task latestInit = Task.CompletedTask;
    int openInits;
    volatile PackageResources? resources;
    volatile bool isInited;

    /// <summary>Gets whether there is a file list that matches the files on the server, as far as is known.</summary>
    public bool IsInited => isInited;
    public bool IsIniting => Volatile.Read(ref openInits) > 0;

    /// <summary>Loads the file list. Each call raises one event of the downloader.</summary>
    public void Init(InitConfig config)
    {
        CancellationToken stop = stopping.Token;
        string url = config.url;
        string[] hosts = [.. config.backupHosts ?? []];
        string shipped = config.appBaseResJson;
        Interlocked.Increment(ref openInits);
        latestInit = latestInit.ContinueWith(_ => Init(url, hosts, shipped, stop), TaskScheduler.Default).Unwrap();
    }

    /// <summary>
    /// Marks the file list as outdated, because the server did not provide a file as specified in the list. The next start loads
    /// the list again.
    /// </summary>
    public void DoubtList(Resource resource)
    {
        if (IsListed(resource))
            isInited = false;
    }

    void StopInit()
    {
        stopping.CancelAsync();
        stopping = new();
        isInited = false;
        resources = null;
    }

    async Task Init(string url, string[] hosts, string shipped, CancellationToken stop)
    {
        var info = new KVEXInitInfo { status = (int)KVEXStatusEnum.INIT_SUCCESS };
        try
        {
            await FetchList(url, hosts, shipped, info, stop);
        }
        catch (OperationCanceledException)
        {
            Interlocked.Decrement(ref openInits);
            return;
        }
        catch (Exception e)
        {
            var fault = DownloadFault.Of(e);
            info = new()
            {
                status = (int)KVEXStatusEnum.INIT_FAIL,
                errorCode = fault.Code,
                errorMsg = fault.Message,
            };
        }
        Interlocked.Decrement(ref openInits);
        Reports.Add(() => Downloader?.InvokeInitEvent(info));
    }

    async Task FetchList(string url, string[] hosts, string shipped, KVEXInitInfo info, CancellationToken stop)
    {
        Uri address =
            FileSource.WebAddress(url)
            ?? throw new DownloadFault(
                FaultKind.Refused,
                string.IsNullOrEmpty(url) ? KaldorKvexErrorCode.kKvexPathIsEmpty : KaldorDownloadErrorCode.kUrlInvalid,
                $"\"{url}\" is not the address of a list."
            );
        string listPath = folder + ListEnding;
        var former = resources ?? ReadFormerList(listPath);
        PackageResources latest = null!;
        var source = new FileSource(address)
        {
            Backups = FileSource.OnHosts(address, hosts),
            MostBytes = PackageList.MaxSize,
            Read = part => latest = new(PackageList.Read(part.Content), address, hosts, resources),
        };
        // Load the list into memory, so that existing files can be used even if the disk is full.
        using var part = PartFile.InMemory();
        await new Transfer(source, Limit) { PassesCaches = true }.Run(part, stop);
        latest.MarkShipped(ReadShipped(shipped));

        var (added, deleted, modified) = latest.CompareWith(former);
        lock (placing)
        {
            foreach (Resource resource in latest.All)
            {
                if (former?.At(resource.SavePath)?.Md5 != resource.Md5)
                    CheckUnknown(resource);
                // A running download updates these values itself.
                if (resource.Fetch is not null)
                    continue;
                resource.IsHere = Holds(resource);
                var left = new FileInfo(PartOf(resource));
                resource.PartBytes = left.Exists ? left.Length : 0;
            }
            // The directory does not exist if none of its files was ever downloaded.
            foreach (string path in deleted.Select(index => PathOf(former!.At(index)!)).Where(File.Exists))
                File.Delete(path);
            // At the path of a new file, there may be a directory whose files were deleted.
            foreach (string path in latest.All.Select(PathOf).Where(Directory.Exists))
                if (!Directory.EnumerateFiles(path, "*", SearchOption.AllDirectories).Any())
                    Directory.Delete(path, recursive: true);
            ClearParts(latest);

            stop.ThrowIfCancellationRequested();
            resources = latest;
            isInited = true;
        }
        DownloadQueue.Renew(this);
        NoteReplaced(former, latest);
        await Keep(part, listPath);
        info.added = RangeStrUtil.RangesOf(added);
        info.deleted = RangeStrUtil.RangesOf(deleted);
        info.modified = RangeStrUtil.RangesOf(modified);
    }

    /// <summary>Saves a file list for the next run.</summary>
    static async Task Keep(PartFile list, string path)
    {
        try
        {
            using var kept = PartFile.Open(path + ".part", hasDigest: false);
            try
            {
                kept.Clear();
                await list.CopyTo(kept);
                kept.MoveTo(path);
            }
            catch
            {
                kept.Delete();
                throw;
            }
        }
        catch (DownloadFault e)
        {
            Debug.LogWarning($"Cannot write {path}, the previous version is kept: {e.Message}");
        }
    }

    /// <summary>
    /// Returns the file list of an earlier run, or null. Without it, the content of every existing file is checked.
    /// </summary>
    static PackageResources? ReadFormerList(string path)
    {
        try
        {
            return File.Exists(path) ? new(ArrivedFile.ReadList(path), null, []) : null;
        }
        catch (DownloadFault e)
        {
            Debug.LogWarning($"{path} is damaged: {e.Message}");
            return null;
        }
    }

    /// <summary>Returns the list of files that were installed with the application and need no download.</summary>
    static PackageList ReadShipped(string json)
    {
        try
        {
            return string.IsNullOrWhiteSpace(json) ? new() : PackageList.Read(json);
        }
        catch (DownloadFault e)
        {
            Debug.LogError($"Cannot read the list of installed files: {e.Message}");
            return new();
        }
    }

    /// <summary>
    /// Checks an existing file whose version is unknown, because no earlier list contains it. The modification time of the file
    /// records the result.
    /// </summary>
    void CheckUnknown(Resource resource)
    {
        var file = new FileInfo(PathOf(resource));
        if (!file.Exists || file.Length != resource.Size)
            return;
        file.LastWriteTimeUtc = ArrivedFile.GetMd5(file.FullName) == resource.Md5 ? DateTime.UtcNow : outdated;
    }

    /// <summary>Deletes incomplete files that are no longer needed.</summary>
    void ClearParts(PackageResources latest)
    {
        if (!Directory.Exists(PartsFolder))
            return;
        var wanted = latest.All.Where(resource => !resource.IsHere).Select(resource => resource.Md5).ToHashSet();
        foreach (string path in Directory.GetFiles(PartsFolder))
            if (!wanted.Contains(Path.GetFileName(path).Split('.')[0]))
                PartFile.Delete(path);
    }
}
