using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine.Rendering;

/// <summary>The vertices of a mesh, with a separate array for each <see cref="VertexChannel"/>.</summary>
sealed class VertexChannels
{
    public const int Position = (int)VertexChannel.Position;
    public const int Normal = (int)VertexChannel.Normal;
    public const int Tangent = (int)VertexChannel.Tangent;
    public const int Color = (int)VertexChannel.Color;
    public const int FirstUV = (int)VertexChannel.UV0;
    public const int UVCount = 8;
    public const int BoneWeights = (int)VertexChannel.BoneWeights;
    public const int BoneIndices = (int)VertexChannel.BoneIndices;
    public const int Count = 14;

    readonly (ReadOnlyMemory<byte> Values, int Components)[] channels = new (ReadOnlyMemory<byte>, int)[Count];

    /// <summary>
    /// Returns the number of 32-bit components per vertex in a channel, or 0 if the mesh does not have the channel.
    /// </summary>
    public int GetComponentCount(int channel) => channels[channel].Components;

    public ReadOnlySpan<float> GetValues(int channel) => MemoryMarshal.Cast<byte, float>(channels[channel].Values.Span);

    public void Set<T>(int channel, ReadOnlySpan<T> values)
        where T : unmanaged => Set(channel, MemoryMarshal.AsBytes(values).ToArray(), Unsafe.SizeOf<T>() / 4);

    /// <summary>Sets the values of a channel without copying them. The memory must not be changed afterwards.</summary>
    public void Set(int channel, ReadOnlyMemory<byte> values, int components) =>
        channels[channel] = values.IsEmpty ? default : (values, components);

    /// <summary>Returns the values as records of type T. Extra components are dropped and missing ones are 0.</summary>
    public T[] Get<T>(int channel)
        where T : unmanaged
    {
        var values = GetValues(channel);
        int components = GetComponentCount(channel);
        if (components == 0)
            return [];
        var result = new T[values.Length / components];
        var target = MemoryMarshal.Cast<T, float>(result.AsSpan());
        int targetComponents = target.Length / result.Length,
            copiedComponents = Math.Min(targetComponents, components);
        if (targetComponents == components)
            values.CopyTo(target);
        else
            for (int i = 0; i < result.Length; i++)
                values.Slice(i * components, copiedComponents).CopyTo(target[(i * targetComponents)..]);
        return result;
    }

    public Bounds CalculateBounds()
    {
        var positions = MemoryMarshal.Cast<float, Vector3>(GetValues(Position));
        if (positions.IsEmpty)
            return default;
        Vector3 min = positions[0],
            max = min;
        foreach (Vector3 position in positions)
        {
            min = Vector3.Min(min, position);
            max = Vector3.Max(max, position);
        }
        return new((min + max) / 2f, max - min);
    }
}
