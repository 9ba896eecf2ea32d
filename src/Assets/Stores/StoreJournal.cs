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
    public const int MaxEntries = Length / 11;

    readonly string journalPath = $"{tablePath}.{WritingLockFilename}";
    readonly string markerPath = $"{tablePath}.{WritingOKLockFilename}";
    SafeFileHandle? file;

    /// <summary>
    /// Gets whether the store was initialized. Earlier versions had one marker for all stores of a folder, and a crash could
    /// leave a journal instead of the marker.
    /// </summary>
    public bool IsStoreInitialized =>
        File.Exists(markerPath)
        || File.Exists(GetSharedPath(WritingOKLockFilename))
        || File.Exists(GetSharedPath(WritingLockFilename));

    /// <summary>Writes the indices of entries that are about to change, and replaces the previous ones.</summary>
    public void Write(ReadOnlySpan<PackedFileEntry> entries)
    {
        Span<byte> text = stackalloc byte[Length];
        text.Fill((byte)' ');
        int position = 0;
        foreach (PackedFileEntry entry in entries)
        {
            entry.TableIdx.TryFormat(text[position..], out int digitCount, default, CultureInfo.InvariantCulture);
            position += digitCount;
            text[position++] = (byte)',';
        }
        file ??= File.OpenHandle(journalPath, FileMode.Create, FileAccess.Write, FileShare.ReadWrite | FileShare.Delete);
        RandomAccess.Write(file, text, 0);
    }

    /// <summary>Returns the indices of the entries whose write was interrupted. Invalid numbers are skipped.</summary>
    public List<int> ReadInterrupted()
    {
        var indices = new List<int>();
        if (!File.Exists(journalPath))
            return indices;
        foreach (string number in File.ReadAllText(journalPath).Split(','))
        {
            if (int.TryParse(number, NumberStyles.None, CultureInfo.InvariantCulture, out int index))
                indices.Add(index);
        }
        return indices;
    }

    /// <summary>
    /// Completes the recovery. The journal is renamed to the marker, so that one of the two files always exists.
    /// </summary>
    public void CompleteRecovery()
    {
        if (File.Exists(journalPath))
            File.Move(journalPath, markerPath, overwrite: true);
    }

    public void MarkStoreInitialized() => File.WriteAllBytes(markerPath, []);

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
            File.Delete(journalPath);
    }

    string GetSharedPath(string name) => Path.Combine(Path.GetDirectoryName(tablePath)!, name);
}
