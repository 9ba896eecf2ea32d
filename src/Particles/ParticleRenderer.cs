using Engine.Particles;

namespace Engine;

/// <summary>
/// Draws the <see cref="ParticleSystem"/> on the same object, all with one material, turned to each camera. A material with the shader
/// "Particles/Soft" fades where particles meet other things.
/// </summary>
[ScriptApi]
public sealed class ParticleRenderer : Renderer
{
    readonly StreamMesh mesh = new(ParticleQuads.Layout);
    ParticleSystem? system;
    Bounds reach;
    bool isReachKnown;
    int roomForQuads;
    (Camera?, int) written;

    /// <summary>Smoke and sparks throw no shadows unless they are told to.</summary>
    public ParticleRenderer() => shadowCastingMode = ShadowCastingMode.Off;

    protected override MeshBase? DrawnMesh => System is { HasBegun: true } ? mesh : null;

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

    public override void OnDestroy() => Destroy(mesh);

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
        // Cameras that light and draw in several goes ask again.
        if (written == (camera, Time.frameCount))
            return;
        written = (camera, Time.frameCount);
        seen.Advance();
        int count = seen.particleCount;
        MakeRoom(count);
        mesh.SetSubMesh(0, 0, count * 6);
        if (count == 0)
            return;
        Transform eye = camera.transform;
        Quaternion turn = seen.main.inWorld ? eye.rotation : Quaternion.Inverse(transform.rotation) * eye.rotation;
        Bounds seenIn = seen.Write(mesh.WriteVertices<ParticleVertex>(count * 4), turn * Vector3.right, turn * Vector3.up);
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

    /// <summary>The triangles of all quads, written once for as many as there have ever been.</summary>
    void MakeRoom(int quads)
    {
        if (quads <= roomForQuads && roomForQuads > 0)
            return;
        roomForQuads = Math.Max(roomForQuads * 2, Math.Max(quads, 16));
        if (roomForQuads * 4 <= ushort.MaxValue + 1)
            ParticleQuads.WriteIndices(mesh.WriteIndices<ushort>(roomForQuads * 6));
        else
            ParticleQuads.WriteIndices(mesh.WriteIndices<uint>(roomForQuads * 6));
    }
}
