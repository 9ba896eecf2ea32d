using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>
/// The precalculated signed distance field of a mesh. The bounds of the mesh, enlarged by a tenth, are divided into a grid of
/// bricks. Only bricks near the surface have voxels, which are stored in a separate file.
/// </summary>
public sealed class GlobalSDFBrickAsset : SettingsAsset, IStoreHooks
{
    public Mesh? SDFMesh;

    /// <summary>The resolution factor with which the distance field was generated.</summary>
    public float ResolutionScale = 1f;

    /// <summary>The value of <see cref="ResolutionScale"/> when the file was read last.</summary>
    [NotStored]
    public float ResolutionScaleTmp = -1f;

    /// <summary>The number of bricks on each axis.</summary>
    public Vector3Int Dimensions;

    /// <summary>The grid positions of the bricks with voxels, sorted by x, then y, then z.</summary>
    [NotStored]
    public List<Vector3Int> BrickIndex = [];

    /// <summary>
    /// The stored form of <see cref="BrickIndex"/>, which loads ten times as fast as a list: one character per grid cell, # for a
    /// brick with voxels.
    /// </summary>
    [Stored(nameof(BrickIndex))]
    string cells = "";

    /// <summary>The path of the asset with the voxels.</summary>
    public string MeshSDFBinaryDataPath = "";

    /// <summary>The content of the voxel file, or null if it has not been read.</summary>
    [NotStored]
    public GlobalSDFSerializeBrick? SerializeBrickData;

    Task<GlobalSDFSerializeBrick>? readTask;

    /// <summary>The last logged error about the file, or null.</summary>
    string? lastError;

    public int BricksCount => BrickIndex.Count;

    /// <summary>Gets the total number of bricks, including those without voxels.</summary>
    public int TotolBricksCount => Dimensions.x * Dimensions.y * Dimensions.z;

    /// <summary>Gets whether the voxels are in memory. The first call starts reading them in the background.</summary>
    public bool IsLoaded
    {
        get
        {
            // The file has been read, and the result is final.
            if (ResolutionScaleTmp == ResolutionScale)
                return HasVoxels;
            string path = MeshSDFBinaryDataPath;
            readTask ??= Task.Run(() => Read(path));
            if (!readTask.IsCompleted)
                return false;
            try
            {
                FinishReading(readTask);
            }
            catch (Exception e) when (e is IOException or UnauthorizedAccessException or ArgumentException)
            {
                // The file may still become available, so try again later.
                LogErrorOnce(e.Message);
            }
            return HasVoxels;
        }
    }

    /// <summary>Gets the number of voxels of a brick on each axis. Reads the file if this has not been done yet.</summary>
    public Vector3Int Resolution => GetLoadedBricks()?.Resolution is { } size ? new(size.x, size.y, size.z) : default;

    /// <summary>Gets the voxels, two in each element. Reads the file if this has not been done yet.</summary>
    public short[]? SDFTexturesBinaryData => GetLoadedBricks()?.Datas;

    bool HasVoxels => SerializeBrickData?.Datas is { Length: > 0 } && ResolutionScale == ResolutionScaleTmp;

    /// <summary>Reads the file again. If the file is damaged, an error is logged and the asset has no voxels.</summary>
    /// <exception cref="FileNotFoundException">The file does not exist.</exception>
    public void LoadSerializeBrickData()
    {
        var task = new Task<GlobalSDFSerializeBrick>(() => Read(MeshSDFBinaryDataPath));
        task.RunSynchronously(TaskScheduler.Default);
        FinishReading(task);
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

    /// <summary>Generates the bricks of the mesh. This is not possible in the client, which only logs an error.</summary>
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
                ?? throw new FileNotFoundException($"The brick file \"{path}\" does not exist.", path)
        );

    GlobalSDFSerializeBrick? GetLoadedBricks()
    {
        if (!HasVoxels)
            LoadSerializeBrickData();
        return SerializeBrickData;
    }

    void FinishReading(Task<GlobalSDFSerializeBrick> task)
    {
        readTask = null;
        SerializeBrickData = null;
        try
        {
            GlobalSDFSerializeBrick bricks = task.GetAwaiter().GetResult();
            if (bricks.BricksCount < BricksCount)
                throw new InvalidDataException($"it has {bricks.BricksCount} bricks instead of {BricksCount}");
            SerializeBrickData = bricks;
            lastError = null;
        }
        catch (InvalidDataException e)
        {
            LogErrorOnce($"Cannot read {MeshSDFBinaryDataPath}: {e.Message}");
        }
        ResolutionScaleTmp = ResolutionScale;
    }

    void LogErrorOnce(string message)
    {
        if (lastError != message)
            Debug.LogError(lastError = message, this);
    }
}
