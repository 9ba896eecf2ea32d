using System.Buffers;
using System.Diagnostics.CodeAnalysis;
using System.IO.Hashing;
using TamberEngine.Native;

namespace Ambrix.AssetBundles;

/// <summary>
/// What all packed stores have in common: a table that says where each member lies, a data file with the members back to
/// back, and the questions about them, which any thread may ask.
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
        Content = new(FileStreamNI.FullPath(tablePath), FileStreamNI.FullPath(storePath));
    }

    /// <summary>The size of the table file; 0 when the store is closed.</summary>
    public long TableFileSize
    {
        get
        {
            lock (Gate)
                return TableFile?.Length ?? 0;
        }
    }

    /// <summary>False for a store that can only be read, also while another client can change it, and for a closed store.</summary>
    public virtual bool CanWrite => false;

    private protected string TablePath { get; }

    private protected StoreContent Content { get; set; }

    /// <inheritdoc cref="StoreContent.Gate"/>
    private protected Lock Gate => Content.Gate;

    /// <summary>Null when the store is closed.</summary>
    private protected NativeFile? TableFile => isClosed ? null : Content.TableFile;

    /// <summary>Nobody will use this object any more. Others of the same store may be open.</summary>
    private protected bool IsClosed => isClosed;

    public override string GetStorePath() => storePath;

    public override long TryGetFileOffset(string name) => TryGetFileOffset(name, out long offset) ? offset : -1;

    public override bool TryGetFileOffset(string name, out long offset)
    {
        lock (Gate)
        {
            var entry = Find(name);
            offset = entry?.BlockOffset ?? 0;
            return entry is not null;
        }
    }

    public override bool Contains(string name)
    {
        ArgumentException.ThrowIfNullOrEmpty(name);
        lock (Gate)
            return Find(name) is not null;
    }

    public override string TryGetFileMd5(string name)
    {
        lock (Gate)
            return Find(name)?.Md5 ?? "";
    }

    public override byte[]? TryReadFile(string name)
    {
        byte[]? bytes = null;
        return TryReadFile(name, ref bytes, out _) ? bytes : null;
    }

    /// <summary>
    /// Reads a member into the buffer, which is replaced when it is missing or too short. Unknown and empty members answer
    /// false.
    /// </summary>
    public bool TryReadFile(string name, [NotNullWhen(true)] ref byte[]? buffer, out int length)
    {
        lock (Gate)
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
    /// The member of a name, for whoever has the <see cref="Gate"/>. When somebody has deleted the files, perhaps another client, all
    /// members have gone with them.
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

    /// <summary>Takes over the members of an open store that is only read. The answer is the number of those that are not whole.</summary>
    private protected int ReadMembers()
    {
        Content.Users.BeReader();
        if (!StoreTable.TryReadHeader(TableFile!, out bool isReadOnly))
            return 0;
        Content.IsReadOnly = isReadOnly;
        long end = (isReadOnly ? TableFile! : Content.StoreFile!).Length;
        int damaged = 0;
        foreach (var entry in StoreTable.ReadEntries(TableFile!, out _).Where(entry => entry.IsUsed))
        {
            if (entry.BlockEnd <= end && IsIntact(entry))
                Content.UsedEntries.TryAdd(entry.Name, entry);
            else
                damaged++;
        }
        return damaged;
    }

    /// <summary>Whether the member is proven or its bytes are there all the same.</summary>
    private protected bool IsIntact(PackedFileEntry entry)
    {
        if (!entry.IsUnproven)
            return true;
        var checksum = new Crc32();
        Read(entry, checksum.Append);
        return entry.Fits(checksum.GetCurrentHashAsUInt32());
    }

    /// <summary>Reads a member's bytes piece by piece, as far as they are there.</summary>
    private protected void Read(PackedFileEntry entry, Action<ReadOnlySpan<byte>> take)
    {
        byte[] buffer = ArrayPool<byte>.Shared.Rent(CopyBufferSize);
        for (int done = 0; done < entry.FileSize; )
        {
            int read = Content.StoreFile!.ReadAt(
                entry.BlockOffset + done,
                buffer.AsSpan(0, Math.Min(buffer.Length, entry.FileSize - done))
            );
            if (read == 0)
                break;
            take(buffer.AsSpan(0, read));
            done += read;
        }
        ArrayPool<byte>.Shared.Return(buffer);
    }
}
