namespace Engine;

/// <summary>
/// Adds a class, struct, enum or interface to the script API. Scripts import it from the module with the name of its namespace
/// and use its public constructors, methods, properties, fields and events by their C# names. Static properties and events
/// become functions, such as get_X and add_X. Inherited members are included. No other registration is necessary.
/// <para>
/// The types of parameters and results must be numbers, bool, string, byte arrays, enums, delegates, <see cref="Type"/>,
/// <see cref="object"/>, other exported types, or arrays, lists, dictionaries and value tuples of these. A generic method needs
/// an overload with a <see cref="Type"/> parameter. The build leaves out all other members; a test lists them.
/// </para>
/// <para>
/// Methods only need the attribute if they override an excluded method, such as <see cref="Component.Update"/>, and scripts must
/// nevertheless be able to call them.
/// </para>
/// </summary>
[AttributeUsage(
    AttributeTargets.Class
        | AttributeTargets.Struct
        | AttributeTargets.Enum
        | AttributeTargets.Interface
        | AttributeTargets.Method,
    Inherited = false
)]
public sealed class ScriptApiAttribute : Attribute
{
    /// <summary>
    /// Gets whether scripts see only the extension methods of the type and none of its members. This is for objects that scripts
    /// only receive and pass on, such as command buffers.
    /// </summary>
    public bool WithoutMembers { get; init; }
}

/// <summary>
/// Excludes a member of an exported class from the script API. It has no effect on an override of an exported member. On a
/// constructor, it prevents scripts from creating instances of the class and of derived classes. On a static class, it excludes
/// the extension methods.
/// </summary>
[AttributeUsage(
    AttributeTargets.Constructor
        | AttributeTargets.Method
        | AttributeTargets.Property
        | AttributeTargets.Field
        | AttributeTargets.Event
        | AttributeTargets.Class
)]
public sealed class NoVAzaviz : Attribute;
