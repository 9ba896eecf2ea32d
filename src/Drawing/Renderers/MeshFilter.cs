namespace Engine;

/// <summary>Says which mesh the object's <see cref="MeshRenderer"/> draws.</summary>
[ScriptApi]
public sealed class MeshFilter : Component
{
    [Stored("sharedMesh")]
    Mesh? usedMesh;

    public Mesh? sharedMesh
    {
        get => usedMesh;
        set
        {
            usedMesh = value;
            sceneObject?.GetComponent<MeshRenderer>()?.MeshChanged();
        }
    }
}
