using System.Runtime.InteropServices;

namespace Engine.Rendering;

/// <summary>
/// Places of one mesh, each with four numbers of its own that shaders read by <c>InstanceValues()</c>. They go to the device once a
/// frame, however many draws show them: parts of the mesh, passes, shadow maps.
/// </summary>
public sealed class InstanceBatch
{
    /// <summary>
    /// Where the picture is to cost little, what does not reach so many texels of a shadow map far throws no shadow into it: it would be a
    /// speck that comes and goes.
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
    /// How far an instance reaches from its place, where that has no scale. Those that lie wholly beside a picture are left out of it.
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

    /// <param name="before">Its place in the last frame, for shaders that draw motion.</param>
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
    /// What is to be drawn in the view that is set: each form of the mesh that somebody shows, with the range of those who do. Those
    /// whose places turn them inside out have ranges of their own.
    /// </summary>
    internal ReadOnlySpan<(MeshBase Form, bool IsMirrored, int First, int Count)> SeenForms(MeshBase mesh, in ViewDetail detail)
    {
        Matrix4x4 view = Globals.Values.Get(BuiltinProperties.ViewProjectionMatrix, Matrix4x4.identity);
        // Most draws show the parts of one mesh in one view.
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

    /// <summary>Sees to it that the device has the instances. False when it had them not yet.</summary>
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

    /// <summary>The square of how long an axis of the instance is.</summary>
    static float Squared(in Matrix4x4 place, int axis) => ((Vector3)place.GetColumn(axis)).sqrMagnitude;

    /// <summary>Null for an instance that is not seen.</summary>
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
        // A giant shows as much from afar as others do from nearby.
        return seenMesh.FormAt(MathF.Max(distance, seenTile.DistanceOfForms) / scale, seenDetail.CoarseDistance);
    }
}
