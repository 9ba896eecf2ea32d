namespace Engine.Rendering;

/// <summary>
/// Places of one mesh, each with four numbers of its own that shaders read by <c>InstanceValues()</c>. They go to the device once a
/// frame, however many draws show them: parts of the mesh, passes, shadow maps.
/// </summary>
public sealed class InstanceBatch
{
    readonly ObjectData[] objects;
    long sentIn = -1;
    int first;

    public InstanceBatch(int capacity)
    {
        objects = new ObjectData[capacity];
        Array.Fill(objects, Streams.Objects.Neutral);
    }

    public int Count { get; private set; }
    public bool IsFull => Count == objects.Length;

    public void Clear()
    {
        Count = 0;
        sentIn = -1;
    }

    public void Add(in Matrix4x4 place, Vector4 values)
    {
        ref ObjectData next = ref objects[Count++];
        next.ObjectToWorld = place;
        next.LightmapScaleOffset = values;
        sentIn = -1;
    }

    /// <summary>The places and numbers of one instance, as they were added.</summary>
    public (Matrix4x4 Place, Vector4 Values) this[int i] =>
        i < Count ? (objects[i].ObjectToWorld, objects[i].LightmapScaleOffset) : throw new ArgumentOutOfRangeException(nameof(i));

    /// <summary>Instances that are turned inside out are drawn in batches of their own; the first one tells.</summary>
    internal bool IsMirrored => MeshDraws.Mirrors(objects[0].ObjectToWorld);

    /// <summary>Sees to it that the device has them, and tells the number of the first.</summary>
    internal int Send()
    {
        if (sentIn == Device.FrameNumber)
            return first;
        sentIn = Device.FrameNumber;
        objects.AsSpan(0, Count).CopyTo(MeshDraws.AddObjects(Count, out int number));
        Span<int> instances = MeshDraws.AddInstances(Count, out first);
        for (int i = 0; i < instances.Length; i++)
            instances[i] = number + i;
        return first;
    }
}
