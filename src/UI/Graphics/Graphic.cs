namespace Engine.UI;

/// <summary>
/// Base of the elements that show something. A subclass makes its mesh in <see cref="OnPopulateMesh"/> and says by the three marks
/// what has changed; the canvas asks for it once a frame, and for nothing that is unmarked.
/// </summary>
[ScriptApi]
public abstract class Graphic : UIComponent
{
    [Stored("color")]
    Color tint = Color.white;

    [Stored("material")]
    Material? ownMaterial;

    /// <summary>Pointers can hit the element; one that is off lets them through.</summary>
    [Stored]
    public bool raycastTarget { get; set; } = true;

    public virtual Color color
    {
        get => tint;
        set
        {
            if (tint.Equals(value))
                return;
            tint = value;
            SetVerticesDirty();
        }
    }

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

    /// <summary>The material as the canvas uses it: inside of a mask it is a copy that keeps to the mask.</summary>
    public Material? materialForRendering { get; internal set; }

    /// <summary>The texture that the material finds as "_MainTex".</summary>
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
    public virtual void SetVerticesDirty() => canvas?.NoteVertices(this);

    /// <summary>Another material or texture is to be used, or the material has been given another shader.</summary>
    public virtual void SetMaterialDirty() => canvas?.NoteMaterial(this);

    [NoVAzaviz]
    public override void OnEnable()
    {
        base.OnEnable();
        SetLayoutDirty();
    }

    [NoVAzaviz]
    public override void OnDisable()
    {
        LayoutPass.Mark(rectTransform);
        base.OnDisable();
    }

    [NoVAzaviz]
    public override void OnSizeChanged()
    {
        base.OnSizeChanged();
        SetVerticesDirty();
    }

    [NoVAzaviz]
    public override void OnCanvasChanged(Canvas? former)
    {
        base.OnCanvasChanged(former);
        former?.Remove(this);
        canvas?.Add(this);
    }

    /// <summary>Makes the mesh, in the element's own space. Without an override it is the element's rectangle.</summary>
    protected virtual void OnPopulateMesh(MeshBuilder vh)
    {
        Rect r = GetPixelAdjustedRect();
        vh.Clear();
        vh.AddQuad([
            new() { position = new(r.xMin, r.yMin, 0f), color = color.ToRgba32() },
            new()
            {
                position = new(r.xMin, r.yMax, 0f),
                color = color.ToRgba32(),
                uv0 = new(0f, 1f, 0f, 0f),
            },
            new()
            {
                position = new(r.xMax, r.yMax, 0f),
                color = color.ToRgba32(),
                uv0 = new(1f, 1f, 0f, 0f),
            },
            new()
            {
                position = new(r.xMax, r.yMin, 0f),
                color = color.ToRgba32(),
                uv0 = new(1f, 0f, 0f, 0f),
            },
        ]);
    }

    /// <summary>The element's rectangle with its edges on whole pixels, where the canvas is <see cref="Canvas.pixelPerfect"/>.</summary>
    public Rect GetPixelAdjustedRect() => canvas?.AdjustToPixels(rectTransform) ?? rectTransform.rect;

    /// <summary>The nearest point, in the element's own space, that lies between pixels, where the canvas is pixel-perfect.</summary>
    public Vector2 PixelAdjustPoint(Vector2 point) => canvas?.AdjustToPixels(rectTransform, point) ?? point;

    /// <summary>The mesh with what the effects on the object have made of it.</summary>
    internal void MakeMesh(MeshBuilder vh)
    {
        vh.Clear();
        OnPopulateMesh(vh);
        foreach (UIComponent element in rectTransform.Elements)
            if (element is MeshEffect effect)
                effect.ModifyMesh(vh);
    }
}
