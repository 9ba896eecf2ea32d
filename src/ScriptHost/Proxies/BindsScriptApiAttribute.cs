namespace ScriptHost;

/// <summary>
/// Makes the binding generator add bindings to this project. They cover the exported classes of the project and of the projects
/// that it references, unless a referenced project already contains the bindings. <see cref="ScriptModules.Publish"/> makes the
/// classes available to scripts.
/// </summary>
[AttributeUsage(AttributeTargets.Assembly)]
public sealed class BindsScriptApiAttribute : Attribute;

/// <summary>Exports a class that cannot have <see cref="Engine.ScriptApiAttribute"/>, because it belongs to a library.</summary>
[AttributeUsage(AttributeTargets.Assembly, AllowMultiple = true)]
public sealed class ScriptApiOfAttribute(Type type) : Attribute
{
    public Type Type { get; } = type;

    /// <inheritdoc cref="Engine.ScriptApiAttribute.WithoutMembers"/>
    public bool WithoutMembers { get; init; }
}
