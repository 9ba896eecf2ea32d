using TamberEngine.Native;

namespace Engine;

/// <summary>The bytes of an open bundle, in a file or in memory. They can be read on any thread.</summary>
sealed class BundleData : IDisposable
{
    readonly NativeFile? file;
    readonly long startOffset;
    readonly byte[] bytes = [];

    public BundleData(NativeFile file, long startOffset)
    {
        this.file = file;
        this.startOffset = startOffset;
    }

    public BundleData(byte[] bytes) => this.bytes = bytes;

    /// <summary>Gets the number of available bytes, including those after the bundle in the same file.</summary>
    public long Length => file is null ? bytes.Length : file.Length - startOffset;

    /// <summary>Gets whether the file that contains the bundle was deleted or replaced.</summary>
    public bool IsDeleted => file?.IsDeleted == true;

    public byte[] Read(long offset, int length)
    {
        if (offset < 0 || length < 0 || offset > Length - length)
            throw new InvalidDataException($"The bundle is too short to read {length} bytes at offset {offset}.");
        if (file is null)
            return bytes.AsSpan((int)offset, length).ToArray();
        byte[] buffer = GC.AllocateUninitializedArray<byte>(length);
        return file.ReadAt(startOffset + offset, buffer) == length
            ? buffer
            : throw new EndOfStreamException($"The bundle file ends before offset {offset + length}.");
    }

    public void Dispose() => file?.Dispose();
}
