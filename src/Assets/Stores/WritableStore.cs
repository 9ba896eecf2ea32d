using System.Buffers;
using System.IO.Hashing;
using System.Security.Cryptography;
using Engine;
using Microsoft.Win32.SafeHandles;
using TamberEngine.Native;

namespace Ambrix.AssetBundles;

/// <summary>The options in which the types of writable stores differ.</summary>
/// <param name="ReusesBlocks">
/// Whether a new member is written to a free block of exactly its size, if there is one, and not always to the end of the file.
/// </param>
/// <param name="RecordsDigests">Whether the table contains the MD5 of each member.</param>
/// <param name="NeedsMarker">Whether a store that was not completely initialized is emptied when it is opened.</param>
readonly record struct StoreOptions(bool ReusesBlocks, bool RecordsDigests, bool NeedsMarker);

/// <summary>
/// The base class for stores that can be changed. Members can be added and removed on any thread while others are read. A store
/// has a table file and a data file with the contents of the members.
/// <para>
/// A member that was reported as added is not lost if the process ends, at any time. After a crash, the entries in the journal
/// lose their members. The journal therefore contains an entry only before its member is reported as added. A member that
/// replaces another one gets a separate entry and block. The old ones are freed afterwards.
/// </para>
/// <para>
/// A power cut can remove the latest members, but the store never returns other data in their place. See
/// SharedStore.Durability.cs.
/// </para>
/// <para>
/// Only one client at a time can change a store. Other clients can open it at the same time, but only for reading, and with the
/// members that existed when they opened it. The bytes of a member do not change while it is being read, because blocks that may
/// be read are never overwritten.
/// </para>
/// <para>
/// The files of an open store can be deleted at any time, for example when the sandbox is cleared. The store is then empty, and
/// is created again when the next member is added.
/// </para>
/// </summary>
public abstract partial class WritableStore : PackedStore
{
    readonly StoreOptions options;

    private protected WritableStore(string tablePath, string storePath, StoreOptions options)
        : base(tablePath, storePath) => this.options = options;

    public override bool CanWrite
    {
        get
        {
            try
            {
                ReopenIfNeeded();
            }
            catch (IOException)
            {
                return false;
            }
            return TableFile is not null && Content is { IsWriter: true, IsReadOnly: false };
        }
    }

    public override int AddFile(string name, string readFullPath)
    {
        using var source = FSNIStream.OpenFileRead(readFullPath);
        return Add(name, source);
    }

    /// <summary>Adds a file that the caller has open and whose MD5 is known.</summary>
    [NoVAzaviz]
    public int AddFile(string name, SafeFileHandle source, string md5) => Add(name, new(source), md5);

    public override bool RemoveFile(string name)
    {
        ReopenIfNeeded();
        lock (SyncRoot)
        {
            CheckWritable();
            if (Find(name) is not { } entry)
            {
                Debug.LogError($"[TamberEngine]: Cannot find {name} in packed file");
                return false;
            }
            Free(entry);
            return true;
        }
    }

    private protected void Open()
    {
        Content = Content.GetShared();
        try
        {
            ReopenIfNeeded();
        }
        catch
        {
            DisposeImpl();
            throw;
        }
    }

    /// <summary>Opens the files unless they are open and still exist.</summary>
    void ReopenIfNeeded()
    {
        if (!IsClosed)
            Content.Reopen(OpenFiles);
    }

    /// <summary>Opens the files and repairs the store after a crash or damage.</summary>
    void OpenFiles()
    {
        try
        {
            // The entire folder of the files may have been deleted.
            Directory.CreateDirectory(Path.GetDirectoryName(Content.StorePath)!);
            Content.TableFile =
                FileStreamNI.Open(TablePath, Mode.Overlap)
                ?? throw new IOException(
                    $"[TamberEngine]: Cannot open table file '{TablePath}', we need full path or apk internal path!"
                );
            Content.StoreFile =
                FileStreamNI.Open(Content.StorePath, Mode.Overlap)
                ?? throw new IOException($"[TamberEngine]: Cannot open store file '{GetStorePath()}' ");
            Content.IsWriter = Content.Users.TryLockForWriting();
            if (!Content.IsWriter)
            {
                Debug.LogWarning($"[TamberEngine]: {TablePath} is in use by another client and was opened as read-only");
                ReadMembers();
                return;
            }
            if (TableFile!.Length < StoreTable.HeaderSize)
                WriteDefaultTableHeader();
            else if (!StoreTable.TryReadHeader(TableFile, out bool isReadOnly))
                RebuildPackedFile();
            else
                Content.IsReadOnly = isReadOnly;
            Content.Entries = StoreTable.ReadEntries(TableFile, out var invalidEntries);
            if (!Content.IsReadOnly)
            {
                WriteTables([.. invalidEntries], journaled: false);
                CheckWriteLogFile();
                CheckMarker();
                CheckBlocks();
            }
            foreach (PackedFileEntry entry in Content.Entries)
            {
                if (entry.IsUsed)
                    Content.UsedEntries.TryAdd(entry.Name, entry);
                else
                    AddFreeEntry(entry);
            }
            Content.FlushInBackground();
            if (Content.FreeEntries.Keys.Any(size => size > 0))
                Content.ReleaseSpaceInBackground();
        }
        catch
        {
            Content.Close();
            throw;
        }
    }

