using System.Text;
using Debug = Engine.Debug;

namespace Kaldor;

// The file list of the package. Each call of Init loads it again, in the background.
sealed partial class Package
{
    CancellationTokenSource initCancellation = new();
    Task initTask = Task.CompletedTask;
    int pendingInits;
    volatile PackageResources? resources;
    volatile bool isInited;

    /// <summary>Gets whether a file list is loaded, and no download has shown that it is outdated.</summary>
    public bool IsInited => isInited;
    public bool IsIniting => Volatile.Read(ref pendingInits) > 0;

    /// <summary>
    /// Loads the file list. Each call raises one event of the downloader, unless the package is released before.
    /// </summary>
    public void Init(InitConfig config)
    {
        CancellationToken cancellationToken = initCancellation.Token;
        string url = config.url;
        string[] hosts = [.. config.backupHosts ?? []];
        string shippedJson = config.appBaseResJson;
        Interlocked.Increment(ref pendingInits);
        initTask = initTask
            .ContinueWith(_ => RunInit(url, hosts, shippedJson, cancellationToken), TaskScheduler.Default)
            .Unwrap();
    }

    /// <summary>
    /// Marks the file list as outdated, because the server did not provide a file as specified in the list. The next start loads
    /// the list again.
    /// </summary>
    public void MarkListOutdated(Resource resource)
    {
        if (IsListed(resource))
            isInited = false;
    }

    void RemoveList()
    {
        initCancellation.CancelAsync();
        initCancellation = new();
        isInited = false;
        resources = null;
    }

    async Task RunInit(string url, string[] hosts, string shippedJson, CancellationToken cancellationToken)
    {
        var info = new KVEXInitInfo { status = (int)KVEXStatusEnum.INIT_SUCCESS };
        try
        {
            await DownloadList(url, hosts, shippedJson, info, cancellationToken);
        }
        catch (OperationCanceledException)
        {
            Interlocked.Decrement(ref pendingInits);
            return;
        }
        catch (Exception e)
        {
            var error = DownloadException.FromException(e);
            info = new()
            {
                status = (int)KVEXStatusEnum.INIT_FAIL,
                errorCode = error.Code,
                errorMsg = error.Message,
            };
        }
        Interlocked.Decrement(ref pendingInits);
        CallbackQueue.Add(() => Downloader?.InvokeInitEvent(info));
    }

    async Task DownloadList(
        string url,
        string[] hosts,
        string shippedJson,
        KVEXInitInfo info,
        CancellationToken cancellationToken
    )
    {
        Uri address =
            FileSource.ParseWebAddress(url)
            ?? throw new DownloadException(
                DownloadErrorKind.Unavailable,
                string.IsNullOrEmpty(url) ? KaldorKvexErrorCode.kKvexPathIsEmpty : KaldorDownloadErrorCode.kUrlInvalid,
                $"\"{url}\" is not the address of a list."
            );
        string listPath = directory + ListExtension;
        var previous = resources ?? ReadPreviousList(listPath);
        PackageResources latest = null!;
        var source = new FileSource(address)
        {
            BackupAddresses = FileSource.GetBackupAddresses(address, hosts),
            MaxBytes = PackageList.MaxSize,
            Reader = part => latest = new(PackageList.Read(part.Handle), address, hosts, resources),
        };
        // Load the list into memory, so that existing files can be used even if the disk is full.
        using var part = PartFile.CreateInMemory();
        await new Transfer(source, Limit) { BypassesCaches = true }.Run(part, cancellationToken);
        latest.MarkShipped(ReadShippedList(shippedJson));

        var (added, deleted, modified) = latest.CompareWith(previous);
        lock (filesLock)
        {
            foreach (Resource resource in latest.All)
            {
                if (previous?.Find(resource.SavePath)?.Md5 != resource.Md5)
                    CheckExistingFile(resource);
                // A running download updates these values itself.
                if (resource.Download is not null)
                    continue;
                resource.IsDownloaded = HasFile(resource);
                var partialFile = new FileInfo(GetPartPath(resource));
                resource.PartBytes = partialFile.Exists ? partialFile.Length : 0;
            }
            // The directory does not exist if none of its files was ever downloaded.
            foreach (string path in deleted.Select(index => GetPath(previous!.Find(index)!)).Where(File.Exists))
                File.Delete(path);
            // At the path of a new file, there may be a directory whose files were deleted.
            foreach (string path in latest.All.Select(GetPath).Where(Directory.Exists))
                if (!Directory.EnumerateFiles(path, "*", SearchOption.AllDirectories).Any())
                    Directory.Delete(path, recursive: true);
            DeleteUnneededParts(latest);

            cancellationToken.ThrowIfCancellationRequested();
            resources = latest;
            isInited = true;
        }
        DownloadQueue.ApplyLatestList(this);
        RecordReplacedFiles(previous, latest);
        await SaveList(part, listPath);
        info.added = RangeStrUtil.ToRanges(added);
        info.deleted = RangeStrUtil.ToRanges(deleted);
        info.modified = RangeStrUtil.ToRanges(modified);
    }

    /// <summary>Saves a file list for the next run.</summary>
    static async Task SaveList(PartFile list, string path)
    {
        try
        {
            using var output = PartFile.Open(path + ".part", needsHash: false);
            try
            {
                output.Clear();
                await list.CopyTo(output);
                output.MoveTo(path);
            }
            catch
            {
                output.Delete();
                throw;
            }
        }
        catch (DownloadException e)
        {
            Debug.LogWarning($"Cannot write {path}, the previous version is kept: {e.Message}");
        }
    }

    /// <summary>
    /// Returns the file list of an earlier run, or null. If there is no earlier list, the content of every existing file is
    /// checked.
    /// </summary>
    static PackageResources? ReadPreviousList(string path)
    {
        try
        {
            return File.Exists(path) ? new(CompletedFile.ReadList(path), null, []) : null;
        }
        catch (DownloadException e)
        {
            Debug.LogWarning($"{path} is damaged: {e.Message}");
            return null;
        }
    }

    /// <summary>Returns the list of files that were installed with the application and need no download.</summary>
    static PackageList ReadShippedList(string json)
    {
        try
        {
            return string.IsNullOrWhiteSpace(json) ? new() : PackageList.Read(json);
        }
        catch (DownloadException e)
        {
            Debug.LogError($"Cannot read the list of installed files: {e.Message}");
            return new();
        }
    }

    /// <summary>
    /// Checks whether an existing file already has the content that the latest list specifies, and records the result in the
    /// modification time of the file. Only needed if the previous list does not contain this version.
    /// </summary>
    void CheckExistingFile(Resource resource)
    {
        var file = new FileInfo(GetPath(resource));
        if (!file.Exists || file.Length != resource.Size)
            return;
        file.LastWriteTimeUtc = CompletedFile.GetMd5(file.FullName) == resource.Md5 ? DateTime.UtcNow : outdatedTime;
    }

    /// <summary>Deletes incomplete files that are no longer needed.</summary>
    void DeleteUnneededParts(PackageResources latest)
    {
        if (!Directory.Exists(PartsDirectory))
            return;
        var neededHashes = latest.All.Where(resource => !resource.IsDownloaded).Select(resource => resource.Md5).ToHashSet();
        foreach (string path in Directory.GetFiles(PartsDirectory))
            if (!neededHashes.Contains(Path.GetFileName(path).Split('.')[0]))
                PartFile.Delete(path);
    }
}
