namespace Engine;

/// <summary>Draws the mesh of the <see cref="MeshFilter"/> on the same object.</summary>
[ScriptApi]
public sealed class MeshRenderer : Renderer
{
    private protected override Mesh? DrawnMesh => GetComponent<MeshFilter>()?.sharedMesh;

    internal void MeshChanged() => NoteLooks();
}
