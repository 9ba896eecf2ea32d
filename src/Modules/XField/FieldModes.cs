namespace Modules.XField;

/// <summary>
/// The modes of a field in one number: one of <see cref="SyncMode"/> and one of <see cref="PersistentMode"/>. A kind of changes
/// is named by its tracked modes.
/// </summary>
static class FieldModes
{
    const int SyncPart = SyncMode.None | SyncMode.Init | SyncMode.Tracked;
    const int PersistentPart = PersistentMode.None | PersistentMode.Tracked;

    public const int BothKinds = SyncMode.Tracked | PersistentMode.Tracked;

    /// <summary>Those of a container that is not part of another.</summary>
    public const int All = SyncMode.Init | BothKinds;

    public static int Of(int sync, int persistent) =>
        (sync < SyncMode.Init ? SyncMode.None : sync) | (persistent <= 0 ? PersistentMode.None : persistent);

    /// <summary>The kinds of changes that are remembered of a field.</summary>
    public static int Kinds(int modes) =>
        ((modes & SyncMode.Tracked) != 0 ? SyncMode.Tracked : 0)
        | ((modes & PersistentMode.Tracked) != 0 ? PersistentMode.Tracked : 0);

    /// <summary>The modes of an element, which follows its container where it has none of its own.</summary>
    public static int Inherit(int element, int container) =>
        ((element & SyncPart) == SyncMode.None ? container & SyncPart : element & SyncPart)
        | ((element & PersistentPart) == PersistentMode.None ? container & PersistentPart : element & PersistentPart);
}
