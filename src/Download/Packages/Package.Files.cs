using System.Diagnostics.CodeAnalysis;
using System.Security.Cryptography;
using Ambrix.AssetBundles;

namespace Kaldor;

// Where the files of a package lie. All of this may run on any thread.
sealed partial class Package
{
    /// <summary>
    /// The time that a file gets which is not the one of the list any more, though it has the same size. It stays in use until the
    /// new one is whole. Memory cards (FAT) know no time before 1980.
    /// </summary>
    static readonly DateTime outdated = new(1980, 1, 3, 0, 0, 0, DateTimeKind.Utc);

    /// <summary>Held while a file comes into its place, and while a new list looks at what is there.</summary>
    readonly Lock placing = new();

    volatile CppVirtualFileSystem? store;

    /// <summary>Sets the store that takes what has a name for it; null for plain files.</summary>
    public void SetStore(CppVirtualFileSystem? store)
    {
        this.store = store;
        foreach (Resource resource in resources?.All ?? [])
            resource.IsHere = Holds(resource);
    }

    string PartsFolder => folder + ".parts";

    public string PathOf(Resource resource) => Path.Combine(folder, resource.SavePath);

    /// <summary>Half a file lies under the MD5 of the whole, so that it never continues another version.</summary>
    public string PartOf(Resource resource) => Path.Combine(PartsFolder, resource.Md5);

    /// <summary>Whether the whole file is on this machine.</summary>
    public bool Holds(Resource resource)
    {
        if (resource.IsShipped)
            return true;
        if (IsMember(resource, out var store))
            return store.TryGetFileOffset(resource.StoreName, out _);
        var file = new FileInfo(PathOf(resource));
        return file.Exists && file.Length == resource.Size && file.LastWriteTimeUtc > outdated;
    }

    /// <summary>Reads the whole file to see whether it is right. One that is not will be asked for again.</summary>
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

    /// <summary>Puts a file that is whole into its place, unless a list that came meanwhile has another version of it.</summary>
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
                        $"The latest list does not have this {resource.Path} any more."
                    );
                part.MoveTo(PathOf(resource));
            }
            return;
        }
        try
        {
            if (store.AddFile(resource.StoreName, part.Content, resource.Md5) < 0)
                throw new IOException($"The store did not take {resource.Path}.");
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
