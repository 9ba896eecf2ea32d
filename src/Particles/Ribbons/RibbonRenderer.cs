using Engine.Particles;

namespace Engine;

/// <summary>The base class for renderers that draw a ribbon through points. The ribbon faces the camera.</summary>
[ScriptApi]
public abstract class RibbonRenderer : Renderer
{
    readonly EffectMesh band = EffectMesh.OfBand();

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
            NoteLooks();
        }
    } = 1f;

    protected override MeshBase? DrawnMesh => Count > 1 ? band.Mesh : null;

    protected override Bounds LocalBounds
    {
        get
        {
            ReadOnlySpan<RibbonPoint> points = Points;
            if (points.IsEmpty)
                return default;
            Bounds box = new(points[0].Place, default);
            foreach (ref readonly RibbonPoint point in points)
                box.Encapsulate(point.Place);
            box.extents += Vector3.one * (MathF.Abs(width) * ParticleReach.Most(widthCurve) * 0.5f);
            return IsInWorld ? box.Transform(transform.worldToLocalMatrix) : box;
        }
    }

    private protected abstract ReadOnlySpan<RibbonPoint> Points { get; }

    int Count => Points.Length;

    public override void OnDestroy() => Destroy(band.Mesh);

    protected override void Prepare(Camera camera, ref Matrix4x4 place)
    {
        if (!this.Exists())
        {
            place = default;
            return;
        }
        Vector3 eye = camera.transform.position,
            view = camera.transform.forward;
        if (IsInWorld)
            place = Matrix4x4.identity;
        else
            (eye, view) = (transform.InverseTransformPoint(eye), transform.worldToLocalMatrix.MultiplyVector(view));
        ReadOnlySpan<RibbonPoint> points = Points;
        band.SetCount(Math.Max(points.Length - 1, 0));
        if (points.Length > 1)
            Write(band.Mesh.WriteVertices<EffectVertex>(points.Length * 2), points, camera.orthographic ? null : eye, view);
    }

    /// <param name="eye">
    /// The camera position, or null for an orthographic camera that looks along <paramref name="view"/>.
    /// </param>
    void Write(Span<EffectVertex> corners, ReadOnlySpan<RibbonPoint> points, Vector3? eye, Vector3 view)
    {
        float length = 0f;
        Vector3 side = default;
        for (int i = 0; i < points.Length; i++)
        {
            Vector3 point = points[i].Place;
            Vector3 along = points[Math.Min(i + 1, points.Length - 1)].Place - points[Math.Max(i - 1, 0)].Place;
            Vector3 across = Vector3.Cross(along, eye is { } from ? point - from : view).normalized;
            // A segment that points at the camera keeps the direction of the previous one.
            side = across.sqrMagnitude > 0f ? across : side;
            length += i > 0 ? Vector3.Distance(point, points[i - 1].Place) : 0f;

            float share = points[i].Share;
            Vector3 half = side * (width * widthCurve.Evaluate(share) * 0.5f);
            var tint = EffectVertex.Wide(color.Evaluate(share).ToRgba32());
            float u = textureLength > 0f ? length / textureLength : share;
            corners[i * 2] = new(EffectVertex.Wide(point - half), tint, u, 0f);
            corners[i * 2 + 1] = new(EffectVertex.Wide(point + half), tint, u, 1f);
        }
    }
}

/// <summary>A point of a ribbon and its relative position along the ribbon, from 0 to 1.</summary>
readonly record struct RibbonPoint(Vector3 Place, float Share);
