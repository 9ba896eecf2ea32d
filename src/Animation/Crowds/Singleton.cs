using Engine;

namespace VoskPallad.Internal;

/// <summary>
/// The base class of components that have a single instance. On first use, the instance is found among the active objects or
/// created. An instance that was created in this way is kept when scenes change.
/// </summary>
public abstract class Singleton<T> : Component
    where T : Singleton<T>
{
    static T? instance;

    public static T Instance
    {
        get
        {
            if (!instance.Exists())
                instance = SceneObject.FindComponent<T>() ?? CreateInstance();
            return instance;
        }
    }

    /// <summary>Gets whether the instance exists. Unlike <see cref="Instance"/>, the property never creates it.</summary>
    public static bool HasInstance => instance.Exists();

    static T CreateInstance()
    {
        var container = new SceneObject("(singleton) " + typeof(T).FullName);
        DontDestroyOnLoad(container);
        return container.AddComponent<T>();
    }
}
