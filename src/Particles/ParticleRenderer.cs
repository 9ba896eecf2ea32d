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
    (int, Vector3, Vector3) written;

    /// <summary>
    /// Where particles were at a time of the system's, in the space in which they live. Those that were left behind, or sent out
    /// elsewhere, can be farther away than the settings tell.
    /// </summary>
    (Bounds Box, double Time) seenIn = (default, double.NegativeInfinity);

    /// <summary>What cameras have been told, in the object's own space.</summary>
    Bounds told;

    /// <summary>Smoke and sparks throw no shadows unless they are told to.</summary>
    public ParticleRenderer() => shadowCastingMode = ShadowCastingMode.Off;

    protected override MeshBase? DrawnMesh => System is { HasBegun: true } ? quads.Mesh : null;

    /// <summary>A column of smoke stands where its fire is, however high it rises.</summary>
    protected override bool SortsByPlace => true;

    protected override bool IsInWorld => System is { main.inWorld: true };

    protected override Bounds LocalBounds
    {
        get
        {
            if (System is not { } shown)
                return default;
            told = ParticleReach.Of(shown);
            // What was there longer ago than a particle lives has gone.
            if (shown.Now - seenIn.Time <= shown.main.LongestLife)
                told.Encapsulate(IsInWorld ? seenIn.Box.Transform(transform.worldToLocalMatrix) : seenIn.Box);
            return told;
        }
    }

    ParticleSystem? System => field.Exists() ? field : field = GetComponent<ParticleSystem>();

    public override void OnDestroy() => Destroy(quads.Mesh);

    /// <summary>The system has begun or ended.</summary>
    /// <param name="back">By how much its clock was set back. Particles from before may still be there.</param>
    internal void Follow(double back = 0.0)
    {
        seenIn.Time -= back;
        NoteLooks();
    }

    /// <summary>Particles are sent out from a place of their own.</summary>
    internal void Include(Vector3 position)
    {
        Bounds box = LocalBounds;
        Vector3 from = transform.InverseTransformPoint(position);
        if (box.Contains(from))
            return;
        box.Encapsulate(new Bounds(from, box.size));
        See(IsInWorld ? box.Transform(transform.World) : box);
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
        Vector3 right = seen.ToParticles(camera.transform.right),
            up = seen.ToParticles(camera.transform.up);
        // Pictures that are lit and drawn in several goes ask again.
        if (written.Equals((Time.frameCount, right, up)))
            return;
        written = (Time.frameCount, right, up);
        seen.Advance();
        int count = seen.particleCount;
        quads.SetCount(count);
        if (count == 0)
            return;
        See(seen.Write(quads.Mesh.WriteVertices<EffectVertex>(count * 4), right, up));
    }

    /// <param name="box">Where particles are, in the space in which they live.</param>
    void See(Bounds box)
    {
        Bounds own = IsInWorld ? box.Transform(transform.worldToLocalMatrix) : box;
        // They will go on a little before that is said again.
        box.extents *= 1.25f;
        seenIn = (box, System!.Now);
        if (!told.Contains(own.min) || !told.Contains(own.max))
            NoteLooks();
    }
}
