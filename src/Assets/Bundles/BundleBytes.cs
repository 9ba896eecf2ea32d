using TamberEngine.Native;

namespace Engine;

/// <summary>Where the bytes of an open bundle are: in a file, from some offset on, or in memory. Any thread may read them.</summary>
sealed class BundleBytes : IDisposable
{
    readonly NativeFile? file;
    readonly long start;
    readonly byte[] memory = [];

    public BundleBytes(NativeFile file, long start)
    {
        this.file = file;
        this.start = start;
    }

    public BundleBytes(byte[] memory) => this.memory = memory;

    /// <summary>How many bytes there are, those included that lie behind the bundle in its file.</summary>
    public long Length => file is null ? memory.Length : file.Length - start;

    /// <summary>The file has no name any more, or another one has it.</summary>
    public bool IsDeleted => file?.IsDeleted == true;

    public byte[] Read(long offset, int length)
    {
        if (offset < 0 || length < 0 || offset > Length - length)
            throw new InvalidDataException($"The bundle has no {length} bytes at {offset}.");
        if (file is null)
            return memory.AsSpan((int)offset, length).ToArray();
        byte[] bytes = GC.AllocateUninitializedArray<byte>(length);
        return file.ReadAt(start + offset, bytes) == length
            ? bytes
            : throw new EndOfStreamException($"The bundle ends before {offset + length}.");
    }

    public void Dispose() => file?.Dispose();
}
