namespace Engine;

/// <summary>
/// The base class of settings that are stored in a separate asset file and shared by all objects that refer to them. The file
/// contains the public fields and those with <see cref="StoredAttribute"/>.
/// </summary>
[ScriptApi]
public abstract class SettingsAsset : Object
{
    /// <summary>
    /// Called when the asset has been loaded or copied. All fields are set, and the objects that they refer to are loaded.
    /// </summary>
    [NoVAzaviz]
    public virtual void OnLoad() { }

    internal void InvokeOnLoad()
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
