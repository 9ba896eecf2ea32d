using System.Buffers;
using System.IO.Hashing;
using System.Security.Cryptography;
using Engine;
using Microsoft.Win32.SafeHandles;
using TamberEngine.Native;

namespace Ambrix.AssetBundles;

/// <summary>What tells the writable stores apart.</summary>
/// <param name="ReusesBlocks">A new member goes into a free block of exactly its size if there is one, else to the end.</param>
/// <param name="RecordsDigests">The table holds the MD5 of each member.</param>
/// <param name="NeedsMarker">A store that was not marked as set up is emptied when it is opened.</param>
readonly record struct StoreRules(bool ReusesBlocks, bool RecordsDigests, bool NeedsMarker);

/// <summary>
/// A packed store that members are added to and removed from while others are read, on any thread: a table file, and a data
/// file in which the members lie back to back.
/// <para>
/// A member that was reported as added outlives the end of the process at any moment. The rule behind it: a slot that the
/// journal names may lose its member, so a slot stands there only while nobody has been told of the member or while the
/// member is being removed. A member that replaces another therefore gets a slot and a block of its own, and the old ones
/// are freed afterwards.
/// </para>
/// <para>
/// A power cut can take the latest members along, but the store never gives out something else in their place: see
/// StoreContent.PowerCuts.cs.
/// </para>
/// <para>
/// One client at a time can change a store. While it does, others can open it too: for them it holds what it held then, and can
/// only be read. Whoever reads a member, here or there, can rely on its bytes, because a block that may be read is never written to.
/// </para>
/// <para>
/// Anybody may delete the files of an open store, as whoever clears the sandbox does. It then holds nothing any more, and begins again
/// empty as soon as something is to be added.
/// </para>
/// </summary>
public abstract partial class WritableStore : PackedStore
{
    readonly StoreRules rules;

    private protected WritableStore(string tablePath, string storePath, StoreRules rules)
        : base(tablePath, storePath) => this.rules = rules;

