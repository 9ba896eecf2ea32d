using System.Collections.Concurrent;
using System.Reflection;
using Engine.Rendering;

namespace Engine;

[ScriptApi]
public enum ShadowCastingMode
{
    Off = 0,
    On = 1,

    /// <summary>As <see cref="On"/>: the material says which sides cast.</summary>
    TwoSided = 2,
    ShadowsOnly = 3,
}

[ScriptApi]
public enum MotionVectorGenerationMode
{
    /// <summary>Counts as standing still.</summary>
    Camera = 0,
    Object = 1,
    ForceNoMotion = 2,
}

/// <summary>
/// Base of the components that show something in the scene. A subclass says which mesh is drawn, and calls
/// <see cref="NoteLooks"/> when that has become another one; materials, shadows, layers and own values are the same for all.
/// </summary>
[ScriptApi]
public abstract class Renderer : Component, IDrawable, IStoreHooks, ICopyHook
{
    static readonly ConcurrentDictionary<Type, bool> preparing = new();

    readonly DrawableEntry entry;

    [Stored("sharedMaterials")]
    Material?[] usedMaterials = [];

    [Stored("sortingLayer")]
    short layerOfSorting;

    [Stored("sortingOrder")]
    short orderInLayer;
    MaterialPropertyBlock? properties;

    protected Renderer() => entry = new(this);

    /// <summary>The materials in use, one a sub-mesh; further ones draw the last sub-mesh again.</summary>
    public Material?[] sharedMaterials
    {
        get => [.. usedMaterials];
        set
        {
            usedMaterials = [.. value];
            NoteLooks();
        }
    }

    public Material? sharedMaterial
    {
        get => usedMaterials.Length > 0 ? usedMaterials[0] : null;
        set
        {
            if (usedMaterials.Length == 0)
                usedMaterials = new Material?[1];
            usedMaterials[0] = value;
            NoteLooks();
        }
    }

    /// <summary>
    /// The materials as this renderer's own: the first read puts copies in the place of shared ones, later reads give the
    /// same copies. What is set is used as it is.
    /// </summary>
    public Material?[] materials
    {
        get
        {
            for (int i = 0; i < usedMaterials.Length; i++)
                MakeOwn(i);
            return sharedMaterials;
        }
        set => sharedMaterials = value;
    }

    /// <summary>Adds them to a list of the caller's, who can use it again.</summary>
    [NoVAzaviz]
    public void GetMaterials(List<Material?> results)
    {
        for (int i = 0; i < usedMaterials.Length; i++)
            MakeOwn(i);
        results.AddRange(usedMaterials);
    }

    /// <summary>The first material as this renderer's own.</summary>
    public Material? material
    {
        get
        {
            if (usedMaterials.Length > 0)
                MakeOwn(0);
            return sharedMaterial;
        }
        set => sharedMaterial = value;
    }

    [Stored]
    public ShadowCastingMode shadowCastingMode
    {
        get;
        set => Set(ref field, value);
    } = ShadowCastingMode.On;

    [Stored]
    public MotionVectorGenerationMode motionVectorGenerationMode
    {
        get;
        set => Set(ref field, value);
    } = MotionVectorGenerationMode.Object;

    /// <summary>Bits that lights and draws can choose by, apart from the object's layer.</summary>
    [Stored]
    public uint renderingLayerMask
    {
        get;
        set => Set(ref field, value);
    } = 1;

    public int sortingLayer
    {
        get => layerOfSorting;
        set => Set(ref layerOfSorting, (short)value);
    }

    public int sortingOrder
    {
        get => orderInLayer;
        set => Set(ref orderInLayer, (short)value);
    }

    /// <summary>Scale and offset of the object's place in its lightmap.</summary>
    [Stored]
    public Vector4 lightmapScaleOffset
    {
        get;
        set => Set(ref field, value);
    } = new(1f, 1f, 0f, 0f);

    /// <summary>Where the light from all around is to be read; kept for scripts, as the scene has one for all places.</summary>
    [Stored]
    public Transform? probeAnchor { get; set; }

    /// <summary>The box around what is drawn, in the world.</summary>
    public Bounds bounds => LocalBounds.Transform(transform.World);

    /// <summary>The box in the object's own space.</summary>
    [NoVAzaviz]
    public Bounds localBounds => LocalBounds;

    /// <summary>
    /// Takes over values that override those of the materials; none, or an empty block, ends that. Later changes of the
    /// block count when it is set again.
    /// </summary>
    public virtual void SetPropertyBlock(MaterialPropertyBlock? block)
    {
        properties?.Clear();
        if (block is { isEmpty: false })
            (properties ??= new()).Values.CopyFrom(block.Values);
        NoteLooks();
    }

    /// <summary>Fills a block with the values that hold for this renderer.</summary>
    public void GetPropertyBlock(MaterialPropertyBlock block)
    {
        block.Clear();
        if (properties is not null)
            block.Values.CopyFrom(properties.Values);
    }

