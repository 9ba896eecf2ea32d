namespace ScriptHost;

/// <summary>
/// Has the binding generator write bindings into this project: for every exported class that it sees, its own and those of the
/// projects that it uses, unless one of these has them already. <see cref="ScriptModules.Publish"/> brings them to the scripts.
/// </summary>
[AttributeUsage(AttributeTargets.Assembly)]
public sealed class BindsScriptApiAttribute : Attribute;

/// <summary>Exports a class that cannot carry the marker itself, because it is not ours.</summary>
[AttributeUsage(AttributeTargets.Assembly, AllowMultiple = true)]
public sealed class ScriptApiOfAttribute(Type type) : Attribute
{
    public Type Type { get; } = type;

    /// <inheritdoc cref="Engine.ScriptApiAttribute.WithoutMembers"/>
    public bool WithoutMembers { get; init; }
}
