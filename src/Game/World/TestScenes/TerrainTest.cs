using System.Globalization;
using Engine;
using NimbraRenderer;

/// <summary>
/// Tests a large map. The main camera flies over the map, and the terrain scenes around the point that it looks at are loaded.
/// </summary>
public sealed class TerrainTest : Component
{
    /// <summary>The size of a terrain scene.</summary>
    const float CellSize = 128f;

    /// <summary>The assumed height of the terrain.</summary>
    const float GroundHeight = 500f;

    const float TouchSpeed = 0.01f;

    HashSet<Vector2Int> loadedScene = [];

    /// <summary>The loaded scenes that were not reported to the terrain tiles yet.</summary>
    readonly List<Vector2Int> rvtAddItem = [];

    /// <summary>The unloaded scenes that were not reported to the terrain tiles yet.</summary>
    readonly List<Vector2Int> rvtDelItem = [];

    public bool showTree = true;

    /// <summary>Not used by this component. References assets, so that they are stored with the scene.</summary>
    public List<Material> materialNeeds = [];
    public List<Shader> shaderNeeds = [];

    /// <summary>The grid position of the terrain scene that the camera looks at. The initial value matches no scene.</summary>
    [NotStored]
    public Vector2Int curIdx = new(1048575, 1048575);
    public float speedNormal = 10f;
    public float speedFactorSlow = 0.25f;
    public float speedFactorFast = 3f;
    public float speedClimb = 4f;

    public override void OnEnable()
    {
        SceneManager.SceneLoaded += OnSceneLoaded;
        Debug.Log("TerrainTest is enabled and handles loaded scenes.", this);
    }

    public override void OnDisable()
    {
        SceneManager.SceneLoaded -= OnSceneLoaded;
        Debug.Log("TerrainTest is disabled.", this);
    }

    public override void Start()
    {
        UpdateScenes();
        QualitySettings.vSyncCount = 0;
    }

    public override void Update()
    {
        if (Camera.main is { } camera)
            Fly(camera.transform);
        ReportSceneChanges();
        UpdateScenes();
    }

    void OnSceneLoaded(Scene scene, LoadSceneMode mode)
    {
        Debug.Log($"OnSceneLoaded: {scene.name} {mode}");
        string[] parts = scene.name.Split('_');
        if (parts.Length < 3 || !IsNumber(parts[1], out int x) || !IsNumber(parts[2], out int y))
            return;
        // The camera may have moved on while the scene was loading.
        if (scene.name == GetSceneName(new(x, y)) && !loadedScene.Contains(new(x, y)))
            SceneManager.UnloadSceneAsync(scene);
        else
            rvtAddItem.Add(new(x, y));
    }

    void Fly(Transform cameraTransform)
    {
        float speed = speedNormal;
        if (Input.GetKey(KeyCode.LeftShift) || Input.GetKey(KeyCode.RightShift))
            speed *= speedFactorFast;
        else if (Input.GetKey(KeyCode.LeftControl) || Input.GetKey(KeyCode.RightControl))
            speed *= speedFactorSlow;
        float step = speed * Time.deltaTime;
        Vector3 forward = GetHorizontal(cameraTransform.forward),
            right = GetHorizontal(cameraTransform.right);
        Vector3 offset = forward * (step * Input.GetAxis("Vertical")) + right * (step * Input.GetAxis("Horizontal"));
        float climb = (Input.GetKey(KeyCode.Q) ? 1f : 0f) - (Input.GetKey(KeyCode.E) ? 1f : 0f);
        offset += Vector3.up * (climb * speedClimb * Time.deltaTime);
        if (Input.touchCount > 0)
        {
            Vector2 touchOffset = Input.touches[0].deltaPosition * (speed * TouchSpeed);
            offset += forward * touchOffset.y + right * touchOffset.x;
        }
        cameraTransform.position += offset;
    }

    /// <summary>Notifies the terrain tiles of loaded and unloaded scenes.</summary>
    void ReportSceneChanges()
    {
        if (SceneObject.FindWithTag("RVTVolume")?.GetComponent<SandboxRVT>() is { } tiles)
        {
            foreach (Vector2Int cell in rvtDelItem)
                tiles.OnTerrainUnLoaded(cell.x, cell.y);
            foreach (Vector2Int cell in rvtAddItem)
                tiles.OnTerrainLoaded(cell.x, cell.y);
        }
        rvtDelItem.Clear();
        rvtAddItem.Clear();
    }

    /// <summary>Loads the scenes around the point that the camera looks at, and unloads the others.</summary>
    void UpdateScenes()
    {
        if (Camera.main is not { } camera)
            return;
        var ray = new Ray(camera.transform.position, camera.transform.forward);
        if (!new Plane(Vector3.up, new Vector3(0f, GroundHeight, 0f)).Raycast(ray, out float distance))
            return;
        Vector3 point = ray.GetPoint(distance);
        Vector2Int cell = new((int)MathF.Round(point.x / CellSize), (int)MathF.Round(point.z / CellSize));
        if (cell == curIdx)
            return;
        curIdx = cell;
        HashSet<Vector2Int> requiredScenes = [];
        for (int x = -1; x <= 1; x++)
        for (int y = -1; y <= 1; y++)
            requiredScenes.Add(cell + new Vector2Int(x, y));
        foreach (Vector2Int addedScene in requiredScenes.Except(loadedScene))
        {
            Debug.Log($"load scene {GetSceneName(addedScene)}");
            SceneManager.LoadSceneAsync(GetSceneName(addedScene), LoadSceneMode.Additive);
        }
        foreach (Vector2Int removedScene in loadedScene.Except(requiredScenes))
            if (SceneManager.GetSceneByName(GetSceneName(removedScene)) is { } scene)
            {
                Debug.Log($"unload scene {scene.name}");
                SceneManager.UnloadSceneAsync(scene);
                rvtDelItem.Add(removedScene);
            }
        loadedScene = requiredScenes;
        Debug.Log(point);
    }

    static string GetSceneName(Vector2Int cell) => string.Create(CultureInfo.InvariantCulture, $"SW002_{cell.x}_{cell.y}");

    static bool IsNumber(string text, out int number) =>
        int.TryParse(text, NumberStyles.Integer, CultureInfo.InvariantCulture, out number);

    /// <summary>Returns the normalized horizontal part of a direction.</summary>
    static Vector3 GetHorizontal(Vector3 direction) => new Vector3(direction.x, 0f, direction.z).normalized;
}
