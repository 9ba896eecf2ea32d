using Engine.Animation;

namespace Engine;

/// <summary>
/// Renders a mesh whose vertices follow bones, which are normal scene objects. The vertices are transformed once per frame for
/// all passes and cameras, and only while the mesh is visible.
/// </summary>
[ScriptApi]
public sealed class SkinnedMeshRenderer : Renderer
{
    [Stored("bones")]
    Transform?[] skeleton = [];

    SkinnedMesh? skinnedMesh;

    /// <summary>Gets or sets the mesh in its bind pose.</summary>
    [Stored]
    public Mesh? sharedMesh
    {
        get;
        set
        {
            field = value;
            Bind();
        }
    }

    /// <summary>Gets or sets the bones in the order of the mesh's bind poses.</summary>
    public Transform?[] bones
    {
        get => [.. skeleton];
        set
        {
            skeleton = [.. value];
            Bind();
        }
    }

    /// <summary>
    /// Gets or sets the topmost bone. The renderer does not use this property; it is for code that replaces parts of characters.
    /// </summary>
    [Stored]
    public Transform? rootBone { get; set; }

    protected override MeshBase? DrawnMesh => skinnedMesh?.Mesh ?? (MeshBase?)sharedMesh;

    /// <summary>
    /// Copies the current pose to a normal mesh. The result must be drawn at the position and rotation of the renderer, but
    /// without its scale.
    /// </summary>
    public void BakeMesh(Mesh result) => BakeMesh(result, useDrawnLevel: false);

    /// <summary>
    /// Copies the current pose to a normal mesh, like <see cref="BakeMesh(Mesh)"/>, but in the level of detail that was last
    /// drawn instead of the finest.
    /// </summary>
    [NoVAzaviz]
    public void BakeDrawnMesh(Mesh result) => BakeMesh(result, useDrawnLevel: true);

    void BakeMesh(Mesh result, bool useDrawnLevel)
    {
        if (!sharedMesh.Exists())
            result.Clear();
        else
            (SkinnedMesh ?? new SkinnedMesh(this, sharedMesh, skeleton)).Bake(result, useDrawnLevel);
    }

    public override void OnEnable()
    {
        Bind();
        base.OnEnable();
        Skinning.Add(this);
    }

    public override void OnDisable()
    {
        Skinning.Remove(this);
        base.OnDisable();
        Unbind();
    }

    /// <summary>
    /// Gets the skinned mesh for the current source mesh, or null if there is none or the renderer is inactive.
    /// </summary>
    internal SkinnedMesh? SkinnedMesh
    {
        get
        {
            if (skinnedMesh is { IsCurrent: false })
                Bind();
            return skinnedMesh;
        }
    }

    protected override void Prepare(Camera camera, ref Matrix4x4 localToWorld)
    {
        if (!this.Exists())
        {
            // The bones of a destroyed renderer do not exist any more, either. Hide it for the rest of the frame.
            localToWorld = default;
            return;
        }
        if (skinnedMesh is not null && skinnedMesh.MarkVisible())
            sceneObject.GetComponentInParent<Animator>()?.MarkVisible();
    }

    void Bind()
    {
        Unbind();
        if (sharedMesh.Exists() && isActiveAndEnabled)
        {
            if (sharedMesh.isReadable)
                skinnedMesh = new(this, sharedMesh, skeleton);
            else
                Debug.LogError(
                    $"The vertices of {sharedMesh} cannot follow bones because they can only be read by the GPU.",
                    this
                );
        }
        MarkChanged();
    }

    void Unbind()
    {
        if (skinnedMesh is not null)
            skinnedMesh.Free();
        skinnedMesh = null;
    }
}
