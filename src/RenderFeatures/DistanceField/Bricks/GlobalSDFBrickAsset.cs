using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>
/// How far it is to the surface of a mesh, baked ahead. The mesh's box, a tenth larger, is a grid of bricks; those near the surface have
/// voxels, which lie in a file of their own.
/// </summary>
public sealed class GlobalSDFBrickAsset : SettingsAsset, IStoreHooks
{
    public Mesh? SDFMesh;

    /// <summary>How finely the mesh was baked.</summary>
    public float ResolutionScale = 1f;

    /// <summary>The same when the file was read last.</summary>
    [NotStored]
    public float ResolutionScaleTmp = -1f;

    /// <summary>The grid of bricks.</summary>
    public Vector3Int Dimensions;

    /// <summary>Where the bricks that have voxels are in the grid, by x, then y, then z.</summary>
    [NotStored]
    public List<Vector3Int> BrickIndex = [];

    /// <summary>The same in files, where a list takes ten times as long to read: a letter for each cell, # where there is a brick.</summary>
    [Stored(nameof(BrickIndex))]
    string cells = "";

    /// <summary>The asset that holds the voxels.</summary>
    public string MeshSDFBinaryDataPath = "";

    /// <summary>What that file holds, once it has been read.</summary>
    [NotStored]
    public GlobalSDFSerializeBrick? SerializeBrickData;

    Task<GlobalSDFSerializeBrick>? reading;

    /// <summary>What the log has been told about the file.</summary>
    string? complaint;

    public int BricksCount => BrickIndex.Count;

    /// <summary>All bricks of the grid, those without voxels too.</summary>
    public int TotolBricksCount => Dimensions.x * Dimensions.y * Dimensions.z;

    /// <summary>Whether the voxels are in memory. Asking begins to read them in the background.</summary>
    public bool IsLoaded
    {
        get
        {
            // Once the file has been read, this is all there is.
            if (ResolutionScaleTmp == ResolutionScale)
                return HasVoxels;
            string path = MeshSDFBinaryDataPath;
            reading ??= Task.Run(() => Read(path));
            if (!reading.IsCompleted)
                return false;
            try
            {
                Take(reading);
            }
            catch (Exception e) when (e is IOException or UnauthorizedAccessException or ArgumentException)
            {
                // It may still come.
                Complain(e.Message);
            }
            return HasVoxels;
        }
    }

    /// <summary>The voxels of a brick along each axis. Waits for the file when it has not been read.</summary>
    public Vector3Int Resolution => Loaded()?.Resolution is { } size ? new(size.x, size.y, size.z) : default;

    /// <summary>The voxels, two in each value. Waits for the file when it has not been read.</summary>
    public short[]? SDFTexturesBinaryData => Loaded()?.Datas;

    bool HasVoxels => SerializeBrickData?.Datas is { Length: > 0 } && ResolutionScale == ResolutionScaleTmp;

    /// <summary>Reads the file anew. One that is damaged has no voxels, which the log tells.</summary>
    /// <exception cref="FileNotFoundException">There is no such file.</exception>
    public void LoadSerializeBrickData()
    {
        var read = new Task<GlobalSDFSerializeBrick>(() => Read(MeshSDFBinaryDataPath));
        read.RunSynchronously(TaskScheduler.Default);
        Take(read);
    }

    void IStoreHooks.BeforeStoring()
    {
        char[] letters = new char[TotolBricksCount];
        Array.Fill(letters, '.');
        foreach (Vector3Int cell in BrickIndex)
            letters[cell.z + Dimensions.z * (cell.y + Dimensions.y * cell.x)] = '#';
        cells = new(letters);
    }

    void IStoreHooks.AfterLoading()
    {
        BrickIndex.Clear();
        for (int i = 0; i < cells.Length && cells.Length == TotolBricksCount; i++)
            if (cells[i] == '#')
                BrickIndex.Add(new(i / Dimensions.z / Dimensions.y, i / Dimensions.z % Dimensions.y, i % Dimensions.z));
    }

    /// <summary>Bakes the bricks of the mesh, where there is a baker.</summary>
    public void GenerateSDFBricks()
    {
        if (SDFMesh.Exists())
            new GlobalSDFMeshSDFGenerate().GenerateMeshSDF(SDFMesh, ResolutionScale, this);
        else
            Debug.LogError("Mesh is null");
    }

    static GlobalSDFSerializeBrick Read(string path) =>
        BrickFile.Read(
            (Resources.LoadAt(path, typeof(TextAsset)) as TextAsset)?.bytes
                ?? throw new FileNotFoundException($"There is no brick file \"{path}\".", path)
        );

    GlobalSDFSerializeBrick? Loaded()
    {
        if (!HasVoxels)
            LoadSerializeBrickData();
        return SerializeBrickData;
    }

    void Take(Task<GlobalSDFSerializeBrick> read)
    {
        reading = null;
        SerializeBrickData = null;
        try
        {
            GlobalSDFSerializeBrick bricks = read.GetAwaiter().GetResult();
            if (bricks.BricksCount < BricksCount)
                throw new InvalidDataException($"it has {bricks.BricksCount} bricks in place of {BricksCount}");
            SerializeBrickData = bricks;
            complaint = null;
        }
        catch (InvalidDataException e)
        {
            Complain($"{MeshSDFBinaryDataPath} cannot be read: {e.Message}");
        }
        ResolutionScaleTmp = ResolutionScale;
    }

    void Complain(string text)
    {
        if (complaint != text)
            Debug.LogError(complaint = text, this);
    }
}