    /// <summary>
    /// Adds an open file, or an empty member if <paramref name="source"/> is null, and replaces a member with the same name.
    /// Returns the size of the file, or -1 if the copy failed.
    /// </summary>
    private protected int Add(string name, FSNIStream? source, string? md5 = null)
    {
        ArgumentException.ThrowIfNullOrEmpty(name);
        PackedFileEntry.CheckText(name);
        int size = checked((int)(source?.Length ?? 0));
        while (true)
        {
            ReopenIfNeeded();
            CheckWritable();
            if (TryAdd(name, source, size, md5) is { } isAdded)
                return isAdded ? size : -1;
            source?.SeekFromBegin(0);
        }
    }

    /// <summary>
    /// Tries to add a member. Returns whether the copy succeeded, or null if the files of the store were deleted in the meantime.
    /// </summary>
    bool? TryAdd(string name, FSNIStream? source, int size, string? md5)
    {
        PackedFileEntry entry;
        NativeFile? file;
        lock (SyncRoot)
        {
            file = Content.StoreFile;
            if (file is null)
                return null;
            entry = CreateFreeTableEntry(name, size);
        }
        bool isAdded = false;
        try
        {
            if (TryCopy(source, file, entry, md5))
                lock (SyncRoot)
                    if (Content.StoreFile == file)
                    {
                        var previous = SetEntryUsed(entry);
                        isAdded = true;
                        if (previous is not null)
                            Free(previous);
                    }
        }
        catch (Exception) when (IsFileReplaced())
        {
            return null;
        }
        finally
        {
            lock (SyncRoot)
                if (!isAdded && Content.StoreFile == file)
                    CancelAddition(entry);
        }
        return IsFileReplaced() ? null : isAdded;

        bool IsFileReplaced()
        {
            lock (SyncRoot)
                return Content.StoreFile != file || Content.IsDeleted;
        }
    }

    /// <summary>Removes all members whose names are not in the set.</summary>
    private protected void RemoveAllExcept(IReadOnlySet<string> names)
    {
        Debug.Log("[TamberEngine]: Start PackedFile.RemoveFilesByManifest");
        ReopenIfNeeded();
        lock (SyncRoot)
        {
            CheckWritable();
            foreach (var entry in Content.UsedEntries.Values.Where(entry => !names.Contains(entry.Name)).ToArray())
                Free(entry);
        }
        Debug.Log("[TamberEngine]: End PackedFile.RemoveFilesByManifest");
    }

    /// <summary>Reserves an entry and a block for a member that is about to be copied.</summary>
    private protected virtual PackedFileEntry CreateFreeTableEntry(string name, int size)
    {
        lock (SyncRoot)
        {
            var entry = options.ReusesBlocks ? TakeFreeBlock(size) : null;
            if (entry is not null)
                Content.FlushRemovals();
            else
            {
                entry = TakeEmptyEntry();
                entry.BlockOffset = ExpendStoreFile(size) - size;
                entry.BlockSize = size;
            }
            entry.FileSize = size;
            entry.Name = name;
            entry.Md5 = "";
            entry.SetWriting();
            try
            {
                WriteTable(entry);
            }
            catch
            {
                CancelAddition(entry);
                throw;
            }
            return entry;
        }
    }

    /// <summary>
    /// Makes the member of a complete entry available under its name. Returns the entry that previously had this name, which the
    /// caller must free, or null.
    /// </summary>
    private protected virtual PackedFileEntry? SetEntryUsed(PackedFileEntry entry)
    {
        lock (SyncRoot)
        {
            entry.SetUsed();
            WriteTable(entry);
            Content.UsedEntries.Remove(entry.Name, out var previous);
            Content.UsedEntries.Add(entry.Name, entry);
            Content.AddUnflushed(entry);
            return previous;
        }
    }

    private protected virtual void WriteTable(PackedFileEntry entry) => WriteTables([entry], journaled: true);

