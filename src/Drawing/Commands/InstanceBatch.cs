using System.Runtime.InteropServices;

namespace Engine.Rendering;

/// <summary>
/// Instances of a mesh, each with four values that shaders read with <c>InstanceValues()</c>. The instances are uploaded once per
/// frame, even if several draws show them: sub-meshes, passes and shadow maps.
/// </summary>
public sealed class InstanceBatch
{
    /// <summary>
    /// The minimum bounding radius of a shadow caster in texels of the shadow map. It applies when a level of detail distance
    /// is set. Smaller casters would cause flickering specks.
    /// </summary>
    const float MinCasterTexels = 4f;

    readonly ObjectData[] objects;
    readonly Matrix4x4[] previousMatrices;
    readonly MeshBase?[] lods;
    readonly bool[] areMirrored;
    readonly List<(MeshBase Lod, bool IsMirrored, int First, int Count)> visibleGroups = [];
    readonly float boundingRadius;
    long uploadFrame = -1;
    int firstObject;
    MeshBase? groupedMesh;
    ViewDetail groupedDetail;
    Matrix4x4 groupedView;
    ShadowSplitData groupedTile;

    /// <param name="boundingRadius">
    /// The maximum distance of a vertex from the instance's position at scale 1. Instances that are entirely outside the view are
    /// culled.
    /// </param>
    public InstanceBatch(int capacity, float boundingRadius)
    {
        objects = new ObjectData[capacity];
        Array.Fill(objects, Streams.Objects.Neutral);
        previousMatrices = new Matrix4x4[capacity];
        lods = new MeshBase?[capacity];
        areMirrored = new bool[capacity];
        this.boundingRadius = boundingRadius;
    }

    public int Count { get; private set; }
    public bool IsFull => Count == objects.Length;

    public void Clear()
    {
        Count = 0;
        uploadFrame = -1;
    }

    public void Add(in Matrix4x4 matrix, Vector4 values) => Add(matrix, matrix, values);

    /// <param name="previousMatrix">The transform in the previous frame, for shaders that draw motion vectors.</param>
    public void Add(in Matrix4x4 matrix, in Matrix4x4 previousMatrix, Vector4 values)
    {
        areMirrored[Count] = MeshDraws.IsMirrored(matrix);
        previousMatrices[Count] = previousMatrix;
        ref ObjectData instance = ref objects[Count++];
        instance.ObjectToWorld = matrix;
        instance.LightmapScaleOffset = values;
        uploadFrame = -1;
    }

    /// <summary>
    /// Returns the visible instances in the current view, grouped by the mesh for their level of detail. Mirrored instances are
    /// in separate groups.
    /// </summary>
    internal ReadOnlySpan<(MeshBase Lod, bool IsMirrored, int First, int Count)> GetVisibleGroups(
        MeshBase mesh,
        in ViewDetail detail
    )
    {
        Matrix4x4 view = Globals.Values.Get(BuiltinProperties.ViewProjectionMatrix, Matrix4x4.identity);
        // Most consecutive draws show sub-meshes of the same mesh in the same view.
        if (
            !EnsureUploaded()
            || groupedMesh != mesh
            || groupedDetail != detail
            || !groupedView.Equals(view)
            || !groupedTile.cullingPlanes.SequenceEqual(Globals.ShadowTile.cullingPlanes)
        )
        {
            (groupedMesh, groupedDetail, groupedView, groupedTile) = (mesh, detail, view, Globals.ShadowTile);
            UpdateVisibleGroups();
        }
        return CollectionsMarshal.AsSpan(visibleGroups);
    }

    /// <summary>Uploads the instances if they are not up to date on the GPU. Returns false if they had to be uploaded.</summary>
    bool EnsureUploaded()
    {
        if (uploadFrame == Device.FrameNumber)
            return true;
        uploadFrame = Device.FrameNumber;
        for (int i = 0; i < Count; i++)
            objects[i].PreviousMatrixIndex = previousMatrices[i].Equals(objects[i].ObjectToWorld)
                ? 0
                : MeshDraws.AddPreviousMatrix(previousMatrices[i]);
        objects.AsSpan(0, Count).CopyTo(MeshDraws.AddObjects(Count, out firstObject));
        return false;
    }

    void UpdateVisibleGroups()
    {
        visibleGroups.Clear();
        var frustum = FrustumPlanes.From(groupedView);
        ReadOnlySpan<Plane> planes = groupedTile.cullingPlaneCount > 0 ? groupedTile.cullingPlanes : frustum[..4];
        for (int i = 0; i < Count; i++)
            lods[i] = SelectLod(objects[i].ObjectToWorld, planes);
        bool anyMirrored = areMirrored.AsSpan(0, Count).Contains(true);
        for (MeshBase? lod = groupedMesh; lod is not null; lod = lod.Coarser)
        {
            AddVisibleGroup(lod, isMirrored: false);
            if (anyMirrored)
                AddVisibleGroup(lod, isMirrored: true);
        }
    }

    void AddVisibleGroup(MeshBase lod, bool isMirrored)
    {
        int count = 0;
        for (int i = 0; i < Count; i++)
            if (lods[i] == lod && areMirrored[i] == isMirrored)
                count++;
        if (count == 0)
            return;
        Span<int> instances = MeshDraws.AddInstances(count, out int firstInstance);
        visibleGroups.Add((lod, isMirrored, firstInstance, count));
        for (int i = 0, next = 0; next < count; i++)
            if (lods[i] == lod && areMirrored[i] == isMirrored)
                instances[next++] = firstObject + i;
    }

    /// <summary>Returns the squared length of an axis of an instance.</summary>
    static float GetSquaredScale(in Matrix4x4 matrix, int axis) => ((Vector3)matrix.GetColumn(axis)).sqrMagnitude;

    /// <summary>Returns the mesh to draw for an instance, or null if the instance is not visible.</summary>
    MeshBase? SelectLod(in Matrix4x4 matrix, ReadOnlySpan<Plane> planes)
    {
        Vector3 origin = matrix.GetColumn(3);
        float scale = MathF.Sqrt(
            MathF.Max(GetSquaredScale(matrix, 0), MathF.Max(GetSquaredScale(matrix, 1), GetSquaredScale(matrix, 2)))
        );
        float radius = boundingRadius * scale;
        Bounds bounds = groupedMesh!.bounds;
        float size = bounds.extents.magnitude * scale;
        if (groupedDetail.CoarseDistance > 0f && size < MinCasterTexels * groupedTile.texelSize)
            return null;
        foreach (ref readonly Plane plane in planes)
            if (plane.GetDistanceToPoint(origin) < -radius)
                return null;
        float distance = Vector3.Distance(matrix.MultiplyPoint3x4(bounds.center), groupedDetail.CameraPosition) - size;
        // Large instances show their details from farther away.
        return groupedMesh.GetLod(MathF.Max(distance, groupedTile.LodDistance) / scale, groupedDetail.CoarseDistance);
    }
}
