namespace Engine.UI;

/// <summary>A disc with an outline. Pointers hit it only inside the circle.</summary>
[ScriptApi]
public sealed class TraceAreaDrawing : MaskableGraphic, IRaycastFilter
{
    public float Radius = 50f;
    public float OutlineWidth = 5f;

    /// <summary>The number of vertices on the circle. With fewer than 3, nothing is drawn.</summary>
    public int PointCount = 80;
    public Color CentreColor = Color.yellow;
    public Color EdgeColor;
    public Color OutlineColor = Color.green;

    /// <summary>Redraws the disc after its fields were changed.</summary>
    public void UpdateTraceArea()
    {
        SetVerticesDirty();
        SetLayoutDirty();
    }

    public bool IsRaycastLocationValid(Vector2 screenPoint, Camera? eventCamera) =>
        rectTransform.ScreenPointToLocalPoint(screenPoint, eventCamera, out Vector2 point)
        && point.magnitude < MathF.Max(MathF.Abs(Radius + OutlineWidth), MathF.Abs(Radius));

    protected override void OnPopulateMesh(MeshBuilder vh)
    {
        int count = PointCount;
        if (count < 3)
            return;
        Limits.CircleVertices.Check(count);
        float outerRadius = Radius + OutlineWidth,
            maxRadius = MathF.Max(outerRadius, Radius),
            step = 360f / count * Mathf.Deg2Rad;
        vh.AddVertex(Vector3.zero, CentreColor * color, new(0.5f, 0.5f));
        for (int i = 0; i < count; i++)
            AddPoint(i, Radius, EdgeColor, Radius);
        for (int i = 0; i < count; i++)
            vh.AddTriangle(0, 1 + i, 1 + (i + 1) % count);
        int firstOutlineVertex = vh.vertexCount;
        for (int i = 0; i < count; i++)
        {
            AddPoint(i, outerRadius, OutlineColor, maxRadius);
            AddPoint(i, Radius, OutlineColor, maxRadius);
        }
        for (int i = 0; i < count; i++)
        {
            int current = firstOutlineVertex + i * 2,
                next = firstOutlineVertex + (i + 1) % count * 2;
            vh.AddTriangle(current, next, current + 1);
            vh.AddTriangle(current + 1, next, next + 1);
        }

        // Adds a vertex on a circle. The first one is at the top, the others follow clockwise.
        void AddPoint(int i, float radius, Color tint, float textureRadius)
        {
            var position = new Vector2(radius * MathF.Sin(i * step), radius * MathF.Cos(i * step));
            Vector2 uv = textureRadius == 0f ? Vector2.zero : position / (2f * textureRadius);
            vh.AddVertex(position, tint * color, uv + new Vector2(0.5f, 0.5f));
        }
    }
}
