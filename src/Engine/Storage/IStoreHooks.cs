namespace Engine;

/// <summary>
/// For components, assets and records whose stored fields are not the form that they work with: a map, say, that is
/// stored as two lists. Copying an object goes the same way as storing and loading it.
/// </summary>
public interface IStoreHooks
{
    /// <summary>
    /// The stored fields are about to be read from the object, or those filled in that a file names: bring them up to date.
    /// </summary>
    void BeforeStoring();

    /// <summary>The stored fields are filled in. Objects that they refer to may not be filled in yet.</summary>
    void AfterLoading();
}
