using Engine;
using Engine.UI;

namespace VoskPallad;

/// <summary>
/// Simulates perspective for an image or a label that is tilted. Each vertex is scaled around the element's pivot in proportion
/// to its depth.
/// </summary>
public sealed class UIPerspective : MeshEffect
{
    /// <summary>The number of subdivisions of an image in each direction. More subdivisions give a smoother distortion.</summary>
    public int subdivision = 2;

    /// <summary>The increase in scale per unit of depth.</summary>
    public float perspectiveScale = 0.001f;

    /// <summary>
    /// Whether the element is updated in every frame. Otherwise the mesh is only rebuilt when the element itself changes.
    /// </summary>
    public bool alwaysRefresh = true;

    public override void Update()
    {
        if (alwaysRefresh)
            graphic?.SetVerticesDirty();
    }

    public void CalcPerspectiveScale(ref Vector3 point) => Scale(ref point, GetGrowth());

    public override void ModifyMesh(MeshBuilder vh)
    {
        Vector4 growth = GetGrowth();
        if (graphic is Image image)
            BuildGrid(vh, image, growth);
        else if (graphic is Label)
            foreach (ref UIVertex vertex in vh.Vertices)
                Scale(ref vertex.position, growth);
    }

    /// <summary>Returns the increase in scale per unit along the element's x, y and z axes, and at its pivot.</summary>
    Vector4 GetGrowth()
    {
        // Without a camera, world units are pixels. Convert them, so that the effect does not depend on the resolution.
        float pixelsPerUnit = canvas is { worldCamera: null, pixelsPerUnit: > 0f and var pixels } ? pixels : 1f;
        return transform.localToWorldMatrix.GetRow(2) * (perspectiveScale / pixelsPerUnit);
    }

    static void Scale(ref Vector3 point, Vector4 growth) =>
        point *= growth.x * point.x + growth.y * point.y + growth.z * point.z + growth.w + 1f;

    void BuildGrid(MeshBuilder vh, Image image, Vector4 growth)
    {
        vh.Clear();
        Vector2 size = rectTransform.rect.size;
        // The texture of the sprite may contain other sprites.
        Rect uvRect =
            image.sprite is { } sprite && sprite.Exists() && sprite.texture.Exists() ? sprite.uvRect : new(0f, 0f, 1f, 1f);
        uint color = image.color.ToRgba32();
        for (int i = 0; i < subdivision; i++)
        for (int j = 0; j < subdivision; j++)
            vh.AddQuad([GetVertex(i, j), GetVertex(i, j + 1), GetVertex(i + 1, j + 1), GetVertex(i + 1, j)]);

        UIVertex GetVertex(int i, int j)
        {
            float x = (float)i / subdivision,
                y = (float)j / subdivision;
            var position = new Vector3((x - 0.5f) * size.x, (y - 0.5f) * size.y, 0f);
            Scale(ref position, growth);
            return new()
            {
                position = position,
                color = color,
                uv0 = new(uvRect.x + x * uvRect.width, uvRect.y + y * uvRect.height, 0f, 0f),
            };
        }
    }
}
