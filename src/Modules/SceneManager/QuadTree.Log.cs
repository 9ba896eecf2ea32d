using Ambrix;

namespace Modules.SceneManager;

partial class QuadTree
{
    /// <summary>
    /// Writes the tree to the log, to show how the units are distributed. Each level starts with a line that contains its
    /// number.
    /// </summary>
    public void WriteToLog()
    {
        int depth = 0;
        for (QuadTree[] nodes = [this]; nodes.Length > 0; nodes = [.. nodes.SelectMany(node => node.quadrants ?? [])])
        {
            Write($"{depth++} \n");
            foreach (QuadTree node in nodes)
                node.WriteUnits();
        }
    }

    void WriteUnits()
    {
        Write($"{id}:{level} {centerX} {centerZ} \n");
        foreach (var group in units.GroupBy(unit => unit.CollideMask))
        {
            Write($"mask:{group.Key} \n");
            foreach (Unit unit in group)
                Write($"unit:{unit.Id} {unit.Position.x} {unit.Position.y} {unit.Position.z} \n");
        }
    }

    static void Write(string line)
    {
        XLog.Info(line);
        XLog.Flush();
    }
}
