namespace Engine.Rendering;

/// <summary>A mesh that is drawn in a single frame without a scene object. The instances are reused in the next frame.</summary>
sealed class QueuedMesh : IDrawable
{
    static readonly List<QueuedMesh> all = [];
    static int used;

    readonly DrawableEntry entry;
    Material?[] materials = [];

    QueuedMesh() => entry = new(this);

    public MeshBase? Mesh { get; private set; }
    public int Layer { get; private set; }
    public ReadOnlySpan<Material?> Materials => materials;
    public Bounds LocalBounds => Mesh!.bounds;
    public MaterialPropertyBlock? Properties => null;
    public DrawableTraits Traits => DrawableTraits.CastsShadows;
    public ulong SortingKey => 0;

    public static void Add(MeshBase mesh, in Matrix4x4 place, Material material, int layer, int subMesh)
    {
        if (used == all.Count)
            all.Add(new());
        all[used++].Set(mesh, place, material, layer, subMesh);
    }

    /// <summary>Removes the meshes after all cameras of the frame have been rendered.</summary>
    public static void EndFrame()
    {
        for (int i = 0; i < used; i++)
        {
            RendererTable.Remove(all[i].entry);
            all[i].Mesh = null;
            Array.Clear(all[i].materials);
        }
        used = 0;
    }

    public void Describe(ref ObjectData data) => data = Streams.Objects.Neutral;

    public void Prepare(Camera camera, ref Matrix4x4 place) { }

    void Set(MeshBase mesh, in Matrix4x4 place, Material material, int layer, int subMesh)
    {
        if (materials.Length != subMesh + 1)
            materials = new Material?[subMesh + 1];
        materials[subMesh] = material;
        (Mesh, Layer, entry.FixedPlace) = (mesh, layer, place);
        RendererTable.Add(entry);
    }
}
