using Engine;

/// <summary>Marks an object whose descendants are combined by authoring tools.</summary>
public sealed class CombineComponent : Component;
