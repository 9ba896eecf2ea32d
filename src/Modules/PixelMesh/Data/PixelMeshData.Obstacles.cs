namespace Modules.PixelMesh.Data;

partial class PixelMeshData
{
    /// <summary>
    /// The number of obstacles on each cell. When an obstacle is removed, cells that another obstacle or the map blocks stay
    /// blocked.
    /// </summary>
    readonly ushort[] obstacles;

    public void Add(Gadget gadget) => ChangeObstacleCount(gadget, 1);

    /// <summary>Removes an obstacle. Its position and direction must be the same as when it was added.</summary>
    public void Remove(Gadget gadget) => ChangeObstacleCount(gadget, -1);

    void ChangeObstacleCount(Gadget gadget, int change)
    {
        float centerX = ToCellX(gadget.Position),
            centerZ = ToCellZ(gadget.Position),
            radius = gadget.BoundingRadius / PixelSize;
        int lastX = Math.Min((int)(centerX + radius), XSize - 1),
            lastZ = Math.Min((int)(centerZ + radius), ZSize - 1);
        for (int x = Math.Max((int)(centerX - radius), 0); x <= lastX; x++)
        {
            for (int z = Math.Max((int)(centerZ - radius), 0); z <= lastZ; z++)
            {
                if (!gadget.Covers((x + 0.5f - centerX) * PixelSize, (z + 0.5f - centerZ) * PixelSize, PixelSize / 2f))
                    continue;
                int cell = x * ZSize + z;
                obstacles[cell] = (ushort)(obstacles[cell] + change);
                cells[cell] = obstacles[cell] > 0 ? (byte)1 : map.Cells[cell];
            }
        }
    }
}
