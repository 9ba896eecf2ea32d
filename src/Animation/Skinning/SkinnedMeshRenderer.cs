using Engine.Animation;

namespace Engine;

/// <summary>
/// Draws a mesh whose vertices follow bones, which are plain scene objects. They are moved once a frame, for all passes and cameras,
/// and only while somebody sees them.
/// </summary>
[ScriptApi]
public sealed class SkinnedMeshRenderer : Renderer
{
    [Stored("bones")]
    Transform?[] skeleton = [];

    SkinnedFigure? drawn;

    /// <summary>The mesh, in the pose that its bind poses belong to.</summary>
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

    /// <summary>In the order of the mesh's bind poses.</summary>
    public Transform?[] bones
    {
        get => [.. skeleton];
        set
        {
            skeleton = [.. value];
            Bind();
        }
    }

    /// <summary>The topmost bone, kept for those who exchange parts of figures.</summary>
    [Stored]
    public Transform? rootBone { get; set; }

    protected override MeshBase? DrawnMesh => drawn?.Mesh ?? (MeshBase?)sharedMesh;

    /// <summary>
    /// Makes a plain mesh of the pose at this moment. It is to be drawn at the renderer's position and rotation, without its scale.
    /// </summary>
    public void BakeMesh(Mesh into) => BakeMesh(into, asSeen: false);

    /// <summary>The same, but no finer than the figure was just seen.</summary>
    [NoVAzaviz]
    public void BakeSeenMesh(Mesh into) => BakeMesh(into, asSeen: true);

    void BakeMesh(Mesh into, bool asSeen)
    {
        if (!sharedMesh.Exists())
            into.Clear();
        else
            (Figure ?? new SkinnedFigure(this, sharedMesh, skeleton)).Bake(into, asSeen);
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

    /// <summary>What moves the vertices, for the mesh as it is now; null while there is nothing to move.</summary>
    internal SkinnedFigure? Figure
    {
        get
        {
            if (drawn is { IsCurrent: false })
                Bind();
            return drawn;
        }
    }

    protected override void Prepare(Camera camera, ref Matrix4x4 place)
    {
        if (!this.Exists())
        {
            // Its bones do not exist either: it shrinks to nothing for the rest of the frame.
            place = default;
            return;
        }
        if (drawn is not null && drawn.Show())
            sceneObject.GetComponentInParent<Animator>()?.NoteSeen();
    }

    void Bind()
    {
        Unbind();
        if (sharedMesh.Exists() && isActiveAndEnabled)
        {
            if (sharedMesh.isReadable)
                drawn = new(this, sharedMesh, skeleton);
            else
                Debug.LogError($"the vertices of {sharedMesh} are on the device only, so no bone can move them", this);
        }
        NoteLooks();
    }

    void Unbind()
    {
        if (drawn is not null)
            drawn.Free();
        drawn = null;
    }
}
