using Engine;

namespace NimbraRenderer.RVT;

/// <summary>A piece of exported ground: each level has pieces of twice the side, counted from the corner of the map.</summary>
public readonly record struct TileKey(int X, int Z, int Mip);

/// <summary>
/// What the files of some pieces of ground hold: a fixed number, those that were needed last. Threads of its own read them, so that a
/// slow disk holds nobody up. Whoever needs a piece that is not here yet gets nothing, and asks again.
/// </summary>
public abstract class TileFiles<T>(int size) : IDisposable
    where T : class
{
    /// <summary>While one waits for the disk, the other makes something of what it has got.</summary>
    const int Readers = 2;
    const long NeverUsed = -1;

    // Whoever has it can go by all that follows. Nobody reads a file meanwhile.
    readonly object turn = new();
    readonly BinaryHeap<long> m_FreeHeap = MakeHeap(size);
    readonly Place?[] places = new Place?[size];
    readonly Dictionary<TileKey, int> known = new(size);
    readonly HashSet<TileKey> faulty = [];
    long asked;
    bool isReading;
    volatile bool isOver;
    volatile bool hasNews;

    /// <summary>Reads a whole file.</summary>
    internal Func<string, byte[]> Open { get; init; } = File.ReadAllBytes;

    /// <summary>Something has come that was not here before. It is told once.</summary>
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

    /// <summary>Makes something of a file, on a reading thread. It may fail.</summary>
    protected abstract T Read(TileKey key, byte[] file);

    /// <summary>One more has been read. <see cref="TakeArrived"/> gives it, unless it is not needed any more by then.</summary>
    protected virtual void Arrive() { }

    /// <summary>Of what has been read since, that which is needed most; each once.</summary>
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

    /// <summary>Lets go of what is not needed any more, on any thread.</summary>
    protected abstract void Drop(T content);

    /// <summary>Null while the file is not read, and for ever where it is missing or damaged.</summary>
    /// <param name="pass">Counts up. What one pass has got is there at least until the next one.</param>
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

    /// <summary>The file is told of once, and not read again.</summary>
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

    /// <summary>Waits for something to read. Null when it is over.</summary>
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

    /// <summary>What the latest pass has asked for comes first, and of that the coarsest, which shows the most ground.</summary>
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

    /// <summary>Room for a file that somebody has asked for.</summary>
    sealed class Place(TileKey key)
    {
        public readonly TileKey Key = key;

        /// <summary>When it was needed last: the pass, and the number of the question.</summary>
        public long Pass;
        public long Asked;

        /// <summary>A thread has read it, or is about to.</summary>
        public bool IsTaken;
        public T? Content;

        /// <summary>Nobody has taken on what has been read.</summary>
        public bool IsNew;

        public (long, int, long) Urgency => (Pass, Key.Mip, -Asked);
    }
}
