using System.Collections.Concurrent;
using System.Reflection;
using Engine.Rendering;

namespace Engine;

[ScriptApi]
public enum ShadowCastingMode
{
    Off = 0,
    On = 1,

    /// <summary>Same as <see cref="On"/>, because the material determines which faces cast shadows.</summary>
    TwoSided = 2,
    ShadowsOnly = 3,
}

[ScriptApi]
public enum MotionVectorGenerationMode
{
    /// <summary>The object counts as static.</summary>
    Camera = 0,
    Object = 1,
    ForceNoMotion = 2,
}

/// <summary>
/// The base class for components that draw a mesh in the scene. Subclasses provide the mesh and call <see cref="MarkChanged"/>
/// when it is replaced. Materials, shadows, layers and property values work the same for all renderers.
/// </summary>
[ScriptApi]
public abstract class Renderer : Component, IDrawable, IStoreHooks, ICopyHook
{
    static readonly ConcurrentDictionary<Type, bool> typesWithPrepare = new();

    readonly DrawableEntry entry;

    [Stored("sharedMaterials")]
    Material?[] usedMaterials = [];

    [Stored("sortingLayer")]
    short storedSortingLayer;

    [Stored("sortingOrder")]
    short storedSortingOrder;
    MaterialPropertyBlock? properties;

    protected Renderer() => entry = new(this);

    /// <summary>
    /// Gets or sets the materials, one per sub-mesh. Additional materials draw the last sub-mesh again. The array is a copy.
    /// </summary>
    public Material?[] sharedMaterials
    {
        get => [.. usedMaterials];
        set
        {
            usedMaterials = [.. value];
            MarkChanged();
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
            MarkChanged();
        }
    }

    /// <summary>
    /// Gets or sets the materials of this renderer only. Reading the property replaces shared materials, including those that
    /// were set here, with copies. Later reads return the same copies.
    /// </summary>
    public Material?[] materials
    {
        get
        {
            for (int i = 0; i < usedMaterials.Length; i++)
                EnsureOwnMaterial(i);
            return sharedMaterials;
        }
        set => sharedMaterials = value;
    }

    /// <summary>Adds the <see cref="materials"/> to a list, which the caller can reuse.</summary>
    [NoVAzaviz]
    public void GetMaterials(List<Material?> results)
    {
        for (int i = 0; i < usedMaterials.Length; i++)
            EnsureOwnMaterial(i);
        results.AddRange(usedMaterials);
    }

