using System.Diagnostics.CodeAnalysis;

namespace Engine;

/// <summary>
/// Base of everything the engine hands out: scene objects, components, textures, materials, stored assets. Each has an
/// id that no other object of the run gets. A destroyed object no longer exists from the moment of the call, but its
/// members go on working until the frame ends; only then its callbacks run and its native memory is freed.
/// </summary>
public abstract class Object
{
    static int lastId;

    readonly int id = Interlocked.Increment(ref lastId);

    public virtual string name { get; set; } = "";

    internal bool IsDestroyed { get; private set; }

    /// <summary>The object's number: not 0, and no other object of this run has it.</summary>
    public int GetInstanceID() => id;

    /// <summary>Ends the object. It does not exist any more when the call returns; it is taken apart when the frame ends.</summary>
    public static void Destroy(Object? o)
    {
        if (o.Exists())
            Destruction.AtFrameEnd(o);
    }

    /// <summary>Ends the object and takes it apart before the call returns.</summary>
    public static void DestroyImmediate(Object? o)
    {
        if (o.Exists())
            Destruction.Now(o);
    }

    /// <summary>Keeps the scene object (or the one of this component) and all below it when a scene replaces the others.</summary>
    public static void DontDestroyOnLoad(Object? o)
    {
        if (o is SceneObject or Component)
            SceneManager.Keep(o as SceneObject ?? ((Component)o).sceneObject);
    }

    /// <summary>
    /// A copy named like the original with "(Clone)". A scene object is copied with its components and everything below
    /// it, and references among them lead to the copies; of a component the copy of its whole scene object is made.
    /// </summary>
    public static Object Instantiate(Object original) => Copying.Instantiate(original, null, null);

    /// <summary>A copy below <paramref name="parent"/>, with the original's local pose.</summary>
    public static Object Instantiate(Object original, Transform? parent) => Copying.Instantiate(original, parent, null);

    /// <summary>A copy at a place in the world.</summary>
    public static Object Instantiate(Object original, Vector3 position, Quaternion rotation) =>
        Copying.Instantiate(original, null, (position, rotation));

    /// <summary>A copy at a place in the world, below <paramref name="parent"/>.</summary>
    public static Object Instantiate(Object original, Vector3 position, Quaternion rotation, Transform? parent) =>
        Copying.Instantiate(original, parent, (position, rotation));

    /// <inheritdoc cref="Instantiate(Object)"/>
    public static T Instantiate<T>(T original)
        where T : Object => (T)Copying.Instantiate(original, null, null);

    /// <inheritdoc cref="Instantiate(Object, Transform)"/>
    public static T Instantiate<T>(T original, Transform? parent)
        where T : Object => (T)Copying.Instantiate(original, parent, null);

    /// <inheritdoc cref="Instantiate(Object, Vector3, Quaternion)"/>
    public static T Instantiate<T>(T original, Vector3 position, Quaternion rotation)
        where T : Object => (T)Copying.Instantiate(original, null, (position, rotation));

    /// <inheritdoc cref="Instantiate(Object, Vector3, Quaternion, Transform)"/>
    public static T Instantiate<T>(T original, Vector3 position, Quaternion rotation, Transform? parent)
        where T : Object => (T)Copying.Instantiate(original, parent, (position, rotation));

    public override string ToString() => $"{name} ({GetType().Name})";

    /// <summary>From here on the object does not exist. A scene object takes all that belongs to it along.</summary>
    internal virtual void MarkDestroyed() => IsDestroyed = true;

    /// <summary>Takes a marked object apart: runs its callbacks, lets go of what it holds.</summary>
    internal virtual void TakeApart() { }
}

public static class ObjectExtensions
{
    /// <summary>True while the object lives: false for null and for a destroyed one.</summary>
    public static bool Exists([NotNullWhen(true)] this Object? o) => o is { IsDestroyed: false };
}
