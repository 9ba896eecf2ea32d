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
sealed class ComponentTypeInfo
{
    static readonly ConcurrentDictionary<Type, ComponentTypeInfo> cache = new();

    readonly Type type;
    readonly Callback overriddenCallbacks;

    ComponentTypeInfo(Type type)
    {
        this.type = type;
        foreach (Callback callback in Enum.GetValues<Callback>())
        {
            MethodInfo method = typeof(Component).GetMethod(callback.ToString())!;
            Type[] parameters = method.GetParameters().Select(p => p.ParameterType).ToArray();
            if (type.GetMethod(method.Name, parameters)!.DeclaringType != typeof(Component))
                overriddenCallbacks |= callback;
        }
        Order = type.GetCustomAttributes(typeof(UpdateOrderAttribute), inherit: true) is [UpdateOrderAttribute attribute, ..]
            ? attribute.Order
            : 0;
        RequiredTransform = type.GetCustomAttribute<NeedsTransformAttribute>()?.Type;
    }

    internal int Order { get; }

    /// <summary>Gets the type of transform that the component requires, or null if any type is accepted.</summary>
    internal Type? RequiredTransform { get; }

    internal StoredType StoredType => field ??= StoredType.Get(type);

    internal static ComponentTypeInfo Get(Type type) => cache.GetOrAdd(type, static t => new(t));

    internal Component CreateComponent() => (Component)Activator.CreateInstance(type)!;

    internal bool Overrides(Callback callback) => (overriddenCallbacks & callback) != 0;
}
