using Engine;

namespace VoskPallad.Internal;

/// <summary>
/// A component of which there is one. It is found in the loaded scenes, or made when it is first asked for, and stays when scenes
/// change.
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
                instance = SceneObject.FindComponent<T>() ?? Make();
            return instance;
        }
    }

    /// <summary>True while there is one; asking makes none.</summary>
    public static bool HasInstance => instance.Exists();

    static T Make()
    {
        var made = new SceneObject("(singleton) " + typeof(T).FullName);
        DontDestroyOnLoad(made);
        return made.AddComponent<T>();
    }
}
