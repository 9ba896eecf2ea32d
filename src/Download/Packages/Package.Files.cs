using System.Diagnostics.CodeAnalysis;
using System.Security.Cryptography;
using Ambrix.AssetBundles;

namespace Kaldor;

// The local files of the package. All methods can be called from any thread.
sealed partial class Package
{
    /// <summary>
    /// The modification time that marks a file as outdated or damaged although its size is correct. The file remains in use
    /// until the correct version is complete. FAT file systems do not support times before 1980.
    /// </summary>
    static readonly DateTime outdatedTime = new(1980, 1, 3, 0, 0, 0, DateTimeKind.Utc);

    /// <summary>
    /// Held while a downloaded file is moved to its path, and while a new list is compared with the existing files.
    /// </summary>
    readonly Lock filesLock = new();

    volatile CppVirtualFileSystem? store;

    /// <summary>Sets the store for all files that have a store name. Null selects plain files.</summary>
    public void SetStore(CppVirtualFileSystem? store)
    {
        this.store = store;
        foreach (Resource resource in resources?.All ?? [])
            resource.IsDownloaded = HasFile(resource);
    }

    string PartsDirectory => directory + ".parts";

    public string GetPath(Resource resource) => Path.Combine(directory, resource.SavePath);

    /// <summary>
    /// Returns the path of the incomplete file. Its name is the MD5 hash of the complete file, so that a download never continues
    /// another version.
    /// </summary>
    public string GetPartPath(Resource resource) => Path.Combine(PartsDirectory, resource.Md5);

    /// <summary>Returns whether the complete file exists on this computer.</summary>
    public bool HasFile(Resource resource)
    {
        if (resource.IsShipped)
            return true;
        if (TryGetStore(resource, out var store))
            return store.TryGetFileOffset(resource.StoreName, out _);
        var file = new FileInfo(GetPath(resource));
        return file.Exists && file.Length == resource.Size && file.LastWriteTimeUtc > outdatedTime;
    }

    /// <summary>
    /// Reads the complete file and returns whether its MD5 hash is correct. An incorrect file will be downloaded again. Files
    /// that were installed with the application are not read and count as correct.
    /// </summary>
    public bool IsCorrect(Resource resource)
    {
        if (!HasFile(resource) || resource.IsShipped)
            return resource.IsShipped;
        bool isInStore = TryGetStore(resource, out var store);
        string md5 = isInStore
            ? Convert.ToHexStringLower(MD5.HashData(store!.TryReadFile(resource.StoreName) ?? []))
            : CompletedFile.GetMd5(GetPath(resource));
        if (md5 == resource.Md5)
            return true;
        resource.IsDownloaded = false;
        if (isInStore)
            store!.RemoveFile(resource.StoreName);
        else
            File.SetLastWriteTimeUtc(GetPath(resource), outdatedTime);
        return false;
    }

    /// <summary>
    /// Moves a complete file to its path or into the store. For a file outside of the store, throws an exception if the latest
    /// file list no longer contains this version.
    /// </summary>
    public void SaveFile(PartFile part, Resource resource)
    {
        if (!TryGetStore(resource, out var store))
        {
            lock (filesLock)
            {
                if (
                    resources?.Find(resource.SavePath) is not { IsRemoved: false } latestVersion
                    || latestVersion.Md5 != resource.Md5
                )
                    throw new DownloadException(
                        DownloadErrorKind.Unavailable,
                        KaldorDownloadErrorCode.kMd5Invalid,
                        $"The latest file list no longer contains this version of {resource.Path}."
                    );
                part.MoveTo(GetPath(resource));
            }
            return;
        }
        try
        {
            if (store.AddFile(resource.StoreName, part.Handle, resource.Md5) < 0)
                throw new IOException($"Cannot add {resource.Path} to the store.");
            part.Delete();
        }
        catch (Exception e)
            when (e is IOException or UnauthorizedAccessException or InvalidOperationException or ArgumentException)
        {
            throw DownloadException.FromDiskError(e);
        }
    }

    public bool Delete(Resource resource)
    {
        if (!HasFile(resource) || resource.IsShipped)
            return false;
        resource.IsDownloaded = false;
        if (TryGetStore(resource, out var store))
            return store.RemoveFile(resource.StoreName);
        File.Delete(GetPath(resource));
        return true;
    }

    bool TryGetStore(Resource resource, [NotNullWhen(true)] out CppVirtualFileSystem? store)
    {
        store = resource.StoreName == "" ? null : this.store;
        return store is not null;
    }
}
