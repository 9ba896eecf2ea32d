namespace Modules.Walking;

/// <summary>
/// A priority queue of the nodes that a path search has not checked yet, with the cheapest first. Nodes are represented by their
/// indices.
/// </summary>
sealed class OpenList
{
    (double Cost, int Node)[] heap = new (double, int)[256];

    /// <summary>The index in the heap for each node.</summary>
    int[] heapIndices = new int[256];

    public int Count { get; private set; }

    public void Clear() => Count = 0;

    public void Push(int node, double cost)
    {
        if (Count == heap.Length)
            Array.Resize(ref heap, Count * 2);
        if (node >= heapIndices.Length)
            Array.Resize(ref heapIndices, Math.Max(node + 1, heapIndices.Length * 2));
        SiftUp(Count++, (cost, node));
    }

    /// <summary>Reduces the cost of a node that is in the list.</summary>
    public void DecreaseCost(int node, double cost) => SiftUp(heapIndices[node], (cost, node));

    public int Pop()
    {
        int node = heap[0].Node;
        var lastEntry = heap[--Count];
        int index = 0;
        while (true)
        {
            int child = 2 * index + 1;
            if (child + 1 < Count && heap[child + 1].Cost < heap[child].Cost)
                child++;
            if (child >= Count || heap[child].Cost >= lastEntry.Cost)
                break;
            SetEntry(index, heap[child]);
            index = child;
        }
        SetEntry(index, lastEntry);
        return node;
    }

    void SiftUp(int index, (double Cost, int Node) entry)
    {
        while (index > 0 && heap[(index - 1) / 2].Cost > entry.Cost)
        {
            SetEntry(index, heap[(index - 1) / 2]);
            index = (index - 1) / 2;
        }
        SetEntry(index, entry);
    }

    void SetEntry(int index, (double Cost, int Node) entry)
    {
        heap[index] = entry;
        heapIndices[entry.Node] = index;
    }
}
