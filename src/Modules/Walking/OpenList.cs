namespace Modules.Walking;

/// <summary>The nodes that a path search has still to look at, the cheapest first. Nodes are numbers from 0 on.</summary>
sealed class OpenList
{
    (double Cost, int Node)[] heap = new (double, int)[256];

    /// <summary>Where each node is in the heap.</summary>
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

    /// <summary>Gives a node in the list a lower cost.</summary>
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
