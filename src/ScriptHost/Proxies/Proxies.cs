using System.Runtime.CompilerServices;
using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>
/// Creates and finds the Python proxies of C# objects. An object has a single proxy, which keeps it alive and is returned
/// whenever the object is passed to scripts. Structs are copied to a new proxy each time.
/// </summary>
public static unsafe class Proxies
{
    internal static readonly ObjectPool Pool = new();

    static readonly Dictionary<object, int> objectToIndex = new(ReferenceEqualityComparer.Instance);

    static ref int Id(nint self) => ref *(int*)(self + PyLayout.Offset);

    /// <summary>Returns the object on which a script calls a method.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static T Self<T>(nint self)
        where T : class => Unsafe.As<T>(Pool[Id(self)] ?? throw ScriptErrors.ObjectNotFound(new(self)));

    /// <summary>Returns a reference to the struct in a proxy. Changes only affect this proxy.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static ref T GetReference<T>(nint self)
        where T : struct => ref Unsafe.Unbox<T>(Pool[Id(self)] ?? throw ScriptErrors.ObjectNotFound(new(self)));

    /// <summary>Returns whether an argument is an object of the given type or None.</summary>
    public static bool IsInstanceOrNone<T>(BorrowedRef value)
        where T : class => value == Builtins.None || Target(value) is T;

    /// <summary>Returns whether an argument is an object of the given type.</summary>
    public static bool IsInstance<T>(BorrowedRef value)
        where T : class => Target(value) is T;

    /// <summary>Returns whether an argument is a struct of the given type.</summary>
    public static bool IsStruct<T>(BorrowedRef value)
        where T : struct => Target(value) is T;

    /// <summary>Returns the object of an argument, or null for None.</summary>
    public static T? Get<T>(BorrowedRef value)
        where T : class =>
        Target(value) is T found ? found
        : value == Builtins.None ? null
        : throw new PyTypeMismatchException(value, typeof(T).Name);

    /// <summary>Returns a copy of the struct of an argument.</summary>
    public static T GetStruct<T>(BorrowedRef value)
        where T : struct => Target(value) is T found ? found : throw new PyTypeMismatchException(value, typeof(T).Name);

    /// <summary>Returns the C# object of a proxy, or null if the value is not a proxy or has no object.</summary>
    internal static object? Target(BorrowedRef value) => ProxyClass.IsProxy(value) ? Pool[Id(value.Pointer)] : null;

    /// <summary>
    /// Returns the proxy of an object. Returns None for null and for destroyed engine objects that scripts cannot use any more.
    /// </summary>
    /// <exception cref="NotSupportedException">Neither the object's class nor any of its base classes is exported.</exception>
    public static NewRef ToPython(object? value)
    {
        if (value is null or Engine.Object { isAvailableToScripts: false })
            return Builtins.None.Own();
        return objectToIndex.TryGetValue(value, out int id) ? new BorrowedRef(Pool.TryGetPyObj(id)).Own() : Create(value);
    }

    /// <summary>Creates a proxy with a copy of a struct.</summary>
    public static NewRef StructToPython<T>(T value)
        where T : struct => Create(value);

    static NewRef Create(object value)
    {
        ProxyClass type =
            ScriptModules.Find(value.GetType())
            ?? throw new NotSupportedException($"GetPyObjectOrNew unregistered type '{value.GetType()}'");
        NewRef self = type.Allocate();
        Attach(self.Pointer, value);
        if (type.KeepsListeners)
            ListenerTracking.Track(self.Pointer, value);
        return self;
    }

    /// <summary>Assigns an object to a new proxy. This is the last step of every constructor.</summary>
    public static void Attach(nint self, object value)
    {
        Detach(self);
        int id = Pool.Add(value, self);
        if (value is not ValueType)
            objectToIndex[value] = id;
        Id(self) = id;
    }

    /// <summary>
    /// Removes the object from a proxy that is deallocated or whose constructor runs again. If an object was passed to scripts
    /// during its own construction, it has two proxies, and the later proxy remains registered.
    /// </summary>
    static void Detach(nint self)
    {
        int id = Id(self);
        if (
            Pool.Remove(id) is { } previous
            && previous is not ValueType
            && objectToIndex.Remove(previous, out int currentId)
            && currentId != id
        )
            objectToIndex.Add(previous, currentId);
    }

    internal static void Deallocate(nint self)
    {
        Detach(self);
        ProxyClass.Free(self);
    }

    /// <summary>Removes all objects. Call this when the interpreter with the proxies has stopped.</summary>
    internal static void Clear()
    {
        Pool.Clear();
        objectToIndex.Clear();
    }
}
