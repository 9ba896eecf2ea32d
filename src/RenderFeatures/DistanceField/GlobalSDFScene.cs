using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>Manages the objects in the global distance field and the atlas with the bricks of their meshes.</summary>
public sealed partial class GlobalSDFScene
{
    /// <summary>The number of voxels of a brick on each axis, which is also the size of an atlas slot.</summary>
    public const int BrickSize = GlobalSDFConstants.UNIQUE_DATA_BRICK_SIZE + 1;

    const string IllegalMeshMessage = "Mesh is illegal";

    readonly HashSet<GlobalSDFObject> IncludedSDFObjects = [];
    readonly Dictionary<long, MeshBricks> meshes = [];

    public static GlobalSDFScene SceneInstance => field ??= new();

    /// <summary>Gets the position of the main camera. While there is none, the last position is returned.</summary>
    public Vector3 Center
    {
        get
        {
            if (Camera.main is { } camera)
                field = camera.transform.position;
            return field;
        }
    }

    /// <summary>
    /// Gets or sets the extent of the first clip map and the number of clip maps. The number is 0 while the field is disabled, so
    /// that no bricks are loaded. This copy is needed because the volume settings belong to the camera that was rendered last.
    /// </summary>
    internal (float FirstExtent, int Count) ClipMaps { get; set; }

    /// <summary>
    /// Gets or sets the instance ID of the camera whose textures contain the field. The field is recreated for another camera.
    /// </summary>
    internal int CameraId { get; set; }

    /// <summary>
    /// Returns the distance from the main camera to the sides of a clip map, or of the last one if the index is too high.
    /// </summary>
    internal float GetClipMapExtent(int clipMap) =>
        ClipMaps.Count == 0 ? 0f : ClipMaps.FirstExtent * (1 << Math.Min(clipMap, ClipMaps.Count - 1));

    /// <summary>
    /// Adds an object to the field. Returns false if this is impossible, or not possible yet because its bricks are still
    /// loading.
    /// </summary>
    public bool AddSDFObject(GlobalSDFObject? obj)
    {
        if (!obj.Exists())
        {
            Debug.LogWarning("You are adding a null sdf object to scene");
            return false;
        }
        if (IncludedSDFObjects.Contains(obj))
        {
            Debug.LogWarning($"You are adding a same sdf object to scene: {obj.sceneObject.name}");
            return false;
        }
        long key = obj.GetMeshHashCode();
        if (key == -1 || obj.SDFBrickAsset!.BricksCount < 1)
        {
            RejectObject(obj, Debug.LogWarning, IllegalMeshMessage);
            return false;
        }
        if (meshes.TryGetValue(key, out MeshBricks? mesh))
            mesh.ReferenceCount++;
        else if ((mesh = AddMesh(key, obj)) is null)
            return false;
        (obj.Bricks, obj.RejectionReason) = (mesh, null);
        IncludedSDFObjects.Add(obj);
        return true;
    }

    public void RemoveSDFObject(GlobalSDFObject obj)
    {
        if (!IncludedSDFObjects.Remove(obj))
        {
            Debug.Log("remove not find");
            return;
        }
        if (obj.CoveredArea is { } area)
            removedAreas.Add(area);
        obj.ResetCoveredArea();
        MeshBricks mesh = obj.Bricks!;
        obj.Bricks = null;
        if (--mesh.ReferenceCount == 0)
            RemoveMesh(mesh);
    }

    /// <summary>
    /// Logs the reason why an object cannot be added. Objects try again regularly, so the same reason is only logged once.
    /// </summary>
    static void RejectObject(GlobalSDFObject obj, Action<string, Engine.Object?> log, string reason)
    {
        if (obj.RejectionReason != reason)
            log(reason, obj);
        obj.RejectionReason = reason;
    }
}
