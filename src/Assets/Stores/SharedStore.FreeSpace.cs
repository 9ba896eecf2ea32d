using Engine;
using TamberEngine.Native;

namespace Ambrix.AssetBundles;

// Members do not move, and a free block is only reused for a member of the same size. To release the disk space of removed
// members anyway, free blocks become holes in the data file. This happens after the removals were flushed to the disk. Otherwise,
// the members would exist again after a power cut, but without their bytes.
partial class SharedStore
{
    int removalCount;
    bool isReleasingSpace;

    /// <summary>
    /// Releases the disk space of removed members in the background, unless another client may still read them.
    /// </summary>
    public void ReleaseSpaceInBackground()
    {
        removalCount++;
        if (isReleasingSpace)
            return;
        isReleasingSpace = true;
        NativeFile table = TableFile!;
        Task.Run(() =>
        {
            while (true)
            {
                int countBeforeFlush = Volatile.Read(ref removalCount);
                bool isOnDisk = TryFlush(table);
                lock (SyncRoot)
                {
                    if (isOnDisk && countBeforeFlush != removalCount)
                        continue;
                    isReleasingSpace = false;
                    if (isOnDisk && TableFile == table && !Users.HasReaders)
                        ReleaseSpace();
                    return;
                }
            }
        });
    }

    void ReleaseSpace()
    {
        foreach (var entry in FreeEntries.Values.SelectMany(entries => entries))
        {
            if (entry.BlockSize == 0 || entry.IsHole || BundleContent.IsOpen(StorePath, entry.BlockOffset))
                continue;
            StoreFile!.ReleaseRange(entry.BlockOffset, entry.BlockSize);
            entry.IsHole = true;
        }
    }
}
