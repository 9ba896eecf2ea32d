namespace Modules.Walking;

/// <summary>What a search has to know of the cells. Made a struct, it costs no calls.</summary>
interface ITerrain
{
    /// <summary>The cost of a step, and the least cost of a way, over so many columns and rows.</summary>
    static abstract long Cost(int columns, int rows);

    /// <summary>Whether a cell next to one on the way can be entered; false outside the grid.</summary>
    bool IsFree(int x, int z);
}

/// <summary>Finds the cheapest way over a grid, from each cell to any of the eight around it (A*).</summary>
sealed class GridSearch(int columns, int rows)
{
    struct Node
    {
        public int X;
        public int Z;

        /// <summary>The node before it on the way; the start is its own.</summary>
        public int Parent;
        public bool IsClosed;

        /// <summary>What the way to the cell costs.</summary>
        public long Cost;

        /// <summary>The least that the way from there to the goal can cost.</summary>
        public long Rest;
    }

    static readonly (int X, int Z)[] around = [(-1, -1), (-1, 0), (-1, 1), (0, -1), (0, 1), (1, -1), (1, 0), (1, 1)];

    /// <summary>
    /// The node of each cell. Entries of earlier searches stay, since clearing them would cost more than the search: an entry
    /// counts when the node it names is one of this search and of this cell.
    /// </summary>
    readonly int[] nodeAt = new int[columns * rows];
    readonly OpenList open = new();
    Node[] nodes = new Node[1024];
    int count;

    /// <summary>The cells from the start to the goal, or else to the cell found that is nearest to it.</summary>
    public List<(int X, int Z)> Way { get; } = [];

    /// <param name="limit">Gives up when the cells looked at are more than this.</param>
    /// <returns>Whether the way leads to the goal.</returns>
    public bool Run<TTerrain>(TTerrain terrain, (int X, int Z) start, GridArea goal, long limit)
        where TTerrain : struct, ITerrain
    {
        open.Clear();
        count = 0;
        int best = Add<TTerrain>(start.X, start.Z, 0, 0, goal);
        bool found = false;
        for (long closed = 0; open.Count > 0 && closed <= limit && !found; closed++)
        {
            int current = open.Pop();
            nodes[current].IsClosed = true;
            if (nodes[current].Rest < nodes[best].Rest)
                best = current;
            found = nodes[current].Rest == 0;
            if (!found)
                Expand(terrain, current, goal);
        }
        Trace(best);
        return found;
    }

    void Expand<TTerrain>(TTerrain terrain, int current, GridArea goal)
        where TTerrain : struct, ITerrain
    {
        Node from = nodes[current];
        foreach (var (stepX, stepZ) in around)
        {
            int x = from.X + stepX,
                z = from.Z + stepZ;
            if (!terrain.IsFree(x, z))
                continue;
            long cost = from.Cost + TTerrain.Cost(Math.Abs(stepX), Math.Abs(stepZ));
            int known = nodeAt[x * rows + z];
            if (known >= count || nodes[known].X != x || nodes[known].Z != z)
            {
                Add<TTerrain>(x, z, cost, current, goal);
                continue;
            }
            ref Node node = ref nodes[known];
            if (node.IsClosed || cost >= node.Cost)
                continue;
            (node.Cost, node.Parent) = (cost, current);
            open.Lower(known, cost + node.Rest);
        }
    }

    int Add<TTerrain>(int x, int z, long cost, int parent, GridArea goal)
        where TTerrain : struct, ITerrain
    {
        if (count == nodes.Length)
            Array.Resize(ref nodes, count * 2);
        long rest = TTerrain.Cost(goal.Columns(x), goal.Rows(z));
        nodes[count] = new Node
        {
            X = x,
            Z = z,
            Parent = parent,
            Cost = cost,
            Rest = rest,
        };
        nodeAt[x * rows + z] = count;
        open.Push(count, cost + rest);
        return count++;
    }

    void Trace(int node)
    {
        Way.Clear();
        for (; node != nodes[node].Parent; node = nodes[node].Parent)
            Way.Add((nodes[node].X, nodes[node].Z));
        Way.Add((nodes[node].X, nodes[node].Z));
        Way.Reverse();
    }
}
