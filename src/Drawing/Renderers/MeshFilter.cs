namespace Engine;

/// <summary>Says which mesh the object's <see cref="MeshRenderer"/> draws and its collider stands for.</summary>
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
                user.MeshChanged();
        }
    }
}

/// <summary>A component that uses the mesh of its object's <see cref="MeshFilter"/>, and is told when that is another one.</summary>
public interface IMeshUser
{
    void MeshChanged();
}
