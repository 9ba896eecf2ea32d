namespace Engine;

/// <summary>Provides the mesh for the <see cref="MeshRenderer"/> and the collider of the same object.</summary>
[ScriptApi]
public sealed class MeshFilter : Component
{
    [Stored]
    public Mesh? sharedMesh
    {
        get;
        set
        {
            field = value;
            foreach (IMeshUser user in sceneObject?.GetComponents<IMeshUser>() ?? [])
                user.OnMeshChanged();
        }
    }
}

/// <summary>
/// A component that uses the mesh of its object's <see cref="MeshFilter"/> and is notified when the mesh is replaced.
/// </summary>
public interface IMeshUser
{
    void OnMeshChanged();
}
