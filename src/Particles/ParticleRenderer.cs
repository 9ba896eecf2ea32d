using Engine.Particles;

namespace Engine;

/// <summary>
/// Draws the <see cref="ParticleSystem"/> of the same object with one material. Particles face the camera. With the shader
/// "Effects/Particles" and an object on the layer "Effects", they fade out where they touch other objects.
/// </summary>
[ScriptApi]
public sealed class ParticleRenderer : Renderer
{
    readonly EffectMesh quads = EffectMesh.CreateQuads();
    (int, Vector3, Vector3) writtenView;

    /// <summary>
    /// The last known bounds of the particles in the space in which they move, and the playback time at which they were
    /// measured. Particles that were left behind or emitted at another position can be outside the calculated bounds.
    /// </summary>
    (Bounds Box, double Time) measuredBounds = (default, double.NegativeInfinity);

    /// <summary>The bounds that cameras use, in the object's local space.</summary>
    Bounds reportedBounds;

    /// <summary>Disables shadows, because smoke and sparks usually cast none.</summary>
    public ParticleRenderer() => shadowCastingMode = ShadowCastingMode.Off;

    protected override MeshBase? DrawnMesh => System is { HasStarted: true } ? quads.Mesh : null;

    /// <summary>Gets true: particles are sorted by the position of their object, not by the center of their bounds.</summary>
    protected override bool SortsByPosition => true;

    protected override bool IsInWorldSpace => System is { main.inWorld: true };

    protected override Bounds LocalBounds
    {
        get
        {
            if (System is not { } particles)
                return default;
            reportedBounds = ParticleBounds.Calculate(particles);
            // Particles that were measured more than one lifetime ago no longer exist.
            if (particles.PlaybackTime - measuredBounds.Time <= particles.main.MaxLifetime)
                reportedBounds.Encapsulate(
                    IsInWorldSpace ? measuredBounds.Box.Transform(transform.worldToLocalMatrix) : measuredBounds.Box
                );
            return reportedBounds;
        }
    }

    ParticleSystem? System => field.Exists() ? field : field = GetComponent<ParticleSystem>();

    public override void OnDestroy() => Destroy(quads.Mesh);

    /// <summary>Updates the renderer after the system has started or stopped.</summary>
    /// <param name="clockOffset">
    /// The number of seconds by which the system's clock was set back. Older particles may still exist.
    /// </param>
    internal void OnPlaybackChanged(double clockOffset = 0.0)
    {
        measuredBounds.Time -= clockOffset;
        MarkChanged();
    }

    /// <summary>Extends the bounds to particles that are emitted at another position.</summary>
    internal void ExtendBounds(Vector3 position)
    {
        Bounds bounds = LocalBounds;
        Vector3 localPosition = transform.InverseTransformPoint(position);
        if (bounds.Contains(localPosition))
            return;
        bounds.Encapsulate(new Bounds(localPosition, bounds.size));
        UpdateBounds(IsInWorldSpace ? bounds.Transform(transform.World) : bounds);
    }

    protected override void Prepare(Camera camera, ref Matrix4x4 localToWorld)
    {
        if (System is not { } particles || !this.Exists())
        {
            localToWorld = default;
            return;
        }
        if (particles.main.inWorld)
            localToWorld = Matrix4x4.identity;
        Vector3 right = particles.ToParticles(camera.transform.right),
            up = particles.ToParticles(camera.transform.up);
        // Lighting can draw the particles several times in a frame; they are written only once.
        if (writtenView.Equals((Time.frameCount, right, up)))
            return;
        writtenView = (Time.frameCount, right, up);
        particles.Advance();
        int count = particles.particleCount;
        quads.SetCount(count);
        if (count == 0)
            return;
        UpdateBounds(particles.Write(quads.Mesh.WriteVertices<EffectVertex>(count * 4), right, up));
    }

    /// <param name="bounds">
    /// The bounds of the particles in the space in which they move: world space or the object's local space.
    /// </param>
    void UpdateBounds(Bounds bounds)
    {
        Bounds localBounds = IsInWorldSpace ? bounds.Transform(transform.worldToLocalMatrix) : bounds;
        // Leave a margin, so that the next frames do not need new bounds.
        bounds.extents *= 1.25f;
        measuredBounds = (bounds, System!.PlaybackTime);
        if (!reportedBounds.Contains(localBounds.min) || !reportedBounds.Contains(localBounds.max))
            MarkChanged();
    }
}
