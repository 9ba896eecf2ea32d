/*
 * Converts meshes to and from a JSON header followed by packed 32-bit values. The header holds the
 * counts needed to cut the data apart again, so Write and Load must agree on the order: channels
 * by index, then the indices of each sub-mesh. MeshFormat makes Load available for the ".mesh"
 * extension.
 */
using System.Runtime.InteropServices;
using Engine;
using Engine.Rendering;

[assembly: Feature(typeof(MeshFormat))]

namespace Engine.Rendering;

/// <summary>
/// Reads and writes mesh files. They contain the values of each vertex channel, followed by the indices of all sub-meshes.
/// </summary>
static class MeshFile
{
    const int ValueSize = sizeof(int);

    [Stored]
    sealed class Header
    {
        public int vertices;

        /// <summary>The number of components per vertex in each channel.</summary>
        public int[] channels = [];
        /// <summary>
        /// This array and indexCounts run in parallel, with one entry per sub-mesh.
        /// </summary>
        public MeshTopology[] topologies = [];
        public int[] indexCounts = [];
        public Bounds bounds;
        public Matrix4x4[] bindposes = [];
        public Mesh? coarser;
        public float coarserFrom = 1f;
    }

    public static Object? Load(string path, ReadOnlyMemory<byte> content, Type type)
    {
        // Any type that can hold a Mesh is accepted, including base classes. Null means that the
        // request is for something else.
        if (!type.IsAssignableFrom(typeof(Mesh)))
            return null;
        var header = new Header();
        // The mesh uses the 32-bit values in the memory of the file without copying them.
        var data = JsonHeaderFile.Read(path, content, ref header);
        // With 3 vertices, channels of 3 and 2 components and one triangle, this is 5 * 3 + 3 = 18
        // values, or 72 bytes. Checking it before slicing reports a truncated file with its path.
        int expectedCount = header.channels.Sum() * header.vertices + header.indexCounts.Sum();
        if (data.Length / ValueSize != expectedCount || header.channels.Length > VertexChannels.Count)
            throw new InvalidDataException(
                $"Cannot read {path}: expected {expectedCount} numbers, but found {data.Length / ValueSize}."
            );

        var channels = new VertexChannels();
        for (int i = 0; i < header.channels.Length; i++)
        {
            // Lengths are in bytes: 3 components for 3 vertices take 36. Each round cuts its part
            // off the front, so data then starts at the next channel.
            int length = header.channels[i] * header.vertices * ValueSize;
            channels.Set(i, data[..length], header.channels[i]);
            data = data[length..];
        }
        var subMeshes = new List<SubMesh>();
        for (int i = 0; i < header.indexCounts.Length; i++)
        {
            int length = header.indexCounts[i] * ValueSize;
            subMeshes.Add(new(data[..length], header.topologies[i]));
            data = data[length..];
        }
        var mesh = new Mesh
        {
            bindposes = header.bindposes,
            coarser = header.coarser,
            coarserFrom = header.coarserFrom,
        };
        mesh.SetLoadedData(channels, header.vertices, subMeshes, header.bounds);
        return mesh;
    }

    public static byte[] Write(Mesh mesh)
    {
        VertexChannels channels = mesh.ReadableChannels;
        var header = new Header
        {
            vertices = mesh.vertexCount,
            channels = [.. Enumerable.Range(0, VertexChannels.Count).Select(channels.GetComponentCount)],
            topologies = [.. Enumerable.Range(0, mesh.subMeshCount).Select(mesh.GetTopology)],
            indexCounts = [.. Enumerable.Range(0, mesh.subMeshCount).Select(mesh.GetIndexCount)],
            bounds = mesh.bounds,
            bindposes = mesh.bindposes,
            coarser = mesh.coarser,
            coarserFrom = mesh.coarserFrom,
        };
        // AsBytes reinterprets the values without converting them, and Load reads them back the
        // same way.
        var data = new List<byte>();
        for (int i = 0; i < VertexChannels.Count; i++)
            data.AddRange(MemoryMarshal.AsBytes(channels.GetValues(i)));
        for (int i = 0; i < mesh.subMeshCount; i++)
            data.AddRange(MemoryMarshal.AsBytes(mesh.GetTriangles(i).AsSpan()));
        // The span is a view of the list's own memory, so nothing may be added to the list after
        // this point.
        return JsonHeaderFile.Write(header, CollectionsMarshal.AsSpan(data));
    }
}

sealed class MeshFormat : IAssetFormat
{
    public string[] Extensions => [".mesh"];

    /// <summary>
    /// A null result for an unsuitable type is passed on to the caller.
    /// </summary>
    public Object? Load(string path, ReadOnlyMemory<byte> content, Type type) => MeshFile.Load(path, content, type);
}
