using Engine;

namespace NimbraRenderer.RVT;

/// <summary>
/// Identifies a square part of the exported terrain. Its side length is one chunk at mip level 0 and doubles with each level. X
/// and Z count the parts of the same level, starting at the corner of the map.
/// </summary>
public readonly record struct TileKey(int X, int Z, int Mip);

/// <summary>
/// A cache with a fixed number of terrain files, which replaces the least recently used ones. Separate threads read the files, so
/// that callers never wait for the disk. A request for a file that is not loaded yet returns null and must be repeated.
/// </summary>
public abstract class TileFileCache<T>(int size) : IDisposable
    where T : class
{
    /// <summary>The number of threads: one can process a file while the other waits for the disk.</summary>
    const int ReaderCount = 2;
    const long NeverUsed = -1;

    // Protects all fields below. It is not held while a file is read.
    readonly object gate = new();
    readonly BinaryHeap<long> usageHeap = CreateHeap(size);
    readonly Slot?[] slots = new Slot?[size];
    readonly Dictionary<TileKey, int> slotIndices = new(size);
    readonly HashSet<TileKey> failedFiles = [];
    long requestCount;
    bool hasStartedReaders;
    volatile bool isDisposed;
    volatile bool hasNewFiles;

    /// <summary>Gets the function that reads a terrain file. Tests and benchmarks replace it.</summary>
    internal Func<string, byte[]> ReadFile { get; init; } = File.ReadAllBytes;

    /// <summary>Returns whether files were loaded or failed to load since the last call.</summary>
    public bool CheckForNewFiles()
    {
        bool hadNewFiles = hasNewFiles;
        hasNewFiles = false;
        return hadNewFiles;
    }

    public void Dispose()
    {
        lock (gate)
        {
            isDisposed = true;
            for (int i = 0; i < slots.Length; i++)
                ClearSlot(i);
            Monitor.PulseAll(gate);
        }
        GC.SuppressFinalize(this);
    }

    protected abstract string GetPath(TileKey key);

    /// <summary>Converts the content of a file on a reading thread. May throw any exception.</summary>
    protected abstract T Read(TileKey key, byte[] data);

    /// <summary>
    /// Called after a file was read. <see cref="TakeLoadedFile"/> returns it, unless it is no longer needed by then.
    /// </summary>
    protected virtual void OnFileLoaded() { }

    /// <summary>Returns the most urgent file that was read and has not been returned yet, or null.</summary>
    protected (TileKey Key, T Content)? TakeLoadedFile()
    {
        lock (gate)
        {
            if (FindMostUrgent(static slot => slot.IsNew) is not { } next)
                return null;
            next.IsNew = false;
            return (next.Key, next.Content!);
        }
    }

    /// <summary>Releases the content of a file that is no longer needed. Called on any thread.</summary>
    protected abstract void Release(T content);

    /// <summary>
    /// Returns the content of a file, or null if it is not loaded yet, missing or damaged, or if the current terrain update
    /// already uses the whole cache.
    /// </summary>
    /// <param name="pass">
    /// The consecutive number of the terrain update. Files that are requested in an update remain loaded at least until the
    /// next one.
    /// </param>
    protected T? Get(TileKey key, long pass)
    {
        lock (gate)
        {
            if (!slotIndices.TryGetValue(key, out int index))
            {
                index = usageHeap.Top();
                if (failedFiles.Contains(key) || usageHeap.GetKey(index) == pass || isDisposed)
                    return null;
                ClearSlot(index);
                slots[index] = new(key);
                slotIndices[key] = index;
                WakeReader();
            }
            usageHeap.Update(pass, index);
            Slot slot = slots[index]!;
            (slot.LastPass, slot.RequestNumber) = (pass, ++requestCount);
            return slot.Content;
        }
    }

    protected void ReportNewFiles() => hasNewFiles = true;

    /// <summary>Logs an error once and does not read the file again.</summary>
    protected void MarkFailed(TileKey key, string reason)
    {
        lock (gate)
        {
            if (isDisposed || !failedFiles.Add(key))
                return;
        }
        Debug.LogError($"Cannot load the terrain file {GetPath(key)}: {reason}");
    }

    void ClearSlot(int index)
    {
        if (slots[index] is not { } slot)
            return;
        slotIndices.Remove(slot.Key);
        slots[index] = null;
        if (slot.Content is { } content)
            Release(content);
    }

    void WakeReader()
    {
        for (int i = 0; i < ReaderCount && !hasStartedReaders; i++)
            new Thread(ReadRequestedFiles) { Name = "Ground files", IsBackground = true }.Start();
        hasStartedReaders = true;
        Monitor.Pulse(gate);
    }

    void ReadRequestedFiles()
    {
        while (WaitForNextSlot() is { } slot)
        {
            T? content = null;
            try
            {
                content = Read(slot.Key, ReadFile(GetPath(slot.Key)));
            }
            catch (Exception e)
            {
                MarkFailed(slot.Key, e.Message);
            }
            lock (gate)
            {
                bool isStillNeeded = slotIndices.TryGetValue(slot.Key, out int index) && slots[index] == slot;
                if (isStillNeeded)
                    (slot.Content, slot.IsNew) = (content, content is not null);
                if (slot.IsNew)
                    OnFileLoaded();
                else if (content is not null)
                    Release(content);
            }
            ReportNewFiles();
        }
    }

    /// <summary>Waits for the next file to read. Returns null after the object was disposed.</summary>
    Slot? WaitForNextSlot()
    {
        lock (gate)
        {
            while (!isDisposed)
            {
                if (FindMostUrgent(static slot => !slot.IsAssigned) is { } next)
                {
                    next.IsAssigned = true;
                    return next;
                }
                Monitor.Wait(gate);
            }
            return null;
        }
    }

    /// <summary>
    /// Returns the slot of the most urgent file, or null. Files that the latest terrain update requested come first, and among
    /// these the coarsest, which cover the largest area.
    /// </summary>
    Slot? FindMostUrgent(Func<Slot, bool> isCandidate)
    {
        Slot? mostUrgent = null;
        foreach (Slot? slot in slots)
            if (slot is not null && isCandidate(slot) && (mostUrgent is null || slot.Urgency.CompareTo(mostUrgent.Urgency) > 0))
                mostUrgent = slot;
        return mostUrgent;
    }

    static BinaryHeap<long> CreateHeap(int size)
    {
        BinaryHeap<long> heap = new(size);
        for (int i = 0; i < size; i++)
            heap.Add(NeverUsed, i);
        return heap;
    }

    /// <summary>A slot for a requested file.</summary>
    sealed class Slot(TileKey key)
    {
        public readonly TileKey Key = key;

        /// <summary>The number of the last terrain update that requested the file.</summary>
        public long LastPass;

        /// <summary>The consecutive number of the last request for the file.</summary>
        public long RequestNumber;

        /// <summary>Whether a thread has read the file or is reading it.</summary>
        public bool IsAssigned;
        public T? Content;

        /// <summary>Whether the content is loaded and <see cref="TakeLoadedFile"/> has not returned it yet.</summary>
        public bool IsNew;

        public (long, int, long) Urgency => (LastPass, Key.Mip, -RequestNumber);
    }
}
