namespace Engine;

/// <summary>An eye in the scene that a pipeline renders through.</summary>
public sealed class Camera : Component { }
