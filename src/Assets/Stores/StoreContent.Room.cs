using Engine;
using TamberEngine.Native;

namespace Ambrix.AssetBundles;

// Members keep their places, and a free block serves only a member of its size. So that removed members take no room all the same, the
// disk gets it back: free blocks become holes in the data file. That comes after the removals are on the disk, since after a power cut
// the members would else be there again, without their bytes.
partial class StoreContent
{
    int removals;
    bool isFreeing;

    /// <summary>Gives the room of removed members back, beside the other work, unless somebody may still read them.</summary>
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
