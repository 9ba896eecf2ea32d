using TamberEngine.Native;

namespace Engine;

/// <summary>The bytes of an open bundle, in a file or in memory. They can be read on any thread.</summary>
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

    /// <summary>Gets the number of available bytes, including those after the bundle in the same file.</summary>
    public long Length => file is null ? memory.Length : file.Length - start;

    /// <summary>Gets whether the file was deleted or replaced by another one.</summary>
    public bool IsDeleted => file?.IsDeleted == true;

    public byte[] Read(long offset, int length)
    {
        if (offset < 0 || length < 0 || offset > Length - length)
            throw new InvalidDataException($"The bundle is too short to read {length} bytes at offset {offset}.");
        if (file is null)
            return memory.AsSpan((int)offset, length).ToArray();
        byte[] bytes = GC.AllocateUninitializedArray<byte>(length);
        return file.ReadAt(start + offset, bytes) == length
            ? bytes
            : throw new EndOfStreamException($"The bundle file ends before offset {offset + length}.");
    }

    public void Dispose() => file?.Dispose();
}
