using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>Loads the animations that characters wait for, a few each frame. There are no characters yet.</summary>
[ScriptApi]
public static class AnimLoadingManager
{
    public static void OnUpdate()
    {
        if (HotFix.Replaces(878))
            return;
        UpdateLoadingAnim();
    }

    public static void UpdateLoadingAnim()
    {
        if (HotFix.Replaces(880))
            return;
    }

    /// <summary>Forgets what is still to be loaded.</summary>
    public static void OnDestroy()
    {
        if (HotFix.Replaces(881))
            return;
    }
}