    /// <summary>
    /// Gets or sets the first material of this renderer only. Reading the property replaces a shared material with a copy.
    /// </summary>
    public Material? material
    {
        get
        {
            if (usedMaterials.Length > 0)
                EnsureOwnMaterial(0);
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

    /// <summary>
    /// Gets or sets a bit mask by which lights and draws can select renderers, independently of the object's layer.
    /// </summary>
    [Stored]
    public uint renderingLayerMask
    {
        get;
        set => Set(ref field, value);
    } = 1;

    public int sortingLayer
    {
        get => storedSortingLayer;
        set => Set(ref storedSortingLayer, (short)value);
    }

    public int sortingOrder
    {
        get => storedSortingOrder;
        set => Set(ref storedSortingOrder, (short)value);
    }

    /// <summary>
    /// Gets or sets the scale and offset of the object's area in its lightmap. Shaders read them with <c>InstanceValues()</c>.
    /// </summary>
    [Stored]
    public Vector4 lightmapScaleOffset
    {
        get;
        set => Set(ref field, value);
    } = new(1f, 1f, 0f, 0f);

    /// <summary>
    /// Has no effect, because the scene has a single ambient probe. The value is kept for scripts that read it.
    /// </summary>
    [Stored]
    public Transform? probeAnchor { get; set; }

    /// <summary>Gets the bounds in world space.</summary>
    public Bounds bounds => LocalBounds.Transform(transform.World);

    [NoVAzaviz]
    public Bounds localBounds => LocalBounds;

    /// <summary>
    /// Sets property values that override those of the materials. Null or an empty block removes them. The values are copied, so
    /// later changes of the block have no effect.
    /// </summary>
    public virtual void SetPropertyBlock(MaterialPropertyBlock? block)
    {
        properties?.Clear();
        if (block is { isEmpty: false })
            (properties ??= new()).Values.CopyFrom(block.Values);
        MarkChanged();
    }

    /// <summary>Copies the renderer's property values to a block.</summary>
    public void GetPropertyBlock(MaterialPropertyBlock block)
    {
        block.Clear();
        if (properties is not null)
            block.Values.CopyFrom(properties.Values);
    }

    /// <summary>
    /// Enables a single keyword for this renderer, in addition to the keywords of its materials; null removes it. The keyword is
    /// not part of the property block and not copied with the renderer.
    /// </summary>
    [NoVAzaviz]
    public void SetKeyword(string? keyword)
    {
        (properties ??= new()).Values.Keyword = keyword is null ? 0 : KeywordSet.GetId(keyword);
        MarkChanged();
    }

    public bool HasPropertyBlock() => properties is { Values.Count: > 0 };

    void ICopyHook.OnCopied(Component original, CopyMap copies)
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

    protected override void OnLayerChanged() => MarkChanged();

    /// <summary>Gets the mesh to draw, or null if there is nothing to draw.</summary>
    protected abstract MeshBase? DrawnMesh { get; }

    /// <summary>Gets the visible bounds in local space. The default is the bounds of the mesh.</summary>
    protected virtual Bounds LocalBounds => DrawnMesh.Exists() ? DrawnMesh.bounds : default;

    /// <summary>
    /// Gets whether transparent objects are sorted by the position of the object instead of the center of their bounds.
    /// </summary>
    protected virtual bool SortsByPosition => false;

    /// <summary>Gets whether the visible content stays in place when the object moves, as for trails.</summary>
    protected virtual bool IsInWorldSpace => false;

    /// <summary>
    /// Called for each camera that sees the renderer or its shadow, before the renderer is drawn. The mesh can be written for
    /// this camera. The transform can be changed for this camera, but must not become mirrored. Billboards use this to turn
    /// toward the camera.
    /// </summary>
    protected virtual void Prepare(Camera camera, ref Matrix4x4 localToWorld) { }

    /// <summary>
    /// Updates the renderer after a change of anything except the transform: another mesh, other bounds or other settings.
    /// Changes within a mesh are detected automatically.
    /// </summary>
    protected void MarkChanged()
    {
        if (entry.Row >= 0)
            RendererTable.MarkChanged(entry, EntryChanges.Appearance);
    }

    void Set<T>(ref T field, T value)
    {
        field = value;
        MarkChanged();
    }

    void EnsureOwnMaterial(int index)
    {
        if (usedMaterials[index] is not { } shared || !shared.Exists() || shared.Owner == this)
            return;
        usedMaterials[index] = new(shared) { name = shared.name + " (Instance)", Owner = this };
        MarkChanged();
    }

    void IStoreHooks.BeforeStoring() { }

    /// <summary>
    /// Copies the renderer's own materials, so that the copy of a renderer does not share them with the original.
    /// </summary>
    void IStoreHooks.AfterLoading()
    {
        for (int i = 0; i < usedMaterials.Length; i++)
            if (usedMaterials[i] is { Owner: not null })
                EnsureOwnMaterial(i);
    }

    Bounds IDrawable.LocalBounds => LocalBounds;
    int IDrawable.Layer => sceneObject.layer;
    MeshBase? IDrawable.Mesh => DrawnMesh;
    ReadOnlySpan<Material?> IDrawable.Materials => usedMaterials;
    MaterialPropertyBlock? IDrawable.Properties => properties;
    ulong IDrawable.SortingKey => (ulong)(uint)(storedSortingLayer << 16 | (ushort)storedSortingOrder) << 32;

    DrawableTraits IDrawable.Traits =>
        (shadowCastingMode != ShadowCastingMode.Off ? DrawableTraits.CastsShadows : 0)
        | (shadowCastingMode == ShadowCastingMode.ShadowsOnly ? DrawableTraits.ShadowsOnly : 0)
        | (motionVectorGenerationMode == MotionVectorGenerationMode.Object ? DrawableTraits.HasMotion : 0)
        | (SortsByPosition ? DrawableTraits.SortsByPosition : 0)
        | (IsInWorldSpace ? DrawableTraits.InWorldSpace : 0)
        | (typesWithPrepare.GetOrAdd(GetType(), OverridesPrepare) ? DrawableTraits.NeedsPreparation : 0);

    void IDrawable.Describe(ref ObjectData data)
    {
        data.RenderingLayerMask = renderingLayerMask;
        data.LightmapScaleOffset = lightmapScaleOffset;
    }

    void IDrawable.Prepare(Camera camera, ref Matrix4x4 localToWorld) => Prepare(camera, ref localToWorld);

    static bool OverridesPrepare(Type type) =>
        type.GetMethod(nameof(Prepare), BindingFlags.Instance | BindingFlags.NonPublic)!.DeclaringType != typeof(Renderer);
}
