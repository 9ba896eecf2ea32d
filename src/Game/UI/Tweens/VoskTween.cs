using Engine;

namespace VoskEngine;

/// <summary>The game's tweens. There are none yet.</summary>
[ScriptApi]
public static class VoskTween
{
    /// <summary>Moves all tweens on, once a frame.</summary>
    public static void UpdateTween() { }
}
