using System.Diagnostics.CodeAnalysis;
using System.Security.Cryptography;
using Ambrix.AssetBundles;

namespace Kaldor;

// The local files of the package. All methods can be called from any thread.
sealed partial class Package
{
    /// <summary>
    /// The modification time that marks an outdated file with the same size as the new version. The file remains in use until the
    /// new version is complete. FAT file systems do not support times before 1980.
    /// </summary>
    static readonly DateTime outdated = new(1980, 1, 3, 0, 0, 0, DateTimeKind.Utc);

    /// <summary>
    /// Held while a downloaded file is moved to its path, and while a new list is compared with the existing files.
    /// </summary>
    readonly Lock placing = new();

    volatile CppVirtualFileSystem? store;

    /// <summary>Sets the store for all files that have a store name. Null selects plain files.</summary>
    public void SetStore(CppVirtualFileSystem? store)
    {
        this.store = store;
        foreach (Resource resource in resources?.All ?? [])
            resource.IsHere = Holds(resource);
    }

    string PartsFolder => folder + ".parts";

    public string PathOf(Resource resource) => Path.Combine(folder, resource.SavePath);

    /// <summary>
    /// Returns the path of the incomplete file. Its name is the MD5 hash of the complete file, so that a download never continues
    /// another version.
    /// </summary>
    public string PartOf(Resource resource) => Path.Combine(PartsFolder, resource.Md5);

    /// <summary>Returns whether the complete file exists on this computer.</summary>
    public bool Holds(Resource resource)
    {
        if (resource.IsShipped)
            return true;
        if (IsMember(resource, out var store))
            return store.TryGetFileOffset(resource.StoreName, out _);
        var file = new FileInfo(PathOf(resource));
        return file.Exists && file.Length == resource.Size && file.LastWriteTimeUtc > outdated;
    }

    /// <summary>
    /// Reads the complete file and returns whether its MD5 hash is correct. An incorrect file will be downloaded again.
    /// </summary>
    public bool IsCorrect(Resource resource)
    {
        if (!Holds(resource) || resource.IsShipped)
            return resource.IsShipped;
        bool isMember = IsMember(resource, out var store);
        string md5 = isMember
            ? Convert.ToHexStringLower(MD5.HashData(store!.TryReadFile(resource.StoreName) ?? []))
            : ArrivedFile.GetMd5(PathOf(resource));
        if (md5 == resource.Md5)
            return true;
        resource.IsHere = false;
        if (isMember)
            store!.RemoveFile(resource.StoreName);
        else
            File.SetLastWriteTimeUtc(PathOf(resource), outdated);
        return false;
    }

    /// <summary>
    /// Moves a complete file to its path or into the store. Throws an exception if a newer file list contains another version of
    /// the file.
    /// </summary>
    public void Take(PartFile part, Resource resource)
    {
        if (!IsMember(resource, out var store))
        {
            lock (placing)
            {
                if (resources?.At(resource.SavePath) is not { IsGone: false } latest || latest.Md5 != resource.Md5)
                    throw new DownloadFault(
                        FaultKind.Refused,
                        KaldorDownloadErrorCode.kMd5Invalid,
                        $"The latest file list no longer contains this version of {resource.Path}."
                    );
                part.MoveTo(PathOf(resource));
            }
            return;
        }
        try
        {
            if (store.AddFile(resource.StoreName, part.Content, resource.Md5) < 0)
                throw new IOException($"Cannot add {resource.Path} to the store.");
            part.Delete();
        }
        catch (Exception e)
            when (e is IOException or UnauthorizedAccessException or InvalidOperationException or ArgumentException)
        {
            throw DownloadFault.OfDisk(e);
        }
    }

    public bool Delete(Resource resource)
    {
        if (!Holds(resource) || resource.IsShipped)
            return false;
        resource.IsHere = false;
        if (IsMember(resource, out var store))
            return store.RemoveFile(resource.StoreName);
        File.Delete(PathOf(resource));
        return true;
    }

    bool IsMember(Resource resource, [NotNullWhen(true)] out CppVirtualFileSystem? store)
    {
        store = resource.StoreName == "" ? null : this.store;
        return store is not null;
    }
}