    public override bool CanWrite
    {
        get
        {
            try
            {
                Renew();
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

    /// <summary>The same for a file that somebody else has open and whose MD5 is known.</summary>
    [NoVAzaviz]
    public int AddFile(string name, SafeFileHandle source, string md5) => Add(name, new(source), md5);

    public override bool RemoveFile(string name)
    {
        Renew();
        lock (Gate)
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
        Content = Content.Share();
        try
        {
            Renew();
        }
        catch
        {
            DisposeImpl();
            throw;
        }
    }

    /// <summary>Opens the files, unless they are open and still there.</summary>
    void Renew()
    {
        if (!IsClosed)
            Content.Renew(OpenFiles);
    }

    /// <summary>Opens the files and brings the store into order after a crash or damage.</summary>
    void OpenFiles()
    {
        try
        {
            // Whoever has deleted the files may have done so with the whole folder.
            Directory.CreateDirectory(Path.GetDirectoryName(Content.StorePath)!);
            Content.TableFile =
                FileStreamNI.Open(TablePath, Mode.Overlap)
                ?? throw new IOException(
                    $"[TamberEngine]: Cannot open table file '{TablePath}', we need full path or apk internal path!"
                );
            Content.StoreFile =
                FileStreamNI.Open(Content.StorePath, Mode.Overlap)
                ?? throw new IOException($"[TamberEngine]: Cannot open store file '{GetStorePath()}' ");
            Content.IsWriter = Content.Users.TryBeWriter();
            if (!Content.IsWriter)
            {
                Debug.LogWarning($"[TamberEngine]: {TablePath} is in use by another client; in this one it can only be read");
                ReadMembers();
                return;
            }
            if (TableFile!.Length < StoreTable.HeaderSize)
                WriteDefaultTableHeader();
            else if (!StoreTable.TryReadHeader(TableFile, out bool isReadOnly))
                RebuildPackedFile();
            else
                Content.IsReadOnly = isReadOnly;
            Content.Entries = StoreTable.ReadEntries(TableFile, out var bad);
            if (!Content.IsReadOnly)
            {
                WriteTables([.. bad], journaled: false);
                CheckWriteLogFile();
                CheckMarker();
                CheckBlocks();
            }
            foreach (PackedFileEntry entry in Content.Entries)
            {
                if (entry.IsUsed)
                    Content.UsedEntries.TryAdd(entry.Name, entry);
                else
                    Release(entry);
            }
            Content.ProveLater();
            if (Content.FreeEntries.Keys.Any(size => size > 0))
                Content.FreeRoomLater();
        }
        catch
        {
            Content.Close();
            throw;
        }
    }

    /// <summary>
    /// Adds an open file, or none for an empty member, in place of the member of that name. Answers its size, or -1 when the
    /// copy failed.
    /// </summary>
    private protected int Add(string name, FSNIStream? source, string? md5 = null)
    {
        ArgumentException.ThrowIfNullOrEmpty(name);
        PackedFileEntry.CheckText(name);
        int size = checked((int)(source?.Length ?? 0));
        while (true)
        {
            Renew();
            CheckWritable();
            if (TryAdd(name, source, size, md5) is { } isAdded)
                return isAdded ? size : -1;
            source?.SeekFromBegin(0);
        }
    }

    /// <summary>Answers whether the copy succeeded; null when somebody has deleted the store's files meanwhile, and the member with them.</summary>
    bool? TryAdd(string name, FSNIStream? source, int size, string? md5)
    {
        PackedFileEntry entry;
        NativeFile? file;
        lock (Gate)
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
                lock (Gate)
                    if (Content.StoreFile == file)
                    {
                        var replaced = SetEntryUsed(entry);
                        isAdded = true;
                        if (replaced is not null)
                            Free(replaced);
                    }
        }
        catch (Exception) when (IsGone())
        {
            return null;
        }
        finally
        {
            lock (Gate)
                if (!isAdded && Content.StoreFile == file)
                    GiveUp(entry);
        }
        return IsGone() ? null : isAdded;

        bool IsGone()
        {
            lock (Gate)
                return Content.StoreFile != file || Content.IsDeleted;
        }
    }

    /// <summary>Removes every member that the set does not name.</summary>
    private protected void KeepOnly(IReadOnlySet<string> names)
    {
        Debug.Log("[TamberEngine]: Start PackedFile.RemoveFilesByManifest");
        Renew();
        lock (Gate)
        {
            CheckWritable();
            foreach (var entry in Content.UsedEntries.Values.Where(entry => !names.Contains(entry.Name)).ToArray())
                Free(entry);
        }
        Debug.Log("[TamberEngine]: End PackedFile.RemoveFilesByManifest");
    }

    /// <summary>Takes a slot for a member that is about to be copied in, with a block that holds it.</summary>
    private protected virtual PackedFileEntry CreateFreeTableEntry(string name, int size)
    {
        lock (Gate)
        {
            var entry = rules.ReusesBlocks ? TakeBlock(size) : null;
            if (entry is not null)
                Content.ProveRemovals();
            else
            {
                entry = TakeSlot();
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
                GiveUp(entry);
                throw;
            }
            return entry;
        }
    }

    /// <summary>Makes a complete entry the member of its name. Answers the entry that was it before, which is yet to be freed.</summary>
    private protected virtual PackedFileEntry? SetEntryUsed(PackedFileEntry entry)
    {
        lock (Gate)
        {
            entry.SetUsed();
            WriteTable(entry);
            Content.UsedEntries.Remove(entry.Name, out var replaced);
            Content.UsedEntries.Add(entry.Name, entry);
            Content.AwaitProof(entry);
            return replaced;
        }
    }

    private protected virtual void WriteTable(PackedFileEntry entry) => WriteTables([entry], journaled: true);

    private protected virtual void WriteTables(PackedFileEntry[] changed, bool journaled)
    {
        lock (Gate)
        {
            CheckWritable();
            for (int i = 0; i < changed.Length; i++)
            {
                if (journaled && i % StoreJournal.MostSlots == 0)
                    Content.Journal.Write(changed.AsSpan(i, Math.Min(changed.Length - i, StoreJournal.MostSlots)));
                StoreTable.WriteEntry(TableFile!, changed[i]);
            }
            if (journaled)
                Content.Journal.Write([]);
        }
    }

    /// <summary>Empties a table that does not start like one.</summary>
    private protected virtual void RebuildPackedFile()
    {
        Debug.LogWarning($"[TamberEngine]: {TablePath} is no packed file, it starts again empty");
        WriteDefaultTableHeader();
    }

    /// <summary>Frees the slots that an interrupted write has named.</summary>
    private protected virtual void CheckWriteLogFile()
    {
        PackedFileEntry[] interrupted =
        [
            .. Content
                .Journal.ReadInterrupted()
                .Where(slot => slot < Content.Entries.Count)
                .Select(slot => Content.Entries[slot]),
        ];
        if (interrupted.Length > 0)
            Debug.LogWarning("[TamberEngine]: Packed file writing lock file exists, clear used flag");
        foreach (PackedFileEntry entry in interrupted)
            entry.SetFree();
        WriteTables(interrupted, journaled: false);
        Content.Journal.EndRecovery();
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

    /// <summary>Makes the table an empty one.</summary>
    private protected virtual void WriteDefaultTableHeader()
    {
        CheckWritable();
        TableFile!.Length = 0;
        StoreTable.WriteHeader(TableFile);
    }

    /// <summary>Makes room at the end of the data file and answers its new size.</summary>
    private protected virtual long ExpendStoreFile(int n)
    {
        lock (Gate)
            return Content.StoreFile!.Length += n;
    }

    void CheckMarker()
    {
        if (Content.Journal.IsStoreSetUp)
            return;
        if (rules.NeedsMarker)
        {
            if (Content.Entries.Count(entry => entry.IsUsed) is > 0 and var members)
                Debug.LogWarning($"[TamberEngine]: {TablePath} was never set up to its end; its {members} members are dropped");
            WriteDefaultTableHeader();
            Content.Entries.Clear();
        }
        Content.Journal.MarkStoreSetUp();
    }

    /// <summary>Copies a member into its block, which nobody else knows of yet.</summary>
    bool TryCopy(FSNIStream? source, NativeFile file, PackedFileEntry entry, string? md5)
    {
        using var digest = rules.RecordsDigests && md5 is null ? IncrementalHash.CreateHash(HashAlgorithmName.MD5) : null;
        var checksum = new Crc32();
        byte[] buffer = ArrayPool<byte>.Shared.Rent(CopyBufferSize);
        try
        {
            for (int done = 0; done < entry.FileSize; )
            {
                int read = source!.Read(buffer, 0, Math.Min(buffer.Length, entry.FileSize - done));
                if (read <= 0)
                    return false;
                file.WriteAt(entry.BlockOffset + done, buffer.AsSpan(0, read));
                digest?.AppendData(buffer, 0, read);
                checksum.Append(buffer.AsSpan(0, read));
                done += read;
            }
        }
        finally
        {
            ArrayPool<byte>.Shared.Return(buffer);
        }
        if (rules.RecordsDigests)
            entry.Md5 = md5 ?? Convert.ToHexStringLower(digest!.GetHashAndReset());
        entry.Checksum = checksum.GetCurrentHashAsUInt32();
        return true;
    }

    /// <summary>
    /// Makes a member's slot a free one. Its bytes stay until the block is used again. No journal names the slot, which is written whole
    /// or not at all: a removal works on a full disk, too, and where it fails, the member is still there.
    /// </summary>
    void Free(PackedFileEntry member)
    {
        WriteTables([member.AsFree()], journaled: false);
        if (Content.UsedEntries.GetValueOrDefault(member.Name) == member)
            Content.UsedEntries.Remove(member.Name);
        member.SetFree();
        StoreContent.CountLoss();
        Content.HasUnprovenRemovals = true;
        Release(member);
        Content.FreeRoomLater();
    }
}