    /// <summary>
    /// Switches one keyword on for this renderer, whatever its materials and the globals say; null: none. It is no part of the values that
    /// scripts give it, and copies go without it.
    /// </summary>
    [NoVAzaviz]
    public void SetKeyword(string? keyword)
    {
        (properties ??= new()).Values.Keyword = keyword is null ? 0 : KeywordSet.Id(keyword);
        NoteLooks();
    }

    public bool HasPropertyBlock() => properties is { Values.Count: > 0 };

    void ICopyHook.CopiedFrom(Component original, CopiedObjects copies)
    {
        if (((Renderer)original).HasPropertyBlock())
            SetPropertyBlock(((Renderer)original).properties);
    }

    public override void OnEnable()
    {
        entry.Transform = transform;
        RendererTable.Add(entry);
    }

    public override void OnDisable()
    {
        entry.Transform = null;
        RendererTable.Remove(entry);
    }

    protected override void OnLayerChanged() => NoteLooks();

    /// <summary>What the renderer draws, in the object's own space; null while there is nothing.</summary>
    protected abstract MeshBase? DrawnMesh { get; }

    /// <summary>Where it can be seen, in the object's own space: the size of the mesh unless a subclass knows better.</summary>
    protected virtual Bounds LocalBounds => DrawnMesh.Exists() ? DrawnMesh.bounds : default;

    /// <summary>
    /// See-through things are drawn from the farthest to the nearest: by the middles of their boxes, or, where that says little, by
    /// the places of their objects.
    /// </summary>
    protected virtual bool SortsByPlace => false;

    /// <summary>What is shown stays where it is in the world when the object moves.</summary>
    protected virtual bool IsInWorld => false;

    /// <summary>
    /// Called before each camera's picture in which the renderer or its shadow is seen. The mesh can be written for this
    /// camera, and the place be changed for this picture, though not be mirrored: what always faces the camera turns here.
    /// </summary>
    protected virtual void Prepare(Camera camera, ref Matrix4x4 place) { }

    /// <summary>
    /// To be called when anything but the place has changed: another mesh, bounds of the renderer's own, settings. What a mesh
    /// knows itself, such as its size, needs no call.
    /// </summary>
    protected void NoteLooks()
    {
        if (entry.Row >= 0)
            RendererTable.Note(entry, EntryChanges.Looks);
    }

    void Set<T>(ref T field, T value)
    {
        field = value;
        NoteLooks();
    }

    void MakeOwn(int index)
    {
        if (usedMaterials[index] is not { } shared || !shared.Exists() || shared.Owner == this)
            return;
        usedMaterials[index] = new(shared) { name = shared.name + " (Instance)", Owner = this };
        NoteLooks();
    }

    void IStoreHooks.BeforeStoring() { }

    /// <summary>The copy of a renderer does not change with the original, whose own materials it has got.</summary>
    void IStoreHooks.AfterLoading()
    {
        for (int i = 0; i < usedMaterials.Length; i++)
            if (usedMaterials[i] is { Owner: not null })
                MakeOwn(i);
    }

    Bounds IDrawable.LocalBounds => LocalBounds;
    int IDrawable.Layer => sceneObject.layer;
    MeshBase? IDrawable.Mesh => DrawnMesh;
    ReadOnlySpan<Material?> IDrawable.Materials => usedMaterials;
    MaterialPropertyBlock? IDrawable.Properties => properties;
    ulong IDrawable.SortingKey => (ulong)(uint)(layerOfSorting << 16 | (ushort)orderInLayer) << 32;

    DrawableTraits IDrawable.Traits =>
        (shadowCastingMode != ShadowCastingMode.Off ? DrawableTraits.CastsShadows : 0)
        | (shadowCastingMode == ShadowCastingMode.ShadowsOnly ? DrawableTraits.ShadowsOnly : 0)
        | (motionVectorGenerationMode == MotionVectorGenerationMode.Object ? DrawableTraits.HasMotion : 0)
        | (SortsByPlace ? DrawableTraits.SortsByPlace : 0)
        | (IsInWorld ? DrawableTraits.InWorld : 0)
        | (preparing.GetOrAdd(GetType(), OverridesPrepare) ? DrawableTraits.Prepares : 0);

    void IDrawable.Describe(ref ObjectData data)
    {
        data.RenderingLayerMask = renderingLayerMask;
        data.LightmapScaleOffset = lightmapScaleOffset;
    }

    void IDrawable.Prepare(Camera camera, ref Matrix4x4 place) => Prepare(camera, ref place);

    static bool OverridesPrepare(Type type) =>
        type.GetMethod(nameof(Prepare), BindingFlags.Instance | BindingFlags.NonPublic)!.DeclaringType != typeof(Renderer);
}
