namespace Engine;

/// <summary>
/// Settings that are stored as an asset of their own and shared by all who refer to them. Public fields are stored, and
/// private ones that are marked.
/// </summary>
public abstract class SettingsAsset : Object
{
    /// <summary>The fields have been read; references to other assets are there.</summary>
    public virtual void OnLoad() { }

    /// <summary>The fields are about to be written.</summary>
    public virtual void OnStore() { }
}
