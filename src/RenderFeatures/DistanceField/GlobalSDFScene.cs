using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>Knows the objects that are in the field of distances, and where the atlas has the bricks of their meshes.</summary>
public sealed partial class GlobalSDFScene
{
    /// <summary>Voxels along each edge of a brick: so large are the slots.</summary>
    public const int BrickSize = GlobalSDFConstants.UNIQUE_DATA_BRICK_SIZE + 1;

    const string Illegal = "Mesh is illegal";

    readonly HashSet<GlobalSDFObject> IncludedSDFObjects = [];
    readonly Dictionary<long, MeshBricks> meshes = [];

    public static GlobalSDFScene SceneInstance => field ??= new();

    /// <summary>Where the main camera is, or was when there last was one.</summary>
    public Vector3 Centre
    {
        get
        {
            if (Camera.main is { } camera)
                field = camera.transform.position;
            return field;
        }
    }

    /// <summary>
    /// How far the first clip map reaches, and how many there are: 0 while there is no field, so that no bricks are read for nothing. The
    /// settings of volumes are those of whichever camera was drawn last.
    /// </summary>
    internal (float First, int Count) ClipMaps { get; set; }

    /// <summary>The camera whose textures hold the field. Another one begins anew.</summary>
    internal int Holder { get; set; }

    /// <summary>How far a clip map reaches from the main camera, or the last one that there is.</summary>
    internal float ReachOf(int clipMap) =>
        ClipMaps.Count == 0 ? 0f : ClipMaps.First * (1 << Math.Min(clipMap, ClipMaps.Count - 1));

    /// <summary>False when the object cannot join, or not yet: its bricks may still be on their way from the disk.</summary>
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
            Refuse(obj, Debug.LogWarning, Illegal);
            return false;
        }
        if (meshes.TryGetValue(key, out MeshBricks? known))
            known.ReferenceCount++;
        else if ((known = Place(key, obj)) is null)
            return false;
        (obj.Bricks, obj.Refusal) = (known, null);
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
        if (obj.Covered is { } area)
            leftAreas.Add(area);
        obj.Forget();
        MeshBricks mesh = obj.Bricks!;
        obj.Bricks = null;
        if (--mesh.ReferenceCount == 0)
            Free(mesh);
    }

    /// <summary>Tells why an object cannot join. It will ask again and again, so once must do.</summary>
    static void Refuse(GlobalSDFObject obj, Action<string, Engine.Object?> log, string reason)
    {
        if (obj.Refusal != reason)
            log(reason, obj);
        obj.Refusal = reason;
    }
}
