using System.Diagnostics.CodeAnalysis;

namespace Engine;

/// <summary>
/// Base of everything the engine hands out: scene objects, components, textures, materials, stored assets. Each has an
/// id that no other object of the run gets. A destroyed object no longer exists from the moment of the call, but its
/// members go on working until the frame ends; only then its callbacks run and its GPU memory is freed.
/// </summary>
public abstract class Object
{
    static int lastId;

    readonly int id = Interlocked.Increment(ref lastId);

    public virtual string name { get; set; } = "";

    internal bool IsDestroyed { get; private protected set; }

    public int GetInstanceID() => id;

    public override string ToString() => $"{name} ({GetType().Name})";
}

public static class ObjectExtensions
{
    /// <summary>True while the object lives: false for null and for a destroyed one.</summary>
    public static bool Exists([NotNullWhen(true)] this Object? o) => o is { IsDestroyed: false };
}
