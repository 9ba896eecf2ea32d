namespace Engine;

/// <summary>
/// The base class of components that have a single instance. On first use, the instance is found among the active objects or
/// created below the object "Boot". It is kept when scenes change, unless it was found below another object.
/// </summary>
public abstract class MonoSingleton<T> : Component
    where T : MonoSingleton<T>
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

    /// <summary>Called when the component has been created.</summary>
    public virtual void Init() { }

    /// <summary>
    /// Called by <see cref="DestroySelf"/>. Subclasses override the method to clean up. The base method destroys the singleton
    /// with its scene object.
    /// </summary>
    public virtual void Dispose() => DestroyInstance();

    /// <summary>
    /// Destroys the singleton with its scene object. The next use of <see cref="Instance"/> creates a new one.
    /// </summary>
    public void DestroySelf()
    {
        if (!this.Exists())
            return;
        Dispose();
        DestroyInstance();
    }

    public override void OnCreate()
    {
        if (!instance.Exists())
            instance = (T)this;
        DontDestroyOnLoad(this);
        Init();
    }

    static T CreateInstance()
    {
        T newInstance = new SceneObject(typeof(T).Name).AddComponent<T>();
        // Only search the root objects: the boot of a character may have the same name.
        SceneObject boot =
            SceneManager
                .AllScenes.SelectMany(scene => scene.GetRootObjects())
                .FirstOrDefault(root => root is { name: "Boot", activeSelf: true })
            ?? new SceneObject("Boot");
        // The first scene contains an object "Boot", which would otherwise be destroyed with the scene.
        DontDestroyOnLoad(boot);
        newInstance.transform.SetParent(boot.transform);
        return newInstance;
    }

    void DestroyInstance()
    {
        if (instance == this)
            instance = null;
        Destroy(sceneObject);
    }
}
