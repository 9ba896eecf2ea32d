using Engine.Particles;

namespace Engine;

/// <summary>
/// Draws the <see cref="ParticleSystem"/> of the same object with one material. Particles face the camera. With the shader
/// "Effects/Particles" and an object on the layer "Effects", they fade out where they touch other objects.
/// </summary>
[ScriptApi]
public sealed class ParticleRenderer : Renderer
{
    readonly EffectMesh quads = EffectMesh.OfQuads();
    (int, Vector3, Vector3) written;

    /// <summary>
    /// The last known bounds of the particles in their own space, and the system time at which they were measured. Particles that
    /// were left behind or emitted at another position can be outside the calculated bounds.
    /// </summary>
    (Bounds Box, double Time) seenIn = (default, double.NegativeInfinity);

    /// <summary>The bounds that cameras use, in the object's local space.</summary>
    Bounds told;

    /// <summary>Disables shadows, because smoke and sparks usually cast none.</summary>
    public ParticleRenderer() => shadowCastingMode = ShadowCastingMode.Off;

    protected override MeshBase? DrawnMesh => System is { HasBegun: true } ? quads.Mesh : null;

    /// <summary>Gets true: particles are sorted by the position of their object, not by the center of their bounds.</summary>
    protected override bool SortsByPlace => true;

    protected override bool IsInWorld => System is { main.inWorld: true };

    protected override Bounds LocalBounds
    {
        get
        {
            if (System is not { } shown)
                return default;
            told = ParticleReach.Of(shown);
            // Particles that were measured more than one lifetime ago no longer exist.
            if (shown.Now - seenIn.Time <= shown.main.LongestLife)
                told.Encapsulate(IsInWorld ? seenIn.Box.Transform(transform.worldToLocalMatrix) : seenIn.Box);
            return told;
        }
    }

    ParticleSystem? System => field.Exists() ? field : field = GetComponent<ParticleSystem>();

    public override void OnDestroy() => Destroy(quads.Mesh);

    /// <summary>Updates the renderer after the system has started or stopped.</summary>
    /// <param name="back">
    /// The number of seconds by which the system's clock was set back. Older particles may still exist.
    /// </param>
    internal void Follow(double back = 0.0)
    {
        seenIn.Time -= back;
        NoteLooks();
    }

    /// <summary>Extends the bounds to particles that are emitted at another position.</summary>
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
        // Lighting can draw the particles several times in a frame; they are written only once.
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

    /// <param name="box">The bounds of the particles in their own space.</param>
    void See(Bounds box)
    {
        Bounds own = IsInWorld ? box.Transform(transform.worldToLocalMatrix) : box;
        // Leave a margin, so that the next frames do not need new bounds.
        box.extents *= 1.25f;
        seenIn = (box, System!.Now);
        if (!told.Contains(own.min) || !told.Contains(own.max))
            NoteLooks();
    }
}
