namespace Engine.UI;

/// <summary>
/// Base of the elements that show something. A subclass makes its mesh in <see cref="OnPopulateMesh"/> and says by the three marks
/// what has changed; the canvas asks for it once a frame, and for nothing that is unmarked.
/// </summary>
[ScriptApi]
public abstract class Graphic : UIComponent
{
    [Stored("material")]
    Material? ownMaterial;

    bool isMeshOld;

    protected Graphic() => Part = new(this);

    /// <summary>Somebody gives the element a picture, or takes away the one that it has.</summary>
    [NoVAzaviz]
    public event Action? PictureGiven;

    /// <summary>Pointers can hit the element; one that is off lets them through.</summary>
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

    /// <summary>The material that the element is drawn with: the common one of its kind until another is set.</summary>
    public virtual Material? material
    {
        get => ownMaterial.Exists() ? ownMaterial : defaultMaterial;
        set
        {
            if (ownMaterial == value)
                return;
            ownMaterial = value;
            SetMaterialDirty();
        }
    }

    /// <summary>What elements of this kind are drawn with when nobody has set a material.</summary>
    public virtual Material? defaultMaterial => UIMaterials.Default;

    /// <summary>The material as the canvas uses it.</summary>
    public Material? materialForRendering => material;

    /// <summary>The texture that the material finds as "_MainTex". Without one the common material shows nothing.</summary>
    public virtual Texture? mainTexture => Texture2D.whiteTexture;

    public void SetAllDirty()
    {
        SetLayoutDirty();
        SetVerticesDirty();
        SetMaterialDirty();
    }

    /// <summary>The size that the element wants has changed.</summary>
    public virtual void SetLayoutDirty()
    {
        if (isActiveAndEnabled)
            LayoutPass.Mark(rectTransform);
    }

    /// <summary>The mesh is to be made anew.</summary>
    public virtual void SetVerticesDirty()
    {
        if (isMeshOld || Picture is null)
            return;
        isMeshOld = true;
        Picture.NoteMesh(this);
    }

    /// <summary>Another material or texture is to be used, or the material has been given another shader.</summary>
    public virtual void SetMaterialDirty() => Picture?.NoteOrder();

    public override void OnEnable()
    {
        base.OnEnable();
        SetLayoutDirty();
        // One that was there before has had nothing to show its state by.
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
        isMeshOld = HasMoved = false;
        SetVerticesDirty();
    }

    private protected void TellOfPicture() => PictureGiven?.Invoke();

    /// <summary>Makes the mesh, in the element's own space. Without an override it is the element's rectangle.</summary>
    protected virtual void OnPopulateMesh(MeshBuilder vh) => vh.AddRectangle(rectTransform.rect, new(0f, 0f, 1f, 1f), color);

    /// <summary>
    /// On a canvas that keeps to pixels all edges of the element come to lie between them, for which it may be stretched by a fraction
    /// of one. Where that would blur what it shows, as in a text, it is only moved: then its lower left corner lies there.
    /// </summary>
    protected internal virtual bool StretchesToPixels => true;

    /// <summary>
    /// The element shows its texture once and not beyond its edges, so that these are not to mix with the opposite ones. A material of
    /// its own may move the texture.
    /// </summary>
    internal bool ShowsWhole => ShowsTextureOnce && !ownMaterial.Exists();

    private protected virtual bool ShowsTextureOnce => false;

    /// <summary>What the element draws, with what the effects on the object have made of it.</summary>
    internal MeshBuilder Mesh { get; } = new();

    /// <summary>The space around the mesh.</summary>
    internal Box MeshBox { get; private set; } = Box.Nothing;

    /// <summary>Grows with every mesh.</summary>
    internal int MeshVersion { get; private set; }

    internal DrawnPart Part { get; }

    /// <summary>The player sees something of it. What only takes his presses is often clear, or has no mesh.</summary>
    [NoVAzaviz]
    public bool isSeen => Part.IsVisible && Part.Shade.a * color.a > 0f;

    /// <summary>What the colours of the mesh are multiplied by. To change it is cheap: the mesh stays as it is.</summary>
    internal Color Shade
    {
        get;
        set
        {
            if (field.Equals(value))
                return;
            field = value;
            Part.Batch?.NoteChange();
            OnMoved();
        }
    } = Color.white;

    /// <summary>What marks the shape of the element for a mask.</summary>
    internal virtual Material? MaskMaterial => UIMaterials.Mask;

    /// <summary>The element gives a mask its shape.</summary>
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

    /// <summary>The other components of the object do not let a pointer through.</summary>
    internal bool IsHitAt(Vector2 screenPoint, Camera? camera)
    {
        foreach (UIComponent element in rectTransform.Elements)
            if (element is IRaycastFilter filter && !filter.IsRaycastLocationValid(screenPoint, camera))
                return false;
        return true;
    }

    internal void MakeMesh()
    {
        isMeshOld = false;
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
        MeshBox = Mesh.FindBox();
        MeshVersion++;
    }

    /// <summary>The canvas knows that the element stands elsewhere.</summary>
    internal bool HasMoved { get; set; }

    internal override void OnMoved()
    {
        if (HasMoved || Picture is null)
            return;
        HasMoved = true;
        Picture.NoteMoved(this);
    }

    internal override void Show(CanvasPicture picture, in ElementContext context)
    {
        // The shape of a mask is hit like any other element, seen or not.
        float alpha = Mask is { showMaskGraphic: false } ? 0f : context.Alpha;
        picture.Add(Part, context with { Alpha = alpha }, materialForRendering, new(context.Stencil));
    }
}
