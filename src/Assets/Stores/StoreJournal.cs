using System.Globalization;
using Microsoft.Win32.SafeHandles;

namespace Ambrix.AssetBundles;

/// <summary>
/// Two small files beside a store's table. The journal lists the slots that are being rewritten, as decimal numbers with ","
/// between them, and blanks otherwise: after a crash these slots are free, all others keep their members. The marker says
/// that the store was set up. Each store has its own, so none is recovered by another one's journal.
/// <para>
/// The journal is rewritten in place, because making and deleting a file for each slot would take a hundred times as long.
/// Its length is what one write puts into a file whole or not at all, whenever the process ends.
/// </para>
/// </summary>
sealed class StoreJournal(string tablePath)
{
    const string WritingLockFilename = "writing.lock";
    const string WritingOKLockFilename = "writing_ok.lock";
    const int Length = 4096;

    /// <summary>How many slots can be named at a time: each takes up to ten digits and a ",".</summary>
    public const int MostSlots = Length / 11;

    readonly string journal = $"{tablePath}.{WritingLockFilename}";
    readonly string marker = $"{tablePath}.{WritingOKLockFilename}";
    SafeFileHandle? file;

    /// <summary>Earlier versions had one marker for all stores of a folder, and a crash could leave the journal in its place.</summary>
    public bool IsStoreSetUp =>
        File.Exists(marker) || File.Exists(InFolder(WritingOKLockFilename)) || File.Exists(InFolder(WritingLockFilename));

    /// <summary>Names slots before they are touched, in place of those named before.</summary>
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

    /// <summary>The slots that an interrupted write has named; what is no number is passed over.</summary>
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
    /// Ends the recovery. A journal becomes the marker in one step, so that one of the two is there at any moment.
    /// </summary>
    public void EndRecovery()
    {
        if (File.Exists(journal))
            File.Move(journal, marker, overwrite: true);
    }

    public void MarkStoreSetUp() => File.WriteAllBytes(marker, []);

    /// <param name="isDeleted">The file is gone, and another client may have one of its name.</param>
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
