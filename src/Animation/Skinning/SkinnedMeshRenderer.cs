namespace Engine;

/// <summary>Draws a mesh whose vertices follow bones, which are plain scene objects.</summary>
[ScriptApi]
public sealed class SkinnedMeshRenderer : Renderer
{
    /// <summary>The mesh in the pose that its vertices are given in.</summary>
    public Mesh? sharedMesh { get; set; }

    /// <summary>In the order of the mesh's bind poses. What hangs on a missing one stays with the renderer's own object.</summary>
    public Transform?[] bones { get; set; } = [];

    /// <summary>The topmost bone, kept for those who exchange figures' parts.</summary>
    [Stored]
    public Transform? rootBone { get; set; }

    protected override MeshBase? DrawnMesh => null;

    /// <summary>
    /// Makes a plain mesh of the pose at this moment. It is to be drawn at the renderer's position and rotation, without its
    /// scale.
    /// </summary>
    public void BakeMesh(Mesh mesh) { }
}
