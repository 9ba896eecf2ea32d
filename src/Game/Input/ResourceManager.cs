using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Updates the input events and the tweens in each frame. The component is created when <see cref="Instance"/> is first read.
/// </summary>
[ScriptApi]
public sealed class ResourceManager : Component
{
    public static ResourceManager? _Instance { get; private set; }

    public static ResourceManager Instance
    {
        get
        {
            if (_Instance.Exists())
                return _Instance;
            var holder = new SceneObject("_ResourceManagerModule_");
            DontDestroyOnLoad(holder);
            return _Instance = holder.AddComponent<ResourceManager>();
        }
    }

    public override void OnCreate()
    {
        if (HotFix.Replaces(304, this))
            return;
    }

    [ScriptApi]
    public override void Update()
    {
        if (HotFix.Replaces(305, this))
            return;
        InputManager.CheckKey();
    }

    public override void LateUpdate()
    {
        if (HotFix.Replaces(306, this))
            return;
        VoskTween.UpdateTween();
    }

    public override void OnDestroy()
    {
        if (HotFix.Replaces(307, this))
            return;
    }
}
