namespace Modules.Walking;

/// <summary>
/// A priority queue of the nodes that a path search has not checked yet, with the cheapest first. Nodes are represented by their
/// indices.
/// </summary>
sealed class OpenList
{
    (double Cost, int Node)[] heap = new (double, int)[256];

    /// <summary>The index in the heap for each node.</summary>
    int[] places = new int[256];

    public int Count { get; private set; }

    public void Clear() => Count = 0;

    public void Push(int node, double cost)
    {
        if (Count == heap.Length)
            Array.Resize(ref heap, Count * 2);
        if (node >= places.Length)
            Array.Resize(ref places, Math.Max(node + 1, places.Length * 2));
        Rise(Count++, (cost, node));
    }

    /// <summary>Reduces the cost of a node that is in the list.</summary>
    public void Lower(int node, double cost) => Rise(places[node], (cost, node));

    public int Pop()
    {
        int node = heap[0].Node;
        var last = heap[--Count];
        int place = 0;
        while (true)
        {
            int child = 2 * place + 1;
            if (child + 1 < Count && heap[child + 1].Cost < heap[child].Cost)
                child++;
            if (child >= Count || heap[child].Cost >= last.Cost)
                break;
            Put(place, heap[child]);
            place = child;
        }
        Put(place, last);
        return node;
    }

    void Rise(int place, (double Cost, int Node) entry)
    {
        while (place > 0 && heap[(place - 1) / 2].Cost > entry.Cost)
        {
            Put(place, heap[(place - 1) / 2]);
            place = (place - 1) / 2;
        }
        Put(place, entry);
    }

    void Put(int place, (double Cost, int Node) entry)
    {
        heap[place] = entry;
        places[entry.Node] = place;
    }
}
