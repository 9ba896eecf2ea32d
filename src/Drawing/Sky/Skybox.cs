namespace Engine;

/// <summary>Gives the camera on the same object a sky of its own in the place of the scene's.</summary>
[ScriptApi]
public sealed class Skybox : Component
{
    public Material? material;
}
