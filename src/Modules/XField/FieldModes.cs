namespace Modules.XField;

/// <summary>
/// Combines the modes of a field in one number: a <see cref="SyncMode"/> and a <see cref="PersistentMode"/>. The tracked modes of
/// the two also represent the kinds of changes: those for other clients and those for the database.
/// </summary>
static class FieldModes
{
    const int SyncMask = SyncMode.None | SyncMode.Init | SyncMode.Tracked;
    const int PersistentMask = PersistentMode.None | PersistentMode.Tracked;

    public const int BothKinds = SyncMode.Tracked | PersistentMode.Tracked;

    /// <summary>The modes of a container without a parent.</summary>
    public const int All = SyncMode.Init | BothKinds;

    public static int Combine(int sync, int persistent) =>
        (sync < SyncMode.Init ? SyncMode.None : sync) | (persistent <= 0 ? PersistentMode.None : persistent);

    /// <summary>Returns the kinds of changes that are recorded for a field.</summary>
    public static int GetChangeKinds(int modes) =>
        ((modes & SyncMode.Tracked) != 0 ? SyncMode.Tracked : 0)
        | ((modes & PersistentMode.Tracked) != 0 ? PersistentMode.Tracked : 0);

    /// <summary>
    /// Returns the modes of an element. Modes that the element does not define are inherited from its container.
    /// </summary>
    public static int Inherit(int element, int container) =>
        ((element & SyncMask) == SyncMode.None ? container & SyncMask : element & SyncMask)
        | ((element & PersistentMask) == PersistentMode.None ? container & PersistentMask : element & PersistentMask);
}
