namespace Engine;

/// <summary>
/// A component of which there is one. It is found in the loaded scenes, or made when it is first asked for, below the
/// object "Boot", and stays when scenes change.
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
                instance = SceneObject.FindComponent<T>() ?? Make();
            return instance;
        }
    }

    /// <summary>The component has been created.</summary>
    public virtual void Init() { }

    /// <summary>What a subclass does at the end of the singleton; by itself the call ends it.</summary>
    public virtual void Dispose() => Retire();

    /// <summary>Ends the singleton: who asks next gets a new one.</summary>
    public void DestroySelf()
    {
        if (!this.Exists())
            return;
        Dispose();
        Retire();
    }

    public override void OnCreate()
    {
        if (!instance.Exists())
            instance = (T)this;
        DontDestroyOnLoad(this);
        Init();
    }

    static T Make()
    {
        T made = new SceneObject(typeof(T).Name).AddComponent<T>();
        // Only a topmost one stays: a figure may wear a boot.
        SceneObject boot =
            SceneManager
                .AllScenes.SelectMany(scene => scene.GetRootObjects())
                .FirstOrDefault(root => root is { name: "Boot", activeSelf: true })
            ?? new SceneObject("Boot");
        // The first scene has one, which would go with it.
        DontDestroyOnLoad(boot);
        made.transform.SetParent(boot.transform);
        return made;
    }

    void Retire()
    {
        if (instance == this)
            instance = null;
        Destroy(sceneObject);
    }
}
