using System.Buffers;
using System.Diagnostics.CodeAnalysis;
using System.IO.Hashing;
using TamberEngine.Native;

namespace Ambrix.AssetBundles;

/// <summary>
/// The base class for packed stores. A store has a table with the position of each member, and a data file with the contents of
/// the members. Members can be read on any thread.
/// </summary>
public abstract class PackedStore : IVirtualFileSystem, IDisposable
{
    private protected const int CopyBufferSize = 128 * 1024;

    readonly string storePath;
    bool isClosed;

    private protected PackedStore(string tablePath, string storePath)
    {
        TablePath = tablePath;
        this.storePath = storePath;
        Content = new(FileStreamNI.GetFullPath(tablePath), FileStreamNI.GetFullPath(storePath));
    }

    /// <summary>Gets the size of the table file, or 0 if the store is closed.</summary>
    public long TableFileSize
    {
        get
        {
            lock (SyncRoot)
                return TableFile?.Length ?? 0;
        }
    }

    /// <summary>
    /// Gets whether members can be added and removed. This is not possible in a read-only or closed store, or while another
    /// client can change the store.
    /// </summary>
    public virtual bool CanWrite => false;

    private protected string TablePath { get; }

    private protected SharedStore Content { get; set; }

    /// <inheritdoc cref="SharedStore.SyncRoot"/>
    private protected Lock SyncRoot => Content.SyncRoot;

    /// <summary>Gets the table file, or null if the store is closed.</summary>
    private protected NativeFile? TableFile => isClosed ? null : Content.TableFile;

    /// <summary>Gets whether this object was closed. Other objects for the same store may still be open.</summary>
    private protected bool IsClosed => isClosed;

    public override string GetStorePath() => storePath;

    public override long TryGetFileOffset(string name) => TryGetFileOffset(name, out long offset) ? offset : -1;

    public override bool TryGetFileOffset(string name, out long offset)
    {
        lock (SyncRoot)
        {
            var entry = Find(name);
            offset = entry?.BlockOffset ?? 0;
            return entry is not null;
        }
    }

    public override bool Contains(string name)
    {
        ArgumentException.ThrowIfNullOrEmpty(name);
        lock (SyncRoot)
            return Find(name) is not null;
    }

    public override string TryGetFileMd5(string name)
    {
        lock (SyncRoot)
            return Find(name)?.Md5 ?? "";
    }

    public override byte[]? TryReadFile(string name)
    {
        byte[]? bytes = null;
        return TryReadFile(name, ref bytes, out _) ? bytes : null;
    }

    /// <summary>
    /// Reads a member into a buffer, which is replaced if it is null or too small. Returns false if the member is unknown or
    /// empty, or cannot be read.
    /// </summary>
    public bool TryReadFile(string name, [NotNullWhen(true)] ref byte[]? buffer, out int length)
    {
        lock (SyncRoot)
        {
            var entry = Find(name);
            length = entry?.FileSize ?? 0;
            var file = Content.IsReadOnly ? TableFile : Content.StoreFile;
            if (length == 0 || TableFile is null || file is null)
                return false;
            if (buffer is null || buffer.Length < length)
                buffer = GC.AllocateUninitializedArray<byte>(length);
            return file.ReadAt(entry!.BlockOffset, buffer.AsSpan(0, length)) == length;
        }
    }

    public virtual void Dispose()
    {
        DisposeImpl();
        GC.SuppressFinalize(this);
    }

    /// <summary>
    /// Returns the member with a name, or null. The caller must hold the <see cref="SyncRoot"/>. If the files of the store were
    /// deleted, possibly by another client, the store has no members any more.
    /// </summary>
    private protected PackedFileEntry? Find(string name)
    {
        if (!Content.UsedEntries.TryGetValue(name, out var entry))
            return null;
        if (!Content.AreMembersDeleted)
            return entry;
        Content.Close();
        return null;
    }

    private protected virtual void DisposeImpl()
    {
        if (!Interlocked.Exchange(ref isClosed, true))
            Content.Dispose();
    }

    /// <summary>Reads the members of a store that is opened only for reading. Returns the number of damaged members.</summary>
    private protected int ReadMembers()
    {
        Content.Users.LockForReading();
        if (!StoreTable.TryReadHeader(TableFile!, out bool isReadOnly))
            return 0;
        Content.IsReadOnly = isReadOnly;
        long dataLength = (isReadOnly ? TableFile! : Content.StoreFile!).Length;
        int damagedCount = 0;
        foreach (var entry in StoreTable.ReadEntries(TableFile!, out _).Where(entry => entry.IsUsed))
        {
            if (entry.BlockEnd <= dataLength && IsIntact(entry))
                Content.UsedEntries.TryAdd(entry.Name, entry);
            else
                damagedCount++;
        }
        return damagedCount;
    }

    /// <summary>
    /// Returns whether the bytes of a member are complete. The bytes are only read if they may not have been written to the
    /// disk.
    /// </summary>
    private protected bool IsIntact(PackedFileEntry entry)
    {
        if (!entry.IsUnproven)
            return true;
        var checksum = new Crc32();
        Read(entry, checksum.Append);
        return entry.Fits(checksum.GetCurrentHashAsUInt32());
    }

    /// <summary>Reads the bytes of a member in chunks, until the end of the member or of the file.</summary>
    private protected void Read(PackedFileEntry entry, Action<ReadOnlySpan<byte>> consume)
    {
        byte[] buffer = ArrayPool<byte>.Shared.Rent(CopyBufferSize);
        for (int position = 0; position < entry.FileSize; )
        {
            int count = Content.StoreFile!.ReadAt(
                entry.BlockOffset + position,
                buffer.AsSpan(0, Math.Min(buffer.Length, entry.FileSize - position))
            );
            if (count == 0)
                break;
            consume(buffer.AsSpan(0, count));
            position += count;
        }
        ArrayPool<byte>.Shared.Return(buffer);
    }
}
