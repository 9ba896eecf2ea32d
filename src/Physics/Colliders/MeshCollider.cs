using Engine.Picking;

namespace Engine;

/// <summary>
/// A collider that consists of the triangles of a mesh, which rays hit from both sides. The default is the mesh of the object's
/// <see cref="MeshFilter"/>. The triangles are read when the first ray comes near; if the mesh changes later, set
/// <see cref="sharedMesh"/> again.
/// </summary>
[ScriptApi]
public sealed class MeshCollider : Collider, IMeshUser
{
    [Stored("sharedMesh")]
    Mesh? assignedMesh;

    Mesh? usedMesh;
    TriangleTree? triangles;

    public Mesh? sharedMesh
    {
        get => assignedMesh ?? GetComponent<MeshFilter>()?.sharedMesh;
        set
        {
            assignedMesh = value;
            TriangleTree.Remove(value);
            usedMesh = null;
            MarkShapeChanged();
        }
    }

    void IMeshUser.OnMeshChanged() => MarkShapeChanged();

    protected internal override Bounds CalculateBounds() =>
        sharedMesh is { } mesh && mesh.Exists() ? mesh.bounds.Transform(transform.World) : new(transform.position, default);

    protected internal override bool Raycast(Ray ray, float maxDistance, out float distance)
    {
        distance = 0f;
        if (sharedMesh is not { } mesh || !mesh.Exists())
            return false;
        if (mesh != usedMesh)
            (usedMesh, triangles) = (mesh, TriangleTree.Get(mesh));
        Vector3 origin = WorldToLocal.MultiplyPoint3x4(ray.origin);
        Vector3 direction = WorldToLocal.MultiplyVector(ray.direction);
        return triangles!.Raycast(origin, direction, maxDistance, out distance);
    }
}
