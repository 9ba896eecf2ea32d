namespace Interpreter.Binding;

/// <summary>
/// Specifies a class in the assembly that implements a Python module. The build adds this attribute, so that the client does not
/// have to search all types for modules when it starts.
/// </summary>
[AttributeUsage(AttributeTargets.Assembly, AllowMultiple = true)]
public sealed class ModuleClassAttribute(Type type) : Attribute
{
    public Type Class => type;
}
