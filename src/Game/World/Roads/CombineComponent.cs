using Engine;

/// <summary>Marks an object for tools that combine what stands below it.</summary>
public sealed class CombineComponent : Component;
