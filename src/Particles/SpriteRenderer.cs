using System.Runtime.Intrinsics;
using Engine.Particles;

namespace Engine;

/// <summary>Draws a <see cref="Sprite"/> in the x-y plane of its object.</summary>
[ScriptApi]
public sealed class SpriteRenderer : Renderer
{
    static readonly int mainTex = Shader.PropertyToID("_MainTex");

    readonly EffectMesh quad = EffectMesh.CreateQuads();

    bool isOutdated = true;

    public SpriteRenderer() => shadowCastingMode = ShadowCastingMode.Off;

    /// <summary>
    /// Gets or sets the sprite. Its texture becomes "_MainTex" of this renderer, whatever the material contains.
    /// </summary>
    [Stored]
    public Sprite? sprite
    {
        get;
        set
        {
            field = value;
            UpdateTexture();
            MarkOutdated();
        }
    }

    [Stored]
    public Color color
    {
        get;
        set
        {
            field = value;
            MarkOutdated();
        }
    } = Color.white;

    protected override MeshBase? DrawnMesh => sprite.Exists() ? quad.Mesh : null;

    /// <summary>Sets the property block of the renderer. The sprite's texture is always kept.</summary>
    public override void SetPropertyBlock(MaterialPropertyBlock? block)
    {
        base.SetPropertyBlock(block);
        UpdateTexture();
    }

    public override void OnEnable()
    {
        if (!sharedMaterial.Exists())
            sharedMaterial = DefaultMaterial;
        UpdateTexture();
        MarkOutdated();
        base.OnEnable();
    }

    protected override Bounds LocalBounds
    {
        get
        {
            if (!sprite.Exists())
                return default;
            Rect rectangle = GetRectangles(sprite).Rectangle;
            return new(rectangle.center, rectangle.size);
        }
    }

    public override void OnDestroy() => Destroy(quad.Mesh);

    protected override void Prepare(Camera camera, ref Matrix4x4 localToWorld)
    {
        if (!isOutdated || !sprite.Exists())
            return;
        isOutdated = false;
        var (rectangle, uvRectangle) = GetRectangles(sprite);
        quad.SetCount(1);
        Span<EffectVertex> vertices = quad.Mesh.WriteVertices<EffectVertex>(4);
        Vector128<float> vertexColor = EffectVertex.ToVector128(color.ToRgba32());
        for (int i = 0; i < 4; i++)
        {
            int right = i % 2,
                top = i / 2;
            var position = new Vector3(rectangle.xMin + rectangle.width * right, rectangle.yMin + rectangle.height * top, 0f);
            var (u, v) = (uvRectangle.xMin + uvRectangle.width * right, uvRectangle.yMin + uvRectangle.height * top);
            vertices[i] = new(EffectVertex.ToVector128(position), vertexColor, u, v);
        }
    }

    /// <summary>Gets the default material of sprites, or null while the assets are not loaded.</summary>
    static Material? DefaultMaterial
    {
        get
        {
            if (!field.Exists() && Shader.Find("Sprites/Default") is { } shader)
                field = new(shader) { neverStored = true };
            return field;
        }
    }

    void MarkOutdated()
    {
        isOutdated = true;
        this.MarkChanged();
    }

    /// <summary>Returns the local rectangle of the sprite and its rectangle in texture coordinates.</summary>
    static (Rect Rectangle, Rect UVRectangle) GetRectangles(Sprite sprite)
    {
        Rect pixelRectangle = sprite.rect;
        var (width, height) = (pixelRectangle.width / sprite.pixelsPerUnit, pixelRectangle.height / sprite.pixelsPerUnit);
        return (new(-width * sprite.pivot.x, -height * sprite.pivot.y, width, height), sprite.uvRect);
    }

    /// <summary>Sets the texture as a property of the renderer, so that sprites can share a material.</summary>
    void UpdateTexture()
    {
        if (!sprite.Exists())
            return;
        var block = new MaterialPropertyBlock();
        GetPropertyBlock(block);
        block.SetTexture(mainTex, sprite.texture);
        base.SetPropertyBlock(block);
    }
}
