namespace Interpreter.Binding;

/// <summary>The build marks an assembly with the class of each module in it: to look at all types would load them, at every start.</summary>
[AttributeUsage(AttributeTargets.Assembly, AllowMultiple = true)]
public sealed class ModuleClassAttribute(Type type) : Attribute
{
    public Type Class => type;
}
