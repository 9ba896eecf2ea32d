using System.Diagnostics.CodeAnalysis;
using Engine.Events;

namespace Engine;

/// <summary>
/// Base of everything the engine hands out: scene objects, components, textures, materials, stored assets. Each has an
/// id that no other object of the run gets. A destroyed object no longer exists from the moment of the call, but its
/// members go on working until the frame ends; only then its callbacks run and its native memory is freed.
/// </summary>
[ScriptApi]
public abstract class Object
{
    static int lastId;

    /// <summary>How many objects are being taken apart, one within the other.</summary>
    static int ending;

    readonly int id = Interlocked.Increment(ref lastId);

    public virtual string name { get; set; } = "";

    /// <summary>For what was made on the way and means nothing later: files leave it out.</summary>
    [NoVAzaviz]
    public bool neverStored { get; set; }

    internal bool IsDestroyed { get; private set; }

    /// <summary>The object is being taken apart, or has been.</summary>
    internal bool IsEnded { get; private set; }

    /// <summary>Nothing of the object is left but who still holds it.</summary>
    internal bool IsApart { get; private set; }

    /// <summary>
    /// Scripts can be given the object: it exists, or last callbacks run, in which they need what has been destroyed once more.
    /// </summary>
    [NoVAzaviz]
    public bool isWithinReach => !IsDestroyed || ending > 0 && !IsApart;

    /// <summary>The object's number: not 0, and no other object of this run has it.</summary>
    public int GetInstanceID() => id;

    /// <summary>
    /// Ends the object. It does not exist any more when the call returns and takes no further part in the frame; when the
    /// frame ends it is taken apart.
    /// </summary>
    public static void Destroy(Object? o)
    {
        if (CanEnd(o))
            Destruction.AtFrameEnd(o);
    }

    /// <summary>Ends the object and takes it apart before the call returns.</summary>
    public static void DestroyImmediate(Object? o)
    {
        if (CanEnd(o))
            o.Dismantle();
    }

    /// <summary>
    /// Keeps a scene object, or that of a component, when a scene replaces the others. What stands below another object
    /// stays with that.
    /// </summary>
    public static void DontDestroyOnLoad(Object? o)
    {
        if ((o as SceneObject ?? (o as Component)?.sceneObject) is { } sceneObject)
            SceneManager.Keep(sceneObject);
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

    /// <summary>
    /// Takes the object apart, once. It lets go of everybody who listens to it: a script that holds the object and is
    /// held by its listeners could otherwise never be freed.
    /// </summary>
    internal void Dismantle()
    {
        if (IsEnded)
            return;
        IsEnded = true;
        MainThread.Check();
        MarkDestroyed();
        ending++;
        try
        {
            TakeApart();
        }
        catch (Exception e)
        {
            Debug.LogException(e, this);
        }
        ending--;
        IsApart = true;
        Listeners.DropAll(this);
    }

    /// <summary>What a kind of object does at its end: callbacks, native memory.</summary>
    protected virtual void TakeApart() { }

    static bool CanEnd([NotNullWhen(true)] Object? o)
    {
        if (o is Transform && o.Exists())
            Debug.LogError("a transform ends only with its scene object", o);
        return o.Exists() && o is not Transform;
    }
}

public static class ObjectExtensions
{
    /// <summary>True while the object lives: false for null and for a destroyed one.</summary>
    public static bool Exists([NotNullWhen(true)] this Object? o) => o is { IsDestroyed: false };
}
