namespace Engine.UI;

/// <summary>
/// The base class for elements that are drawn. A subclass builds its mesh in <see cref="OnPopulateMesh"/>, and reports changes
/// with <see cref="SetLayoutDirty"/>, <see cref="SetVerticesDirty"/> and <see cref="SetMaterialDirty"/>. The canvas rebuilds
/// changed elements once per frame.
/// </summary>
[ScriptApi]
public abstract class Graphic : UIComponent
{
    [Stored("material")]
    Material? customMaterial;

    bool isMeshOutdated;

    protected Graphic() => Part = new(this);

    /// <summary>Raised before a sprite or texture is assigned to the element, or removed from it.</summary>
    [NoVAzaviz]
    public event Action? ImageAssigned;

    /// <summary>Gets or sets whether pointers can hit the element. Otherwise they hit the elements behind it.</summary>
    [Stored]
    public bool raycastTarget { get; set; } = true;

    [Stored]
    public virtual Color color
    {
        get;
        set
        {
            if (field.Equals(value))
                return;
            field = value;
            SetVerticesDirty();
        }
    } = Color.white;

    /// <summary>
    /// Gets or sets the material with which the element is drawn. The default is <see cref="defaultMaterial"/>.
    /// </summary>
    public virtual Material? material
    {
        get => customMaterial.Exists() ? customMaterial : defaultMaterial;
        set
        {
            if (customMaterial == value)
                return;
            customMaterial = value;
            SetMaterialDirty();
        }
    }

    /// <summary>Gets the material for elements without a custom material.</summary>
    public virtual Material? defaultMaterial => UIMaterials.Default;

    /// <summary>Gets the material with which the canvas draws the element.</summary>
    public Material? materialForRendering => material;

    /// <summary>
    /// Gets the texture that the material receives as "_MainTex". If it is null, the default material draws nothing.
    /// </summary>
    public virtual Texture? mainTexture => Texture2D.whiteTexture;

    public void SetAllDirty()
    {
        SetLayoutDirty();
        SetVerticesDirty();
        SetMaterialDirty();
    }

    /// <summary>Marks the preferred size of the element as changed, so that layouts are updated.</summary>
    public virtual void SetLayoutDirty()
    {
        if (isActiveAndEnabled)
            LayoutPass.Mark(rectTransform);
    }

    /// <summary>Marks the mesh as changed, so that it is rebuilt in this frame.</summary>
    public virtual void SetVerticesDirty()
    {
        if (isMeshOutdated || Contents is null)
            return;
        isMeshOutdated = true;
        Contents.MarkMeshChanged(this);
    }

    /// <summary>Marks the material or texture as changed. Call this also after changing the shader of the material.</summary>
    public virtual void SetMaterialDirty() => Contents?.MarkOrderChanged();

    public override void OnEnable()
    {
        base.OnEnable();
        SetLayoutDirty();
        // A control on the same object may have had no element to display its state.
        foreach (UIComponent element in rectTransform.Elements)
            (element as Selectable)?.Refresh();
    }

    public override void OnDisable()
    {
        LayoutPass.Mark(rectTransform);
        base.OnDisable();
    }

    public override void OnSizeChanged()
    {
        base.OnSizeChanged();
        SetVerticesDirty();
    }

    public override void OnCanvasChanged()
    {
        base.OnCanvasChanged();
        isMeshOutdated = IsMarkedMoved = false;
        SetVerticesDirty();
    }

    private protected void NotifyImageAssigned() => ImageAssigned?.Invoke();

    /// <summary>Builds the mesh in the element's local space. The default is a rectangle.</summary>
    protected virtual void OnPopulateMesh(MeshBuilder vh) => vh.AddRectangle(rectTransform.rect, new(0f, 0f, 1f, 1f), color);

    /// <summary>
    /// Gets whether the element may be stretched by less than a pixel, so that all its edges are aligned to the pixels of the
    /// screen. Elements that would become blurred, such as texts, return false. They are only moved, so that their lower left
    /// corner is aligned.
    /// </summary>
    protected internal virtual bool AlignsAllEdges => true;

    /// <summary>
    /// Gets whether the element displays its texture once and not beyond its edges. Opposite edges must then not be mixed by
    /// filtering. Elements with a custom material return false, because the material may move the texture.
    /// </summary>
    internal bool ShowsWholeTexture => ShowsTextureOnce && !customMaterial.Exists();

    private protected virtual bool ShowsTextureOnce => false;

    /// <summary>Gets the mesh of the element after all mesh effects were applied.</summary>
    internal MeshBuilder Mesh { get; } = new();

    internal Box MeshBounds { get; private set; } = Box.Empty;

    /// <summary>Gets a number that increases each time the mesh is rebuilt.</summary>
    internal int MeshVersion { get; private set; }

    internal DrawnPart Part { get; }

    /// <summary>
    /// Gets whether the element is drawn, although other elements may cover it. Elements that only receive pointer events are
    /// often transparent or have no mesh.
    /// </summary>
    [NoVAzaviz]
    public bool isVisible => Part.IsVisible && Part.Tint.a * color.a > 0f;

    /// <summary>
    /// Gets or sets the color by which the vertex colors are multiplied. Changing it is cheap, because the mesh is not rebuilt.
    /// </summary>
    internal Color Tint
    {
        get;
        set
        {
            if (field.Equals(value))
                return;
            field = value;
            Part.Batch?.MarkChanged();
            OnMoved();
        }
    } = Color.white;

    /// <summary>Gets the material that writes the shape of the element to the stencil of a mask.</summary>
    internal virtual Material? MaskMaterial => UIMaterials.Mask;

    /// <summary>Gets the mask that uses the shape of the element, or null.</summary>
    internal Mask? Mask
    {
        get
        {
            foreach (UIComponent element in rectTransform.Elements)
                if (element is Mask mask)
                    return mask;
            return null;
        }
    }

    /// <summary>Returns whether all components on the object allow a pointer to hit the element at this position.</summary>
    internal bool AcceptsHit(Vector2 screenPoint, Camera? camera)
    {
        foreach (UIComponent element in rectTransform.Elements)
            if (element is IRaycastFilter filter && !filter.IsRaycastLocationValid(screenPoint, camera))
                return false;
        return true;
    }

    internal void BuildMesh()
    {
        isMeshOutdated = false;
        Mesh.Clear();
        try
        {
            OnPopulateMesh(Mesh);
            foreach (UIComponent element in rectTransform.Elements)
                if (element is MeshEffect effect)
                    effect.ModifyMesh(Mesh);
            Mesh.CheckIndices();
        }
        catch (Exception e)
        {
            Mesh.Clear();
            Debug.LogException(e, this);
        }
        MeshBounds = Mesh.GetBounds();
        MeshVersion++;
    }

    /// <summary>Gets or sets whether the canvas was notified of the element's new position.</summary>
    internal bool IsMarkedMoved { get; set; }

    internal override void OnMoved()
    {
        if (IsMarkedMoved || Contents is null)
            return;
        IsMarkedMoved = true;
        Contents.MarkMoved(this);
    }

    internal override void AddParts(CanvasContents contents, in ElementContext context)
    {
        // Pointers hit the shape of a mask like any other element, even if it is invisible.
        float alpha = Mask is { showMaskGraphic: false } ? 0f : context.Alpha;
        contents.Add(Part, context with { Alpha = alpha }, materialForRendering, new(context.Stencil));
    }
}
