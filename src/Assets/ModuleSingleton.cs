using Engine;

namespace Ambrix.AssetBundles;

/// <summary>Base of modules that exist once: the first one made is the instance, a second one is refused.</summary>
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

    /// <summary>The module; null, with a line in the log, before it was made.</summary>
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
