using Engine;

namespace VoskEngine;

/// <summary>Leads the camera through a fight. There are no such cameras yet.</summary>
public sealed class CombatCameraHelper : Component
{
    /// <summary>A character is gone that a camera may be following.</summary>
    public void OnControllerDestroy(SceneObject? controller) { }
}
