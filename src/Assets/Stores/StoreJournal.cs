using System.Globalization;
using Microsoft.Win32.SafeHandles;

namespace Ambrix.AssetBundles;

/// <summary>
/// Manages two small files next to the table of a store. The journal contains the indices of the entries that are being written,
/// separated by commas, and otherwise blanks. After a crash, these entries become free, and all others keep their members. The
/// marker shows that the store was initialized. Each store has its own files, so that it is never recovered with the journal of
/// another store.
/// <para>
/// The journal is overwritten in place, because creating and deleting a file for each entry would take a hundred times as long.
/// It is small enough to be written completely or not at all, even if the process is killed.
/// </para>
/// </summary>
sealed class StoreJournal(string tablePath)
{
    const string WritingLockFilename = "writing.lock";
    const string WritingOKLockFilename = "writing_ok.lock";
    const int Length = 4096;

    /// <summary>The maximum number of entries in the journal. Each takes up to ten digits and a comma.</summary>
    public const int MostSlots = Length / 11;

    readonly string journal = $"{tablePath}.{WritingLockFilename}";
    readonly string marker = $"{tablePath}.{WritingOKLockFilename}";
    SafeFileHandle? file;

    /// <summary>
    /// Gets whether the store was initialized. Earlier versions had one marker for all stores of a folder, and a crash could
    /// leave a journal instead of the marker.
    /// </summary>
    public bool IsStoreSetUp =>
        File.Exists(marker) || File.Exists(InFolder(WritingOKLockFilename)) || File.Exists(InFolder(WritingLockFilename));

    /// <summary>Writes the indices of entries that are about to change, and replaces the previous ones.</summary>
    public void Write(ReadOnlySpan<PackedFileEntry> entries)
    {
        Span<byte> text = stackalloc byte[Length];
        text.Fill((byte)' ');
        int at = 0;
        foreach (PackedFileEntry entry in entries)
        {
            entry.TableIdx.TryFormat(text[at..], out int digits, default, CultureInfo.InvariantCulture);
            at += digits;
            text[at++] = (byte)',';
        }
        file ??= File.OpenHandle(journal, FileMode.Create, FileAccess.Write, FileShare.ReadWrite | FileShare.Delete);
        RandomAccess.Write(file, text, 0);
    }

    /// <summary>Returns the indices of the entries whose write was interrupted. Invalid numbers are skipped.</summary>
    public List<int> ReadInterrupted()
    {
        var slots = new List<int>();
        if (!File.Exists(journal))
            return slots;
        foreach (string part in File.ReadAllText(journal).Split(','))
        {
            if (int.TryParse(part, NumberStyles.None, CultureInfo.InvariantCulture, out int slot))
                slots.Add(slot);
        }
        return slots;
    }

    /// <summary>
    /// Completes the recovery. The journal is renamed to the marker, so that one of the two files always exists.
    /// </summary>
    public void EndRecovery()
    {
        if (File.Exists(journal))
            File.Move(journal, marker, overwrite: true);
    }

    public void MarkStoreSetUp() => File.WriteAllBytes(marker, []);

    /// <param name="isDeleted">
    /// Whether the journal was deleted. Another client may have created a new one with the same name.
    /// </param>
    public void Close(bool isDeleted)
    {
        if (file is null)
            return;
        file.Dispose();
        file = null;
        if (!isDeleted)
            File.Delete(journal);
    }

    string InFolder(string name) => Path.Combine(Path.GetDirectoryName(tablePath)!, name);
}
