namespace Engine;

/// <summary>
/// Makes a class, struct, enum or interface part of the script API: scripts import it by its name from the module that
/// is named like its namespace, and use its public constructors, methods, properties, fields and events under their own
/// names, inherited ones included. Nothing else has to be done, and there is no list to enter it in.
/// <para>
/// What a member takes and gives has to be a number, bool, text, byte array, enum, delegate, <see cref="Type"/>,
/// <see cref="object"/>, another exported type, or an array, list, dictionary or value tuple of these. A generic method
/// needs a form beside it that takes a <see cref="Type"/>. The build leaves out any other member; a test shows the list.
/// </para>
/// <para>
/// A method needs it only when it overrides one that is kept out, such as <see cref="Component.Update"/>, and scripts call it
/// nevertheless.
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
    /// <summary>For what scripts only receive and pass on, such as a command buffer: they see no members of it but extension methods.</summary>
    public bool WithoutMembers { get; init; }
}

/// <summary>
/// Keeps a member out of the script API though its class is exported. On a constructor it means that scripts make no instances,
/// of derived classes neither; on a static class it means its extension methods.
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