    private protected virtual void WriteTables(PackedFileEntry[] entries, bool journaled)
    {
        lock (SyncRoot)
        {
            CheckWritable();
            for (int i = 0; i < entries.Length; i++)
            {
                if (journaled && i % StoreJournal.MaxEntries == 0)
                    Content.Journal.Write(entries.AsSpan(i, Math.Min(entries.Length - i, StoreJournal.MaxEntries)));
                StoreTable.WriteEntry(TableFile!, entries[i]);
            }
            if (journaled)
                Content.Journal.Write([]);
        }
    }

    /// <summary>Resets a table without a valid header.</summary>
    private protected virtual void RebuildPackedFile()
    {
        Debug.LogWarning($"[TamberEngine]: {TablePath} is not a packed file and was reset");
        WriteDefaultTableHeader();
    }

    /// <summary>Frees the entries whose write was interrupted.</summary>
    private protected virtual void CheckWriteLogFile()
    {
        PackedFileEntry[] interruptedEntries =
        [
            .. Content
                .Journal.ReadInterrupted()
                .Where(index => index < Content.Entries.Count)
                .Select(index => Content.Entries[index]),
        ];
        if (interruptedEntries.Length > 0)
            Debug.LogWarning("[TamberEngine]: Packed file writing lock file exists, clear used flag");
        foreach (PackedFileEntry entry in interruptedEntries)
            entry.SetFree();
        WriteTables(interruptedEntries, journaled: false);
        Content.Journal.CompleteRecovery();
    }

    private protected virtual void CheckWritable()
    {
        if (TableFile is null)
            throw new ObjectDisposedException(null, $"[TamberEngine]: packed file {TablePath} has been closed");
        if (!Content.IsWriter)
            throw new InvalidOperationException($"[TamberEngine]: packed file {TablePath} is in use by another client");
        if (Content.IsReadOnly)
            throw new InvalidOperationException($"[TamberEngine]: packed file {TablePath} is read-only");
    }

    /// <summary>Resets the table to an empty one.</summary>
    private protected virtual void WriteDefaultTableHeader()
    {
        CheckWritable();
        TableFile!.Length = 0;
        StoreTable.WriteHeader(TableFile);
    }

    /// <summary>Extends the data file by a number of bytes and returns its new size.</summary>
    private protected virtual long ExpendStoreFile(int n)
    {
        lock (SyncRoot)
            return Content.StoreFile!.Length += n;
    }

    void CheckMarker()
    {
        if (Content.Journal.IsStoreInitialized)
            return;
        if (options.NeedsMarker)
        {
            if (Content.Entries.Count(entry => entry.IsUsed) is > 0 and var memberCount)
                Debug.LogWarning(
                    $"[TamberEngine]: {TablePath} was not completely initialized. Its {memberCount} members were removed"
                );
            WriteDefaultTableHeader();
            Content.Entries.Clear();
        }
        Content.Journal.MarkStoreInitialized();
    }

    /// <summary>
    /// Copies a member into its block, which no other thread uses yet. Returns false if the source ends too early.
    /// </summary>
    bool TryCopy(FSNIStream? source, NativeFile file, PackedFileEntry entry, string? md5)
    {
        using var digest = options.RecordsDigests && md5 is null ? IncrementalHash.CreateHash(HashAlgorithmName.MD5) : null;
        var checksum = new Crc32();
        byte[] buffer = ArrayPool<byte>.Shared.Rent(CopyBufferSize);
        try
        {
            for (int position = 0; position < entry.FileSize; )
            {
                int count = source!.Read(buffer, 0, Math.Min(buffer.Length, entry.FileSize - position));
                if (count <= 0)
                    return false;
                file.WriteAt(entry.BlockOffset + position, buffer.AsSpan(0, count));
                digest?.AppendData(buffer, 0, count);
                checksum.Append(buffer.AsSpan(0, count));
                position += count;
            }
        }
        finally
        {
            ArrayPool<byte>.Shared.Return(buffer);
        }
        if (options.RecordsDigests)
            entry.Md5 = md5 ?? Convert.ToHexStringLower(digest!.GetHashAndReset());
        entry.Checksum = checksum.GetCurrentHashAsUInt32();
        return true;
    }

    /// <summary>
    /// Frees the entry of a member. Its bytes stay until the block is reused or its disk space is released. The journal is not
    /// used, because an entry is written completely or not at all. A member can thus be removed even if the disk is full, and
    /// if the removal fails, the member still exists.
    /// </summary>
    void Free(PackedFileEntry member)
    {
        WriteTables([member.CreateFreeCopy()], journaled: false);
        if (Content.UsedEntries.GetValueOrDefault(member.Name) == member)
            Content.UsedEntries.Remove(member.Name);
        member.SetFree();
        SharedStore.IncrementLossCount();
        Content.HasUnflushedRemovals = true;
        AddFreeEntry(member);
        Content.ReleaseSpaceInBackground();
    }
}
