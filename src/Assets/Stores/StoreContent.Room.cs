using Engine;
using TamberEngine.Native;

namespace Ambrix.AssetBundles;

// Members do not move, and a free block is only reused for a member of the same size. To release the disk space of removed
// members anyway, free blocks become holes in the data file. This happens after the removals were flushed to the disk. Otherwise,
// the members would exist again after a power cut, but without their bytes.
partial class StoreContent
{
    int removals;
    bool isFreeing;

    /// <summary>
    /// Releases the disk space of removed members in the background, unless another client may still read them.
    /// </summary>
    public void FreeRoomLater()
    {
        removals++;
        if (isFreeing)
            return;
        isFreeing = true;
        NativeFile table = TableFile!;
        Task.Run(() =>
        {
            while (true)
            {
                int known = Volatile.Read(ref removals);
                bool isOnDisk = TryFlush(table);
                lock (Gate)
                {
                    if (isOnDisk && known != removals)
                        continue;
                    isFreeing = false;
                    if (isOnDisk && TableFile == table && !Users.HasReaders)
                        FreeRoom();
                    return;
                }
            }
        });
    }

    void FreeRoom()
    {
        foreach (var entry in FreeEntries.Values.SelectMany(entries => entries))
        {
            if (entry.BlockSize == 0 || entry.IsHole || BundleContent.IsOpen(StorePath, entry.BlockOffset))
                continue;
            StoreFile!.MakeHole(entry.BlockOffset, entry.BlockSize);
            entry.IsHole = true;
        }
    }
}
