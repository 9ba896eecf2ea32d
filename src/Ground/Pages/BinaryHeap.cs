namespace NimbraRenderer.RVT;

/// <summary>
/// A binary heap of indices with keys, the smallest key first. Caches use it to find the least recently used entry.
/// </summary>
public sealed class BinaryHeap<T>(int size)
    where T : IComparable<T>
{
    readonly T[] keys = new T[size];

    // The indices in heap order, and the position of each index in the heap, or -1.
    readonly int[] heap = new int[size];
    readonly int[] positions = [.. Enumerable.Repeat(-1, size)];

    public int Num { get; private set; }

    public bool IsPresent(int index) => positions[index] >= 0;

    public T GetKey(int index) => keys[index];

    public int Top() => heap[0];

    public int Pop()
    {
        int top = heap[0];
        Remove(top);
        return top;
    }

    public void Add(T key, int index)
    {
        if (IsPresent(index))
            throw new InvalidOperationException($"The heap already contains the index {index}.");
        keys[index] = key;
        Sift(index, Num++);
    }

    public void Remove(int index)
    {
        int position = positions[index];
        if (position < 0)
            return;
        positions[index] = -1;
        int last = heap[--Num];
        if (last != index)
            Sift(last, position);
    }

    /// <summary>Changes the key of an index that is in the heap.</summary>
    public void Update(T key, int index)
    {
        keys[index] = key;
        Sift(index, positions[index]);
    }

    public void Clear()
    {
        positions.AsSpan().Fill(-1);
        Num = 0;
    }

    /// <summary>Moves an index up or down from a free position until the heap is in order.</summary>
    void Sift(int index, int position)
    {
        T key = keys[index];
        while (position > 0 && key.CompareTo(keys[heap[(position - 1) / 2]]) < 0)
        {
            SetPosition(heap[(position - 1) / 2], position);
            position = (position - 1) / 2;
        }
        for (int child = position * 2 + 1; child < Num; child = position * 2 + 1)
        {
            if (child + 1 < Num && keys[heap[child + 1]].CompareTo(keys[heap[child]]) < 0)
                child++;
            if (keys[heap[child]].CompareTo(key) >= 0)
                break;
            SetPosition(heap[child], position);
            position = child;
        }
        SetPosition(index, position);
    }

    void SetPosition(int index, int position)
    {
        heap[position] = index;
        positions[index] = position;
    }
}
