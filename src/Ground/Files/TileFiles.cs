using Engine;

namespace NimbraRenderer.RVT;

/// <summary>
/// Identifies a part of the exported terrain. The side length doubles with each mip level. Coordinates start at the corner of the
/// map.
/// </summary>
public readonly record struct TileKey(int X, int Z, int Mip);

/// <summary>
/// A cache with a fixed number of terrain files, which replaces the least recently used ones. Separate threads read the files, so
/// that callers never wait for the disk. A request for a file that is not loaded yet returns null and must be repeated.
/// </summary>
public abstract class TileFiles<T>(int size) : IDisposable
    where T : class
{
    /// <summary>The number of threads: one can process a file while the other waits for the disk.</summary>
    const int Readers = 2;
    const long NeverUsed = -1;

    // Protects all fields below. It is not held while a file is read.
    readonly object turn = new();
    readonly BinaryHeap<long> m_FreeHeap = MakeHeap(size);
    readonly Place?[] places = new Place?[size];
    readonly Dictionary<TileKey, int> known = new(size);
    readonly HashSet<TileKey> faulty = [];
    long asked;
    bool isReading;
    volatile bool isOver;
    volatile bool hasNews;

    /// <summary>Gets the function that reads a file.</summary>
    internal Func<string, byte[]> Open { get; init; } = File.ReadAllBytes;

    /// <summary>Returns whether files were loaded since the last call.</summary>
    public bool TakeNews()
    {
        bool news = hasNews;
        hasNews = false;
        return news;
    }

    public void Dispose()
    {
        lock (turn)
        {
            isOver = true;
            for (int i = 0; i < places.Length; i++)
                Empty(i);
            Monitor.PulseAll(turn);
        }
        GC.SuppressFinalize(this);
    }

    protected abstract string PathOf(TileKey key);

    /// <summary>Converts the content of a file on a reading thread. May throw any exception.</summary>
    protected abstract T Read(TileKey key, byte[] file);

    /// <summary>
    /// Called after a file was read. <see cref="TakeArrived"/> returns it, unless it is no longer needed by then.
    /// </summary>
    protected virtual void Arrive() { }

    /// <summary>Returns the most urgent of the files that were read, each only once, or null.</summary>
    protected (TileKey Key, T Content)? TakeArrived()
    {
        lock (turn)
        {
            if (MostUrgent(static place => place.IsNew) is not { } next)
                return null;
            next.IsNew = false;
            return (next.Key, next.Content!);
        }
    }

    /// <summary>Releases the content of a file that is no longer needed. Called on any thread.</summary>
    protected abstract void Drop(T content);

    /// <summary>Returns the content of a file, or null if it is not loaded yet, is missing or is damaged.</summary>
    /// <param name="pass">
    /// An increasing number. Files that are requested in a pass remain loaded at least until the next one.
    /// </param>
    protected T? Get(TileKey key, long pass)
    {
        lock (turn)
        {
            if (!known.TryGetValue(key, out int index))
            {
                index = m_FreeHeap.Top();
                if (faulty.Contains(key) || m_FreeHeap.GetKey(index) == pass || isOver)
                    return null;
                Empty(index);
                places[index] = new(key);
                known[key] = index;
                CallReader();
            }
            m_FreeHeap.Update(pass, index);
            Place place = places[index]!;
            (place.Pass, place.Asked) = (pass, ++asked);
            return place.Content;
        }
    }

    protected void NoteNews() => hasNews = true;

    /// <summary>Logs an error once and does not read the file again.</summary>
    protected void NoteFault(TileKey key, string reason)
    {
        lock (turn)
        {
            if (isOver || !faulty.Add(key))
                return;
        }
        Debug.LogError($"{PathOf(key)} cannot be used for the ground: {reason}");
    }

    void Empty(int index)
    {
        if (places[index] is not { } place)
            return;
        known.Remove(place.Key);
        places[index] = null;
        if (place.Content is { } content)
            Drop(content);
    }

    void CallReader()
    {
        for (int i = 0; i < Readers && !isReading; i++)
            new Thread(ReadFiles) { Name = "Ground files", IsBackground = true }.Start();
        isReading = true;
        Monitor.Pulse(turn);
    }

    void ReadFiles()
    {
        while (Next() is { } place)
        {
            T? content = null;
            try
            {
                content = Read(place.Key, Open(PathOf(place.Key)));
            }
            catch (Exception e)
            {
                NoteFault(place.Key, e.Message);
            }
            lock (turn)
            {
                bool isNeeded = known.TryGetValue(place.Key, out int index) && places[index] == place;
                if (isNeeded)
                    (place.Content, place.IsNew) = (content, content is not null);
                if (place.IsNew)
                    Arrive();
                else if (content is not null)
                    Drop(content);
            }
            NoteNews();
        }
    }

    /// <summary>Waits for the next file to read. Returns null after the object was disposed.</summary>
    Place? Next()
    {
        lock (turn)
        {
            while (!isOver)
            {
                if (MostUrgent(static place => !place.IsTaken) is { } next)
                {
                    next.IsTaken = true;
                    return next;
                }
                Monitor.Wait(turn);
            }
            return null;
        }
    }

    /// <summary>
    /// Returns the most urgent file: requested by the latest pass, then the coarsest one, which covers the largest area.
    /// </summary>
    Place? MostUrgent(Func<Place, bool> isWaiting)
    {
        Place? next = null;
        foreach (Place? place in places)
            if (place is not null && isWaiting(place) && (next is null || place.Urgency.CompareTo(next.Urgency) > 0))
                next = place;
        return next;
    }

    static BinaryHeap<long> MakeHeap(int size)
    {
        BinaryHeap<long> heap = new(size);
        for (int i = 0; i < size; i++)
            heap.Add(NeverUsed, i);
        return heap;
    }

    /// <summary>A slot for a requested file.</summary>
    sealed class Place(TileKey key)
    {
        public readonly TileKey Key = key;

        /// <summary>The last pass that requested the file, and the number of that request.</summary>
        public long Pass;
        public long Asked;

        /// <summary>Whether a thread has read the file or is reading it.</summary>
        public bool IsTaken;
        public T? Content;

        /// <summary>Whether <see cref="TakeArrived"/> has not returned the content yet.</summary>
        public bool IsNew;

        public (long, int, long) Urgency => (Pass, Key.Mip, -Asked);
    }
}
