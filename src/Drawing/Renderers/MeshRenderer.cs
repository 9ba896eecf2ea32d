namespace Engine;

/// <summary>Draws the mesh of the <see cref="MeshFilter"/> on the same object.</summary>
[ScriptApi]
public sealed class MeshRenderer : Renderer, IMeshUser
{
    protected override MeshBase? DrawnMesh => GetComponent<MeshFilter>()?.sharedMesh;

    void IMeshUser.OnMeshChanged() => MarkChanged();
}
