using Engine;

namespace NimbraRenderer.GlobalSDF;

// The brick atlas: the assignment of its slots, and the queue of bricks to copy.
public sealed partial class GlobalSDFScene
{
    const int OutsideCell = -1;
    const int InsideCell = -2;
    const int MaxCells = GlobalSDFMeshSDFGenerate.MaxBricks;

    static readonly Vector3Int brickResolution = new(BrickSize, BrickSize, BrickSize);

    /// <summary>Gets the number of slots on the x axis and on the y axis of the atlas.</summary>
    public int AtlasSize { get; } = 256;

    /// <summary>
    /// Gets the grid cells of all meshes in succession. A value is the atlas slot of the cell's brick. Cells without a nearby
    /// surface contain -1 (outside the mesh) or -2 (inside).
    /// </summary>
    public List<int> BrickOffsetAtlasTable { get; } = [];

    readonly Stack<Vector2Int> BrickUnusedAtlasTable = [];
    readonly Queue<MeshBricks> AdditionalSDFBrickDatas = [];

    public GlobalSDFScene()
    {
        for (int x = 0; x < AtlasSize; x++)
        for (int y = 0; y < AtlasSize; y++)
            BrickUnusedAtlasTable.Push(new(x, y));
    }

    /// <summary>
    /// Returns the next mesh whose bricks must be copied to the atlas, and removes it from the queue. The data is empty if there
    /// is none.
    /// </summary>
    public void GetAdditionalSDFBricksData(ref AdditionalSDFBrickData data)
    {
        data = default;
        while (AdditionalSDFBrickDatas.TryDequeue(out MeshBricks? mesh))
        {
            // The objects with this mesh may have been removed in the meantime.
            if (mesh.ReferenceCount == 0)
                continue;
            mesh.IsUploaded = true;
            data = new()
            {
                OffsetsInAtlas = mesh.OffsetsInAtlas,
                Dimensions = mesh.Dimensions,
                Resolution = brickResolution,
                BinaryData = mesh.Voxels,
            };
            return;
        }
    }

    /// <summary>Returns the atlas slots of each registered mesh.</summary>
    public List<List<int>> GetMeshSDFBrickOffsets() => [.. meshes.Values.Select(static mesh => mesh.OffsetsInAtlas)];

    /// <summary>
    /// Allocates atlas slots. Each value contains x in the low and y in the high 16 bits. Returns null if there are not enough
    /// free slots.
    /// </summary>
    public List<int>? GetValidBrickOffset(int cnt)
    {
        if (BrickUnusedAtlasTable.Count < cnt)
            return null;
        var slots = new List<int>(cnt);
        while (slots.Count < cnt)
        {
            Vector2Int slot = BrickUnusedAtlasTable.Pop();
            slots.Add(slot.x | slot.y << 16);
        }
        return slots;
    }

    /// <summary>Queues all bricks again after the atlas has been recreated.</summary>
    internal void RefillAtlas()
    {
        AdditionalSDFBrickDatas.Clear();
        foreach (MeshBricks mesh in meshes.Values)
        {
            mesh.IsUploaded = false;
            AdditionalSDFBrickDatas.Enqueue(mesh);
        }
    }

    /// <summary>
    /// Allocates the slots and the table entries of a new mesh. Returns null if its bricks are not loaded yet, are invalid or
    /// do not fit into the atlas.
    /// </summary>
    MeshBricks? AddMesh(long key, GlobalSDFObject obj)
    {
        GlobalSDFBrickAsset asset = obj.SDFBrickAsset!;
        if (!asset.IsLoaded)
            return null;
        if (!IsValid(asset))
        {
            RejectObject(obj, Debug.LogWarning, IllegalMeshMessage);
            return null;
        }
        List<int>? slots = GetValidBrickOffset(asset.BricksCount);
        if (slots is null)
        {
            RejectObject(obj, Debug.Log, $"There is no enough atlas pos for {obj.sceneObject.name}");
            return null;
        }
        var mesh = new MeshBricks(key, asset, slots, BrickOffsetAtlasTable.Count);
        AddCells(mesh, asset.BrickIndex);
        meshes.Add(key, mesh);
        AdditionalSDFBrickDatas.Enqueue(mesh);
        return mesh;
    }

    /// <summary>Returns whether the size of the grid is valid and all bricks have voxels.</summary>
    static bool IsValid(GlobalSDFBrickAsset asset) =>
        asset.Dimensions is { x: > 0 and <= MaxCells, y: > 0 and <= MaxCells, z: > 0 and <= MaxCells }
        && asset.Resolution == brickResolution
        && asset.SDFTexturesBinaryData!.Length >= (long)asset.BricksCount * BrickSize * BrickSize * BrickSize / 2;

    void AddCells(MeshBricks mesh, List<Vector3Int> brickCells)
    {
        Vector3Int size = mesh.Dimensions;
        int firstCell = BrickOffsetAtlasTable.Count;
        BrickOffsetAtlasTable.AddRange(Enumerable.Repeat(OutsideCell, mesh.CellCount));
        for (int i = 0; i < brickCells.Count; i++)
        {
            Vector3Int cell = brickCells[i];
            if ((uint)cell.x >= size.x || (uint)cell.y >= size.y || (uint)cell.z >= size.z)
                continue;
            BrickOffsetAtlasTable[GetIndex(cell)] = mesh.OffsetsInAtlas[i];
            // Bricks are sorted by x, then y, then z. There is no surface between this brick and the next one on the z axis, so
            // all cells in between are on the same side.
            int emptyCell = EndsInside(mesh.Voxels, i) ? InsideCell : OutsideCell;
            for (cell.z++; cell.z < size.z; cell.z++)
                BrickOffsetAtlasTable[GetIndex(cell)] = emptyCell;
        }

        int GetIndex(Vector3Int cell) => firstCell + cell.x + size.x * (cell.y + size.y * cell.z);
    }

    /// <summary>Returns whether the last voxels of a brick on the z axis are inside the mesh.</summary>
    static bool EndsInside(short[] voxels, int brick)
    {
        const int Center = BrickSize / 2;
        int voxel = Center + BrickSize * (Center + BrickSize * (BrickSize - 1 + BrickSize * brick));
        return (voxels[voxel / 2] >> (voxel % 2 * 8) & 0xFF) < 128;
    }

    void RemoveMesh(MeshBricks mesh)
    {
        foreach (int slot in mesh.OffsetsInAtlas)
            BrickUnusedAtlasTable.Push(new(slot & 0xFFFF, slot >> 16));
        BrickOffsetAtlasTable.RemoveRange(mesh.OffsetInTable, mesh.CellCount);
        meshes.Remove(mesh.Key);
        foreach (MeshBricks other in meshes.Values)
            if (other.OffsetInTable > mesh.OffsetInTable)
                other.OffsetInTable -= mesh.CellCount;
    }
}
