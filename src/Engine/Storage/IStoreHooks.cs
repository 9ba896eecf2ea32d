namespace Engine;

/// <summary>
/// Implemented by components, assets and records that convert their stored fields to another form, for example two lists to a
/// dictionary. The methods are also called when an object is copied.
/// </summary>
public interface IStoreHooks
{
    /// <summary>
    /// Called before the stored fields are read from the object, or before some of them are loaded from a file. The method must
    /// update the stored fields.
    /// </summary>
    void BeforeStoring();

    /// <summary>
    /// Called when the stored fields have been set. The fields of objects that they refer to may not be set yet.
    /// </summary>
    void AfterLoading();
}
