using Engine;

namespace Ambrix.AssetBundles;

/// <summary>
/// The base class for modules with a single instance. The constructor throws an exception if there is already an instance.
/// </summary>
public abstract class ModuleSingleton<T>
    where T : ModuleSingleton<T>
{
    static T? instance;

    protected ModuleSingleton()
    {
        if (instance is not null)
            throw new InvalidOperationException($"{typeof(T).Name} instance already created.");
        instance = (T)this;
    }

    /// <summary>Gets the module. Logs an error and returns null if it was not created yet.</summary>
    public static T? Instance
    {
        get
        {
            if (instance is null)
                Debug.LogError($"{typeof(T).Name} is not create.");
            return instance;
        }
    }
}
