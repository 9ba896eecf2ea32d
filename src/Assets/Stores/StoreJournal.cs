using System.Globalization;

namespace Ambrix.AssetBundles;

/// <summary>
/// Two small files beside a store's table. The journal lists the slots that are being rewritten, as decimal numbers with ","
/// between them: after a crash these slots are free, all others keep their members. The marker says that the store was set
/// up; a store that has neither counts as empty. Each store has its own, so none is recovered by another one's journal.
/// </summary>
sealed class StoreJournal(string tablePath)
{
    const string WritingLockFilename = "writing.lock";
    const string WritingOKLockFilename = "writing_ok.lock";

    readonly string journal = $"{tablePath}.{WritingLockFilename}";
    readonly string marker = $"{tablePath}.{WritingOKLockFilename}";

    public bool WasInterrupted => File.Exists(journal);

    public bool IsStoreSetUp => File.Exists(marker);

    /// <summary>Names the slots before they are touched. The file appears whole or not at all.</summary>
    public void Begin(IEnumerable<PackedFileEntry> entries)
    {
        string unfinished = journal + ".new";
        File.WriteAllText(unfinished, string.Join(',', entries.Select(entry => entry.TableIdx)));
        File.Move(unfinished, journal, overwrite: true);
    }

    public void End() => File.Delete(journal);

    /// <summary>The slots that an interrupted write has named; what is no number is passed over.</summary>
    public IEnumerable<int> InterruptedSlots()
    {
        foreach (string part in File.ReadAllText(journal).Split(','))
        {
            if (int.TryParse(part, NumberStyles.None, CultureInfo.InvariantCulture, out int slot))
                yield return slot;
        }
    }

    /// <summary>Ends the recovery. The journal becomes the marker in one step, so that one of them is there at any moment.</summary>
    public void EndRecovery() => File.Move(journal, marker, overwrite: true);

    public void MarkStoreSetUp() => File.WriteAllBytes(marker, []);
}
