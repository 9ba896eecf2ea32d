namespace Modules.Walking;

/// <summary>
/// Provides the costs and the free cells for a search. Implementations should be structs, so that the compiler can inline the
/// calls.
/// </summary>
interface ITerrain
{
    /// <summary>
    /// Returns the minimum cost of a path over these numbers of columns and rows, which is also the cost of a single step.
    /// </summary>
    static abstract long Cost(int columns, int rows);

    /// <summary>Returns whether a cell next to the path can be entered. Returns false outside the grid.</summary>
    bool IsFree(int x, int z);
}

/// <summary>
/// Finds the cheapest path over a grid with the A* algorithm. A step leads to any of the eight neighboring cells.
/// </summary>
sealed class GridSearch(int columns, int rows)
{
    struct Node
    {
        public int X;
        public int Z;

        /// <summary>The index of the previous node on the path. The start refers to itself.</summary>
        public int Parent;
        public bool IsClosed;

        /// <summary>The cost of the path to the cell.</summary>
        public long Cost;

        /// <summary>The minimum cost of a path from the cell to the goal.</summary>
        public long Rest;
    }

    static readonly (int X, int Z)[] around = [(-1, -1), (-1, 0), (-1, 1), (0, -1), (0, 1), (1, -1), (1, 0), (1, 1)];

    /// <summary>
    /// The index of each cell's node. Entries of earlier searches are not cleared, because this would take longer than the
    /// search. An entry is valid only if its node belongs to the current search and to the cell.
    /// </summary>
    readonly int[] nodeAt = new int[columns * rows];
    readonly OpenList open = new();
    Node[] nodes = new Node[1024];
    int count;

    /// <summary>
    /// Gets the cells from the start to the goal. If the goal was not reached, the path leads to the nearest cell found.
    /// </summary>
    public List<(int X, int Z)> Way { get; } = [];

    /// <param name="limit">The maximum number of cells to check.</param>
    /// <returns>Whether the path leads to the goal.</returns>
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
