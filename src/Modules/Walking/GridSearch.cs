namespace Modules.Walking;

/// <summary>
/// Provides the costs and the free cells for a search. Implementations should be structs, so that the compiler can inline the
/// calls.
/// </summary>
interface ITerrain
{
    /// <summary>
    /// Returns the minimum cost of a path that crosses the given numbers of columns and rows. For a single step, this is the
    /// exact cost.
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
        public long RemainingCost;
    }

    static readonly (int X, int Z)[] neighborOffsets = [(-1, -1), (-1, 0), (-1, 1), (0, -1), (0, 1), (1, -1), (1, 0), (1, 1)];

    /// <summary>
    /// The index of each cell's node. Entries of earlier searches are not cleared, because this would take longer than the
    /// search. An entry is valid only if its node belongs to the current search and to the cell.
    /// </summary>
    readonly int[] nodeIndices = new int[columns * rows];
    readonly OpenList openList = new();
    Node[] nodes = new Node[1024];
    int nodeCount;

    /// <summary>
    /// Gets the cells from the start to the goal. If the goal was not reached, the path leads to the nearest cell found.
    /// </summary>
    public List<(int X, int Z)> Path { get; } = [];

    /// <param name="maxCells">The maximum number of cells to check.</param>
    /// <returns>Whether the path leads to the goal.</returns>
    public bool FindPath<TTerrain>(TTerrain terrain, (int X, int Z) start, GridArea goal, long maxCells)
        where TTerrain : struct, ITerrain
    {
        openList.Clear();
        nodeCount = 0;
        int nearest = AddNode<TTerrain>(start.X, start.Z, 0, 0, goal);
        bool isGoalReached = false;
        for (long checkedCells = 0; openList.Count > 0 && checkedCells <= maxCells && !isGoalReached; checkedCells++)
        {
            int current = openList.Pop();
            nodes[current].IsClosed = true;
            if (nodes[current].RemainingCost < nodes[nearest].RemainingCost)
                nearest = current;
            isGoalReached = nodes[current].RemainingCost == 0;
            if (!isGoalReached)
                ExpandNode(terrain, current, goal);
        }
        TracePath(nearest);
        return isGoalReached;
    }

    void ExpandNode<TTerrain>(TTerrain terrain, int current, GridArea goal)
        where TTerrain : struct, ITerrain
    {
        Node currentNode = nodes[current];
        foreach (var (stepX, stepZ) in neighborOffsets)
        {
            int x = currentNode.X + stepX,
                z = currentNode.Z + stepZ;
            if (!terrain.IsFree(x, z))
                continue;
            long cost = currentNode.Cost + TTerrain.Cost(Math.Abs(stepX), Math.Abs(stepZ));
            int nodeIndex = nodeIndices[x * rows + z];
            if (nodeIndex >= nodeCount || nodes[nodeIndex].X != x || nodes[nodeIndex].Z != z)
            {
                AddNode<TTerrain>(x, z, cost, current, goal);
                continue;
            }
            ref Node neighbor = ref nodes[nodeIndex];
            if (neighbor.IsClosed || cost >= neighbor.Cost)
                continue;
            (neighbor.Cost, neighbor.Parent) = (cost, current);
            openList.DecreaseCost(nodeIndex, cost + neighbor.RemainingCost);
        }
    }

    int AddNode<TTerrain>(int x, int z, long cost, int parent, GridArea goal)
        where TTerrain : struct, ITerrain
    {
        if (nodeCount == nodes.Length)
            Array.Resize(ref nodes, nodeCount * 2);
        long remainingCost = TTerrain.Cost(goal.ColumnsOutside(x), goal.RowsOutside(z));
        nodes[nodeCount] = new Node
        {
            X = x,
            Z = z,
            Parent = parent,
            Cost = cost,
            RemainingCost = remainingCost,
        };
        nodeIndices[x * rows + z] = nodeCount;
        openList.Push(nodeCount, cost + remainingCost);
        return nodeCount++;
    }

    void TracePath(int node)
    {
        Path.Clear();
        for (; node != nodes[node].Parent; node = nodes[node].Parent)
            Path.Add((nodes[node].X, nodes[node].Z));
        Path.Add((nodes[node].X, nodes[node].Z));
        Path.Reverse();
    }
}
