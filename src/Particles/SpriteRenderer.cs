using System.Runtime.Intrinsics;
using Engine.Particles;

namespace Engine;

/// <summary>Draws a <see cref="Sprite"/> in the x-y plane of its object.</summary>
[ScriptApi]
public sealed class SpriteRenderer : Renderer
{
    static readonly int mainTex = Shader.PropertyToID("_MainTex");

    readonly EffectMesh quad = EffectMesh.OfQuads();

    bool isOld = true;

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
            ShowTexture();
            Changed();
        }
    }

    [Stored]
    public Color color
    {
        get;
        set
        {
            field = value;
            Changed();
        }
    } = Color.white;

    protected override MeshBase? DrawnMesh => sprite.Exists() ? quad.Mesh : null;

    /// <summary>Sets the property block of the renderer. The sprite's texture is always kept.</summary>
    public override void SetPropertyBlock(MaterialPropertyBlock? block)
    {
        base.SetPropertyBlock(block);
        ShowTexture();
    }

    public override void OnEnable()
    {
        if (!sharedMaterial.Exists())
            sharedMaterial = Plain;
        ShowTexture();
        Changed();
        base.OnEnable();
    }

    protected override Bounds LocalBounds
    {
        get
        {
            if (!sprite.Exists())
                return default;
            Rect place = Measure(sprite).Place;
            return new(place.center, place.size);
        }
    }

    public override void OnDestroy() => Destroy(quad.Mesh);

    protected override void Prepare(Camera camera, ref Matrix4x4 place)
    {
        if (!isOld || !sprite.Exists())
            return;
        isOld = false;
        var (at, part) = Measure(sprite);
        quad.SetCount(1);
        Span<EffectVertex> corners = quad.Mesh.WriteVertices<EffectVertex>(4);
        Vector128<float> light = EffectVertex.Wide(color.ToRgba32());
        for (int i = 0; i < 4; i++)
        {
            int right = i % 2,
                top = i / 2;
            var corner = new Vector3(at.xMin + at.width * right, at.yMin + at.height * top, 0f);
            var (u, v) = (part.xMin + part.width * right, part.yMin + part.height * top);
            corners[i] = new(EffectVertex.Wide(corner), light, u, v);
        }
    }

    /// <summary>Gets the default material of sprites, or null as long as the assets are not loaded.</summary>
    static Material? Plain
    {
        get
        {
            if (!field.Exists() && Shader.Find("Sprites/Default") is { } shader)
                field = new(shader) { neverStored = true };
            return field;
        }
    }

    void Changed()
    {
        isOld = true;
        NoteLooks();
    }

    /// <summary>Returns the local rectangle of the sprite and its rectangle in texture coordinates.</summary>
    static (Rect Place, Rect Part) Measure(Sprite sprite)
    {
        Rect part = sprite.rect;
        var (width, height) = (part.width / sprite.pixelsPerUnit, part.height / sprite.pixelsPerUnit);
        return (new(-width * sprite.pivot.x, -height * sprite.pivot.y, width, height), sprite.uvRect);
    }

    /// <summary>Sets the texture as a property of the renderer, so that sprites can share a material.</summary>
    void ShowTexture()
    {
        if (!sprite.Exists())
            return;
        var values = new MaterialPropertyBlock();
        GetPropertyBlock(values);
        values.SetTexture(mainTex, sprite.texture);
        base.SetPropertyBlock(values);
    }
}
