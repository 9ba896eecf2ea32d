namespace Interpreter.Binding;

/// <summary>
/// Names the class of a Python module in the assembly. The build adds it, so that the start does not have to load all types to
/// find the modules.
/// </summary>
[AttributeUsage(AttributeTargets.Assembly, AllowMultiple = true)]
public sealed class ModuleClassAttribute(Type type) : Attribute
{
    public Type Class => type;
}
