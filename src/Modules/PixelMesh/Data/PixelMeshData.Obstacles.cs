namespace Modules.PixelMesh.Data;

partial class PixelMeshData
{
    /// <summary>
    /// The number of obstacles on each cell. When an obstacle is removed, cells that another obstacle or the map blocks stay
    /// blocked.
    /// </summary>
    readonly ushort[] obstacles;

    public void Add(Gadget gadget) => Stamp(gadget, 1);

    /// <summary>Removes an obstacle. Its position and direction must be the same as when it was added.</summary>
    public void Remove(Gadget gadget) => Stamp(gadget, -1);

    void Stamp(Gadget gadget, int change)
    {
        float centreX = CellsAlongX(gadget.Position),
            centreZ = CellsAlongZ(gadget.Position),
            reach = gadget.Reach / PixelSize;
        int lastX = Math.Min((int)(centreX + reach), XSize - 1),
            lastZ = Math.Min((int)(centreZ + reach), ZSize - 1);
        for (int x = Math.Max((int)(centreX - reach), 0); x <= lastX; x++)
        {
            for (int z = Math.Max((int)(centreZ - reach), 0); z <= lastZ; z++)
            {
                if (!gadget.Covers((x + 0.5f - centreX) * PixelSize, (z + 0.5f - centreZ) * PixelSize, PixelSize / 2f))
                    continue;
                int cell = x * ZSize + z;
                obstacles[cell] = (ushort)(obstacles[cell] + change);
                cells[cell] = obstacles[cell] > 0 ? (byte)1 : map.Cells[cell];
            }
        }
    }
}
