using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>Looks after the effects that scripts have put into scenes. There are none yet.</summary>
[ScriptApi]
public static class EffectObjectManager
{
    public static void Update()
    {
        if (HotFix.Replaces(227))
            return;
    }
}
