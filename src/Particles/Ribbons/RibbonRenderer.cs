using Engine.Particles;

namespace Engine;

/// <summary>The base class for renderers that draw a ribbon through points. The ribbon faces the camera.</summary>
[ScriptApi]
public abstract class RibbonRenderer : Renderer
{
    readonly EffectMesh ribbonMesh = EffectMesh.CreateRibbon();

    /// <summary>The width factor along the ribbon, from its start (0) to its end (1).</summary>
    public AnimationCurve widthCurve = AnimationCurve.Constant(1f);

    /// <summary>The color along the ribbon.</summary>
    public Gradient color = new();

    /// <summary>
    /// The length in units that one repetition of the texture covers. 0 stretches the texture over the whole ribbon.
    /// </summary>
    public float textureLength;

    /// <summary>Disables shadows, because light, smoke and magic usually cast none.</summary>
    protected RibbonRenderer() => shadowCastingMode = ShadowCastingMode.Off;

    /// <summary>Gets or sets the width in units.</summary>
    [Stored]
    public float width
    {
        get;
        set
        {
            field = value;
            MarkChanged();
        }
    } = 1f;

    protected override MeshBase? DrawnMesh => Count > 1 ? ribbonMesh.Mesh : null;

    protected override Bounds LocalBounds
    {
        get
        {
            ReadOnlySpan<RibbonPoint> points = Points;
            if (points.IsEmpty)
                return default;
            Bounds bounds = new(points[0].Position, default);
            foreach (ref readonly RibbonPoint point in points)
                bounds.Encapsulate(point.Position);
            bounds.extents += Vector3.one * (MathF.Abs(width) * ParticleBounds.GetMaxSize(widthCurve) * 0.5f);
            return IsInWorldSpace ? bounds.Transform(transform.worldToLocalMatrix) : bounds;
        }
    }

    private protected abstract ReadOnlySpan<RibbonPoint> Points { get; }

    int Count => Points.Length;

    public override void OnDestroy() => Destroy(ribbonMesh.Mesh);

    protected override void Prepare(Camera camera, ref Matrix4x4 localToWorld)
    {
        if (!this.Exists())
        {
            localToWorld = default;
            return;
        }
        Vector3 cameraPosition = camera.transform.position,
            viewDirection = camera.transform.forward;
        if (IsInWorldSpace)
            localToWorld = Matrix4x4.identity;
        else
            (cameraPosition, viewDirection) = (
                transform.InverseTransformPoint(cameraPosition),
                transform.worldToLocalMatrix.MultiplyVector(viewDirection)
            );
        ReadOnlySpan<RibbonPoint> points = Points;
        ribbonMesh.SetCount(Math.Max(points.Length - 1, 0));
        if (points.Length > 1)
            Write(
                ribbonMesh.Mesh.WriteVertices<EffectVertex>(points.Length * 2),
                points,
                camera.orthographic ? null : cameraPosition,
                viewDirection
            );
    }

    /// <param name="cameraPosition">
    /// The camera position, or null for an orthographic camera that looks along <paramref name="viewDirection"/>.
    /// </param>
    void Write(Span<EffectVertex> vertices, ReadOnlySpan<RibbonPoint> points, Vector3? cameraPosition, Vector3 viewDirection)
    {
        float length = 0f;
        Vector3 side = default;
        for (int i = 0; i < points.Length; i++)
        {
            Vector3 point = points[i].Position;
            Vector3 direction = points[Math.Min(i + 1, points.Length - 1)].Position - points[Math.Max(i - 1, 0)].Position;
            Vector3 perpendicular = Vector3
                .Cross(direction, cameraPosition is { } viewpoint ? point - viewpoint : viewDirection)
                .normalized;
            // A segment that points at the camera keeps the direction of the previous one.
            side = perpendicular.sqrMagnitude > 0f ? perpendicular : side;
            length += i > 0 ? Vector3.Distance(point, points[i - 1].Position) : 0f;

            float relativePosition = points[i].RelativePosition;
            Vector3 half = side * (width * widthCurve.Evaluate(relativePosition) * 0.5f);
            var vertexColor = EffectVertex.ToVector128(color.Evaluate(relativePosition).ToRgba32());
            float u = textureLength > 0f ? length / textureLength : relativePosition;
            vertices[i * 2] = new(EffectVertex.ToVector128(point - half), vertexColor, u, 0f);
            vertices[i * 2 + 1] = new(EffectVertex.ToVector128(point + half), vertexColor, u, 1f);
        }
    }
}

/// <summary>A point of a ribbon and its relative position along the ribbon, from 0 to 1.</summary>
readonly record struct RibbonPoint(Vector3 Position, float RelativePosition);
