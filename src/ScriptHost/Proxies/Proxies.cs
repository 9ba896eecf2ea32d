using System.Runtime.CompilerServices;
using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>
/// The Python objects that stand for C# objects in scripts. While a proxy lives its object always comes back as this same
/// proxy, and the object lives at least as long. A struct is copied into a proxy of its own each time it crosses.
/// </summary>
public static unsafe class Proxies
{
    internal static readonly ObjectPool Pool = new();

    static readonly Dictionary<object, int> objectToIndex = new(ReferenceEqualityComparer.Instance);

    static ref int Id(nint self) => ref *(int*)(self + PyStorage.Offset);

    /// <summary>The object on which a script calls a method.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static T Self<T>(nint self)
        where T : class => Unsafe.As<T>(Pool[Id(self)] ?? throw ScriptErrors.Missing(new(self)));

    /// <summary>The struct in a proxy. Changes stay in this proxy.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static ref T Fields<T>(nint self)
        where T : struct => ref Unsafe.Unbox<T>(Pool[Id(self)] ?? throw ScriptErrors.Missing(new(self)));

    /// <summary>Whether an argument is an object of this type, or None.</summary>
    public static bool Is<T>(BorrowedRef value)
        where T : class => value == Known.None || Target(value) is T;

    /// <summary>Whether an argument is an object of this type.</summary>
    public static bool IsA<T>(BorrowedRef value)
        where T : class => Target(value) is T;

    /// <summary>Whether an argument is a struct of this type.</summary>
    public static bool IsStruct<T>(BorrowedRef value)
        where T : struct => Target(value) is T;

    /// <summary>The object behind an argument; null for None.</summary>
    public static T? Get<T>(BorrowedRef value)
        where T : class =>
        Target(value) is T found ? found
        : value == Known.None ? null
        : throw new PyMisfit(value, typeof(T).Name);

    /// <summary>A copy of the struct behind an argument.</summary>
    public static T GetStruct<T>(BorrowedRef value)
        where T : struct => Target(value) is T found ? found : throw new PyMisfit(value, typeof(T).Name);

    /// <summary>The object behind a value; null when the value is no proxy.</summary>
    internal static object? Target(BorrowedRef value) => ProxyClass.IsProxy(value) ? Pool[Id(value.Pointer)] : null;

    /// <summary>The proxy of an object; None for null and for an engine object that is out of reach.</summary>
    /// <exception cref="NotSupportedException">Neither its class nor one that it derives from is exported.</exception>
    public static NewRef ToPython(object? value)
    {
        if (value is null or Engine.Object { isWithinReach: false })
            return Known.None.Own();
        return objectToIndex.TryGetValue(value, out int id) ? new BorrowedRef(Pool.TryGetPyObj(id)).Own() : Make(value);
    }

    /// <summary>A new proxy with a copy of a struct.</summary>
    public static NewRef StructToPython<T>(T value)
        where T : struct => Make(value);

    static NewRef Make(object value)
    {
        ProxyClass type =
            ScriptModules.Find(value.GetType())
            ?? throw new NotSupportedException($"GetPyObjectOrNew unregistered type '{value.GetType()}'");
        NewRef self = type.Allocate();
        Attach(self.Pointer, value);
        if (type.KeepsFunctions)
            KeptFunctions.Begin(self.Pointer, value);
        return self;
    }

    /// <summary>Gives a new proxy its object: the end of every constructor.</summary>
    public static void Attach(nint self, object value)
    {
        Detach(self);
        int id = Pool.Add(value, self);
        if (value is not ValueType)
            objectToIndex[value] = id;
        Id(self) = id;
    }

    /// <summary>
    /// Lets go of the object, if there is one: a constructor can run a second time. An object that showed itself to scripts
    /// while it was constructed has two proxies, of which the later one counts.
    /// </summary>
    static void Detach(nint self)
    {
        int id = Id(self);
        if (Pool.Remove(id) is { } old && old is not ValueType && objectToIndex.Remove(old, out int present) && present != id)
            objectToIndex.Add(old, present);
    }

    internal static void End(nint self)
    {
        Detach(self);
        ProxyClass.Free(self);
    }

    /// <summary>Forgets everything: the interpreter that held the proxies is gone.</summary>
    internal static void Clear()
    {
        Pool.Clear();
        objectToIndex.Clear();
    }
}
