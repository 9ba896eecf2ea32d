namespace Engine;

/// <summary>Replaces the scene's sky for the camera on the same object.</summary>
[ScriptApi]
public sealed class Skybox : Component
{
    public Material? material;
}
