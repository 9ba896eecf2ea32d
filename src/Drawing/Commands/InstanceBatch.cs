using System.Runtime.InteropServices;

namespace Engine.Rendering;

/// <summary>
/// Instances of a mesh, each with four values that shaders read with <c>InstanceValues()</c>. The instances are uploaded once per
/// frame, even if several draws show them: sub-meshes, passes and shadow maps.
/// </summary>
public sealed class InstanceBatch
{
    /// <summary>
    /// The minimum size of a shadow caster in texels of the shadow map. It applies when a level of detail distance is set.
    /// Smaller casters would cause flickering specks.
    /// </summary>
    const float SmallestShadow = 4f;

    readonly ObjectData[] objects;
    readonly Matrix4x4[] placesBefore;
    readonly MeshBase?[] forms;
    readonly bool[] mirrored;
    readonly List<(MeshBase Form, bool IsMirrored, int First, int Count)> seenForms = [];
    readonly float reach;
    long sentIn = -1;
    int first;
    MeshBase? seenMesh;
    ViewDetail seenDetail;
    Matrix4x4 seenView;
    ShadowSplitData seenTile;

    /// <param name="reach">
    /// The maximum distance of a vertex from the instance's position at scale 1. Instances that are entirely outside the view are
    /// culled.
    /// </param>
    public InstanceBatch(int capacity, float reach)
    {
        objects = new ObjectData[capacity];
        Array.Fill(objects, Streams.Objects.Neutral);
        placesBefore = new Matrix4x4[capacity];
        forms = new MeshBase?[capacity];
        mirrored = new bool[capacity];
        this.reach = reach;
    }

    public int Count { get; private set; }
    public bool IsFull => Count == objects.Length;

    public void Clear()
    {
        Count = 0;
        sentIn = -1;
    }

    public void Add(in Matrix4x4 place, Vector4 values) => Add(place, place, values);

    /// <param name="before">The transform in the previous frame, for shaders that draw motion vectors.</param>
    public void Add(in Matrix4x4 place, in Matrix4x4 before, Vector4 values)
    {
        mirrored[Count] = MeshDraws.Mirrors(place);
        placesBefore[Count] = before;
        ref ObjectData next = ref objects[Count++];
        next.ObjectToWorld = place;
        next.LightmapScaleOffset = values;
        sentIn = -1;
    }

    /// <summary>
    /// Returns the visible instances in the current view, grouped by the mesh for their level of detail. Mirrored instances are
    /// in separate groups.
    /// </summary>
    internal ReadOnlySpan<(MeshBase Form, bool IsMirrored, int First, int Count)> SeenForms(MeshBase mesh, in ViewDetail detail)
    {
        Matrix4x4 view = Globals.Values.Get(BuiltinProperties.ViewProjectionMatrix, Matrix4x4.identity);
        // Most consecutive draws show sub-meshes of the same mesh in the same view.
        if (
            !Send()
            || seenMesh != mesh
            || seenDetail != detail
            || !seenView.Equals(view)
            || !seenTile.cullingPlanes.SequenceEqual(Globals.ShadowTile.cullingPlanes)
        )
        {
            (seenMesh, seenDetail, seenView, seenTile) = (mesh, detail, view, Globals.ShadowTile);
            FindForms();
        }
        return CollectionsMarshal.AsSpan(seenForms);
    }

    /// <summary>Uploads the instances if they are not up to date on the GPU. Returns false if they had to be uploaded.</summary>
    bool Send()
    {
        if (sentIn == Device.FrameNumber)
            return true;
        sentIn = Device.FrameNumber;
        for (int i = 0; i < Count; i++)
            objects[i].Previous = placesBefore[i].Equals(objects[i].ObjectToWorld)
                ? 0
                : MeshDraws.AddPreviousMatrix(placesBefore[i]);
        objects.AsSpan(0, Count).CopyTo(MeshDraws.AddObjects(Count, out first));
        return false;
    }

    void FindForms()
    {
        seenForms.Clear();
        var view = FrustumPlanes.From(seenView);
        ReadOnlySpan<Plane> sides = seenTile.cullingPlaneCount > 0 ? seenTile.cullingPlanes : view[..4];
        for (int i = 0; i < Count; i++)
            forms[i] = FormOf(objects[i].ObjectToWorld, sides);
        bool anyMirrored = mirrored.AsSpan(0, Count).Contains(true);
        for (MeshBase? form = seenMesh; form is not null; form = form.Coarser)
        {
            AddSeen(form, isMirrored: false);
            if (anyMirrored)
                AddSeen(form, isMirrored: true);
        }
    }

    void AddSeen(MeshBase form, bool isMirrored)
    {
        int count = 0;
        for (int i = 0; i < Count; i++)
            if (forms[i] == form && mirrored[i] == isMirrored)
                count++;
        if (count == 0)
            return;
        Span<int> instances = MeshDraws.AddInstances(count, out int firstInstance);
        seenForms.Add((form, isMirrored, firstInstance, count));
        for (int i = 0, next = 0; next < count; i++)
            if (forms[i] == form && mirrored[i] == isMirrored)
                instances[next++] = first + i;
    }

    /// <summary>Returns the squared length of an axis of an instance.</summary>
    static float Squared(in Matrix4x4 place, int axis) => ((Vector3)place.GetColumn(axis)).sqrMagnitude;

    /// <summary>Returns the mesh to draw for an instance, or null if the instance is not visible.</summary>
    MeshBase? FormOf(in Matrix4x4 place, ReadOnlySpan<Plane> sides)
    {
        Vector3 origin = place.GetColumn(3);
        float scale = MathF.Sqrt(MathF.Max(Squared(place, 0), MathF.Max(Squared(place, 1), Squared(place, 2))));
        float farthest = reach * scale;
        Bounds box = seenMesh!.bounds;
        float size = box.extents.magnitude * scale;
        if (seenDetail.CoarseDistance > 0f && size < SmallestShadow * seenTile.texelSize)
            return null;
        foreach (ref readonly Plane side in sides)
            if (side.GetDistanceToPoint(origin) < -farthest)
                return null;
        float distance = Vector3.Distance(place.MultiplyPoint3x4(box.center), seenDetail.Eye) - size;
        // Large instances show their details from farther away.
        return seenMesh.FormAt(MathF.Max(distance, seenTile.DistanceOfForms) / scale, seenDetail.CoarseDistance);
    }
}
