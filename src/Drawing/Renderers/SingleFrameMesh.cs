namespace Engine.Rendering;

/// <summary>A mesh that is drawn in a single frame without a scene object. The instances are reused in the next frame.</summary>
sealed class SingleFrameMesh : IDrawable
{
    static readonly List<SingleFrameMesh> pool = [];
    static int usedCount;

    readonly DrawableEntry entry;
    Material?[] materials = [];

    SingleFrameMesh() => entry = new(this);

    public MeshBase? Mesh { get; private set; }
    public int Layer { get; private set; }
    public ReadOnlySpan<Material?> Materials => materials;
    public Bounds LocalBounds => Mesh!.bounds;
    public MaterialPropertyBlock? Properties => null;
    public DrawableTraits Traits => DrawableTraits.CastsShadows;
    public ulong SortingKey => 0;

    public static void Add(MeshBase mesh, in Matrix4x4 localToWorld, Material material, int layer, int subMesh)
    {
        if (usedCount == pool.Count)
            pool.Add(new());
        pool[usedCount++].Set(mesh, localToWorld, material, layer, subMesh);
    }

    /// <summary>Removes the meshes of the frame. Must be called after all cameras have been rendered.</summary>
    public static void EndFrame()
    {
        for (int i = 0; i < usedCount; i++)
        {
            RendererTable.Remove(pool[i].entry);
            pool[i].Mesh = null;
            Array.Clear(pool[i].materials);
        }
        usedCount = 0;
    }

    public void Describe(ref ObjectData data) => data = Streams.Objects.Neutral;

    public void Prepare(Camera camera, ref Matrix4x4 localToWorld) { }

    void Set(MeshBase mesh, in Matrix4x4 localToWorld, Material material, int layer, int subMesh)
    {
        if (materials.Length != subMesh + 1)
            materials = new Material?[subMesh + 1];
        materials[subMesh] = material;
        (Mesh, Layer, entry.FixedMatrix) = (mesh, layer, localToWorld);
        RendererTable.Add(entry);
    }
}
