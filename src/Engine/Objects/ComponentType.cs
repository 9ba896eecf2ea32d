using System.Collections.Concurrent;
using System.Reflection;

namespace Engine;

[Flags]
enum Callback
{
    OnCreate = 1,
    OnEnable = 2,
    Start = 4,
    Update = 8,
    FixedUpdate = 16,
    LateUpdate = 32,
    OnDisable = 64,
    OnDestroy = 128,
    OnParentChanged = 256,
    OnApplicationPause = 512,
    OnApplicationQuit = 1024,
}

/// <summary>
/// The properties of a component type, determined once per type: the callbacks that it overrides and its update order.
/// </summary>
sealed class ComponentType
{
    static readonly ConcurrentDictionary<Type, ComponentType> known = new();

    readonly Type type;
    readonly Callback overridden;

    ComponentType(Type type)
    {
        this.type = type;
        foreach (Callback callback in Enum.GetValues<Callback>())
        {
            MethodInfo method = typeof(Component).GetMethod(callback.ToString())!;
            Type[] parameters = method.GetParameters().Select(p => p.ParameterType).ToArray();
            if (type.GetMethod(method.Name, parameters)!.DeclaringType != typeof(Component))
                overridden |= callback;
        }
        Order = type.GetCustomAttributes(typeof(UpdateOrderAttribute), inherit: true) is [UpdateOrderAttribute first, ..]
            ? first.Order
            : 0;
        Transform = type.GetCustomAttribute<NeedsTransformAttribute>()?.Kind;
    }

    internal int Order { get; }

    /// <summary>Gets the type of transform that the component requires, or null if any type is accepted.</summary>
    internal Type? Transform { get; }

    internal StoredType Stored => field ??= StoredType.Of(type);

    internal static ComponentType Of(Type type) => known.GetOrAdd(type, static t => new(t));

    internal Component Make() => (Component)Activator.CreateInstance(type)!;

    internal bool Overrides(Callback callback) => (overridden & callback) != 0;
}
