namespace Engine;

/// <summary>
/// Settings that are stored as an asset of their own and shared by all who refer to them. Public fields are stored, and
/// others that are marked with <see cref="StoredAttribute"/>.
/// </summary>
[ScriptApi]
public abstract class SettingsAsset : Object
{
    /// <summary>The asset has been loaded or copied: its fields are filled in, and what they refer to is there.</summary>
    [NoVAzaviz]
    public virtual void OnLoad() { }

    internal void Loaded()
    {
        try
        {
            OnLoad();
        }
        catch (Exception e)
        {
            Debug.LogException(e, this);
        }
    }
}
