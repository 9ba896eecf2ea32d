using Engine.Particles;

namespace Engine;

/// <summary>
/// Draws the <see cref="ParticleSystem"/> on the same object, all with one material, turned to each camera. A material with the shader
/// "Effects/Particles" lets them fade where they meet other things, if the object is on the layer "Effects".
/// </summary>
[ScriptApi]
public sealed class ParticleRenderer : Renderer
{
    readonly EffectMesh quads = EffectMesh.OfQuads();
    ParticleSystem? system;
    Bounds reach;
    bool isReachKnown;
    (int, Quaternion) written;

    /// <summary>Smoke and sparks throw no shadows unless they are told to.</summary>
    public ParticleRenderer() => shadowCastingMode = ShadowCastingMode.Off;

    protected override MeshBase? DrawnMesh => System is { HasBegun: true } ? quads.Mesh : null;

    /// <summary>A column of smoke stands where its fire is, however high it rises.</summary>
    protected override bool SortsByPlace => true;

    protected override Bounds LocalBounds
    {
        get
        {
            // Not before a camera asks: whoever has made the system sets it up after it has begun.
            if (!isReachKnown && System is { } seen)
                reach = ParticleReach.Of(seen, transform.rotation);
            isReachKnown = true;
            return reach;
        }
    }

    ParticleSystem? System => system.Exists() ? system : system = GetComponent<ParticleSystem>();

    public override void OnDestroy() => Destroy(quads.Mesh);

    /// <summary>The system has begun or ended.</summary>
    internal void Follow()
    {
        isReachKnown = false;
        NoteLooks();
    }

    /// <summary>Particles are sent out from a place of their own.</summary>
    internal void Include(Vector3 position)
    {
        Vector3 from = transform.InverseTransformPoint(position);
        if (!LocalBounds.Contains(from))
            Include(new Bounds(from, reach.size));
    }

    protected override void Prepare(Camera camera, ref Matrix4x4 place)
    {
        if (System is not { } seen || !this.Exists())
        {
            place = default;
            return;
        }
        if (seen.main.inWorld)
            place = Matrix4x4.identity;
        Quaternion turn = camera.transform.rotation;
        if (!seen.main.inWorld)
            turn = Quaternion.Inverse(transform.rotation) * turn;
        // Pictures that are lit and drawn in several goes ask again.
        if (written.Equals((Time.frameCount, turn)))
            return;
        written = (Time.frameCount, turn);
        seen.Advance();
        int count = seen.particleCount;
        quads.SetCount(count);
        if (count == 0)
            return;
        Bounds seenIn = seen.Write(quads.Mesh.WriteVertices<EffectVertex>(count * 4), turn * Vector3.right, turn * Vector3.up);
        Include(seen.main.inWorld ? seenIn.Transform(transform.worldToLocalMatrix) : seenIn);
    }

    /// <summary>Particles that were left behind, or sent out elsewhere, can be farther away than the settings tell.</summary>
    void Include(Bounds box)
    {
        if (reach.Contains(box.min) && reach.Contains(box.max))
            return;
        box.extents *= 1.25f;
        reach.Encapsulate(box);
        NoteLooks();
    }
}
