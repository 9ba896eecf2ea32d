using System.Diagnostics.CodeAnalysis;
using Engine.Events;

namespace Engine;

/// <summary>
/// The base class of all objects of the engine: scene objects, components, textures, materials and other assets. Each object
/// has an ID that is unique until the program ends. After <see cref="Destroy"/>, an object no longer exists for other code, but
/// its members still work until its callbacks run and its native memory is released later in the frame.
/// </summary>
[ScriptApi]
public abstract class Object
{
    static int lastId;

    /// <summary>The number of nested calls that are currently destroying objects.</summary>
    static int runningDestructions;

    readonly int id = Interlocked.Increment(ref lastId);

    public virtual string name { get; set; } = "";

    /// <summary>Gets or sets whether the object is excluded from saved files.</summary>
    [NoVAzaviz]
    public bool neverStored { get; set; }

    internal bool IsDestroyed { get; private set; }

    /// <summary>
    /// Gets whether the destruction of the object has started. Unlike <see cref="IsDestroyed"/>, this is not yet true while the
    /// object waits for its destruction.
    /// </summary>
    internal bool IsDestructionStarted { get; private set; }

    /// <summary>Gets whether the destruction of the object is complete. Only references to the object remain.</summary>
    internal bool IsDestructionComplete { get; private set; }

    /// <summary>
    /// Gets whether scripts can receive the object. That is the case while it exists, and also while callbacks of destroyed
    /// objects run, because they may still need it.
    /// </summary>
    [NoVAzaviz]
    public bool isAvailableToScripts => !IsDestroyed || runningDestructions > 0 && !IsDestructionComplete;

    /// <summary>Returns the ID of the object. It is unique until the program ends and never 0.</summary>
    public int GetInstanceID() => id;

    /// <summary>
    /// Destroys an object. It no longer exists when the call returns, is not updated or drawn any more, and its memory is
    /// released later in the frame. A transform can only be destroyed with its scene object.
    /// </summary>
    public static void Destroy(Object? o)
    {
        if (CanDestroy(o))
            DestructionQueue.Add(o);
    }

    /// <summary>Destroys an object and releases its memory before the call returns.</summary>
    public static void DestroyImmediate(Object? o)
    {
        if (CanDestroy(o))
            o.CompleteDestruction();
    }

    /// <summary>
    /// Keeps a scene object, or the object of a component, when a new scene replaces the loaded ones. The call has no effect on
    /// objects that have a parent.
    /// </summary>
    public static void DontDestroyOnLoad(Object? o)
    {
        if ((o as SceneObject ?? (o as Component)?.sceneObject) is { } sceneObject)
            SceneManager.MakePersistent(sceneObject);
    }

    /// <summary>
    /// Copies an object. The name of the copy ends with "(Clone)". A scene object is copied with its components and children, and
    /// references between them lead to the copies. For a component, its whole scene object is copied and the copy of the
    /// component is returned.
    /// </summary>
    public static Object Instantiate(Object original) => ObjectCopier.Instantiate(original, null, null);

    /// <summary>
    /// Copies an object. The copy becomes a child of <paramref name="parent"/> and keeps the local position and rotation of the
    /// original.
    /// </summary>
    public static Object Instantiate(Object original, Transform? parent) => ObjectCopier.Instantiate(original, parent, null);

    /// <summary>Copies an object and places the copy at a position in world space.</summary>
    public static Object Instantiate(Object original, Vector3 position, Quaternion rotation) =>
        ObjectCopier.Instantiate(original, null, (position, rotation));

    /// <summary>
    /// Copies an object, places the copy at a position in world space and makes it a child of <paramref name="parent"/>.
    /// </summary>
    public static Object Instantiate(Object original, Vector3 position, Quaternion rotation, Transform? parent) =>
        ObjectCopier.Instantiate(original, parent, (position, rotation));

    /// <inheritdoc cref="Instantiate(Object)"/>
    public static T Instantiate<T>(T original)
        where T : Object => (T)ObjectCopier.Instantiate(original, null, null);

    /// <inheritdoc cref="Instantiate(Object, Transform)"/>
    public static T Instantiate<T>(T original, Transform? parent)
        where T : Object => (T)ObjectCopier.Instantiate(original, parent, null);

    /// <inheritdoc cref="Instantiate(Object, Vector3, Quaternion)"/>
    public static T Instantiate<T>(T original, Vector3 position, Quaternion rotation)
        where T : Object => (T)ObjectCopier.Instantiate(original, null, (position, rotation));

    /// <inheritdoc cref="Instantiate(Object, Vector3, Quaternion, Transform)"/>
    public static T Instantiate<T>(T original, Vector3 position, Quaternion rotation, Transform? parent)
        where T : Object => (T)ObjectCopier.Instantiate(original, parent, (position, rotation));

    public override string ToString() => $"{name} ({GetType().Name})";

    /// <summary>Marks the object as destroyed. For a scene object, this includes its components and children.</summary>
    internal virtual void MarkDestroyed() => IsDestroyed = true;

    /// <summary>
    /// Destroys the object. Its listeners are removed: otherwise, an object and a script that refer to each other could never be
    /// freed.
    /// </summary>
    internal void CompleteDestruction()
    {
        if (IsDestructionStarted)
            return;
        IsDestructionStarted = true;
        MainThread.Check();
        MarkDestroyed();
        runningDestructions++;
        try
        {
            DestroyCore();
        }
        catch (Exception e)
        {
            Debug.LogException(e, this);
        }
        runningDestructions--;
        IsDestructionComplete = true;
        Listeners.RemoveAll(this);
    }

    /// <summary>Called once when the object is destroyed. Subclasses run callbacks and release native memory here.</summary>
    protected virtual void DestroyCore() { }

    static bool CanDestroy([NotNullWhen(true)] Object? o)
    {
        if (o is Transform && o.Exists())
            Debug.LogError("A transform can only be destroyed with its scene object.", o);
        return o.Exists() && o is not Transform;
    }
}

public static class ObjectExtensions
{
    /// <summary>Returns whether the object exists. The result is false for null and for destroyed objects.</summary>
    public static bool Exists([NotNullWhen(true)] this Object? o) => o is { IsDestroyed: false };
}
