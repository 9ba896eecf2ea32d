using Bindings.Model;
using Microsoft.CodeAnalysis;

namespace Bindings.ScriptApi;

/// <summary>
/// What an exported class offers beyond the nearest exported class that it derives from: its own public members and those of the
/// base classes in between, constructors and extension methods. What cannot cross is noted with the reason.
/// </summary>
sealed class ExportedMembers
{
    /// <summary>Every proxy has these from the script host.</summary>
    static readonly HashSet<string> common = ["Equals", "GetHashCode", "GetType", "ToString", "ReferenceEquals", "Deconstruct"];

    readonly ExportedClass exported;
    readonly Exports exports;
    readonly List<string> leftOut;
    readonly List<INamedTypeSymbol> levels = [];

    public ExportedMembers(ExportedClass exported, Exports exports, List<string> leftOut)
    {
        (this.exported, this.exports, this.leftOut) = (exported, exports, leftOut);
        if (exported.Symbol.TypeKind == TypeKind.Enum)
            return;
        if (!exported.WithoutMembers)
            FindLevels();
        foreach (INamedTypeSymbol level in levels)
        foreach (ISymbol member in level.GetMembers())
        {
            if (member.DeclaredAccessibility == Accessibility.Public && !Exports.IsRefused(member))
                Read(member);
            else if (member.IsOverride && Exports.HasRefusal(member))
                leftOut.Add(
                    $"{exported.ScriptName}.{member.Name}: it overrides another member, so its [NoVAzaviz] has no effect"
                );
        }
        foreach (IMethodSymbol method in exports.ExtensionsOf(exported.Symbol))
            Add(method, method.Parameters.Skip(1));
        foreach (Function function in Functions)
            AddInheritedOverloads(function);
        if (!exported.WithoutMembers && CanBeMade())
            foreach (IMethodSymbol constructor in exported.Symbol.InstanceConstructors)
                if (constructor.DeclaredAccessibility == Accessibility.Public)
                    ReadConstructor(constructor);
    }

    /// <summary>The exported class that the others come from.</summary>
    public ExportedClass? Base { get; private set; }

    public List<Function> Functions { get; } = [];

    public List<Property> Properties { get; } = [];

    public List<IEventSymbol> Events { get; } = [];

    /// <summary>All operators with the same Python name are one function.</summary>
    public List<Function> Operators { get; } = [];

    public List<Overload> Constructors { get; } = [];

    void FindLevels()
    {
        levels.Add(exported.Symbol);
        levels.AddRange(exported.Symbol.TypeKind == TypeKind.Interface ? exported.Symbol.AllInterfaces : []);
        for (INamedTypeSymbol? level = exported.Symbol.BaseType; level is not null; level = level.BaseType)
        {
            if (level.SpecialType is SpecialType.System_Object or SpecialType.System_ValueType)
                return;
            if (exports.Find(level) is { WithoutMembers: false } found)
            {
                Base = found;
                return;
            }
            levels.Add(level);
        }
    }

    /// <summary>What overrides another member needs no functions of its own: a call of that one finds it.</summary>
    void Read(ISymbol member)
    {
        if (member.IsOverride && !Exports.IsMarked(member) || member is { IsStatic: true, IsAbstract: true })
            return;
        switch (member)
        {
            case IMethodSymbol { MethodKind: MethodKind.UserDefinedOperator } method:
                ReadOperator(method);
                break;
            case IMethodSymbol { MethodKind: MethodKind.Ordinary } method when !common.Contains(method.Name):
                if (!Functions.Any(known => known.Name == method.Name && Hides(known, method)))
                    Add(method, method.Parameters);
                break;
            case IPropertySymbol property when IsNew(property):
                ReadProperty(property);
                break;
            case IFieldSymbol field when IsNew(field):
                Add(field, canWrite: !field.IsReadOnly && !field.IsConst);
                break;
            case IEventSymbol { Type: var type } listened when IsNew(listened):
                if (exports.Conversions.Find(type) is null)
                    LeaveOut(listened.Name, type);
                else
                    Events.Add(listened);
                break;
        }
    }

    static bool Hides(Function function, IMethodSymbol method) =>
        function.Overloads.Any(known =>
            known.Method.Parameters.Length == method.Parameters.Length
            && known
                .Method.Parameters.Zip(method.Parameters, (a, b) => SymbolEqualityComparer.Default.Equals(a.Type, b.Type))
                .All(same => same)
        );

    /// <summary>Whether no class nearer to the exported one has a member of that name.</summary>
    bool IsNew(ISymbol member) =>
        Properties.All(known => known.Name != member.Name) && Events.All(known => known.Name != member.Name);

    void ReadProperty(IPropertySymbol property)
    {
        if (property.IsIndexer)
            leftOut.Add($"{exported.ScriptName}.{property.ToDisplayString(ShortName)}: indexers are not offered");
        else if (property.GetMethod is { DeclaredAccessibility: Accessibility.Public })
            Add(property, canWrite: property.SetMethod is { DeclaredAccessibility: Accessibility.Public, IsInitOnly: false });
    }

    void Add(ISymbol member, bool canWrite)
    {
        ITypeSymbol type = CallEmitter.TypeOf(member);
        if (exports.Conversions.Find(type) is { } conversion)
            Properties.Add(new(member.Name, member, conversion, canWrite, isConstant: member.IsStatic));
        else
            LeaveOut(member.Name, type);
    }

    void Add(IMethodSymbol method, IEnumerable<IParameterSymbol> parameters)
    {
        if (Convert(method, parameters) is not { } overload)
            return;
        bool isStatic = method.IsStatic && !method.IsExtensionMethod;
        Function? function = Functions.FirstOrDefault(known => known.Name == method.Name);
        if (function is null)
            Functions.Add(function = new(method.Name, isStatic));
        function.Overloads.Add(overload);
    }

    /// <summary>A new form of an inherited method would hide the others.</summary>
    void AddInheritedOverloads(Function function)
    {
        for (INamedTypeSymbol? level = Base?.Symbol; level is not null; level = level.BaseType)
            foreach (IMethodSymbol method in level.GetMembers(function.Name).OfType<IMethodSymbol>())
                if (
                    method is { DeclaredAccessibility: Accessibility.Public, IsOverride: false }
                    && !Exports.IsRefused(method)
                    && !Hides(function, method)
                    && Convert(method, method.Parameters, note: false) is { } overload
                )
                    function.Overloads.Add(overload);
    }

    void ReadOperator(IMethodSymbol method)
    {
        if (SpecialMethods.OfOperator(method.Name) is not var (name, _) || !operators.Contains(name))
            return;
        // Objects of classes are the same in scripts when they are the same object.
        if (name == "__eq__" && !exported.Symbol.IsValueType)
            return;
        if (Convert(method, method.Parameters) is not { } overload)
            return;
        Function? function = Operators.FirstOrDefault(known => known.Name == name);
        if (function is null)
            Operators.Add(function = new(name, isStatic: true));
        function.Overloads.Add(overload);
    }

    static readonly HashSet<string> operators = ["__add__", "__sub__", "__mul__", "__truediv__", "__neg__", "__eq__"];

    /// <summary>A class whose constructor is kept out has reasons that hold for all that derive from it.</summary>
    bool CanBeMade()
    {
        if (exported.Symbol is { IsAbstract: true } or { TypeKind: TypeKind.Interface })
            return false;
        for (INamedTypeSymbol? level = exported.Symbol; level is not null; level = level.BaseType)
            if (level.InstanceConstructors.Any(Exports.IsRefused))
                return false;
        return true;
    }

    void ReadConstructor(IMethodSymbol constructor)
    {
        bool hasReferences = constructor.Parameters.Any(parameter => parameter.RefKind is RefKind.Ref or RefKind.Out);
        if (!hasReferences && Convert(constructor, constructor.Parameters) is { } overload)
            Constructors.Add(overload);
    }

    /// <summary>The method with a way for every value; null when one has none.</summary>
    Overload? Convert(IMethodSymbol method, IEnumerable<IParameterSymbol> taken, bool note = true)
    {
        if (method.IsGenericMethod)
        {
            bool hasOther = method
                .ContainingType.GetMembers(method.Name)
                .OfType<IMethodSymbol>()
                .Any(other => !other.IsGenericMethod);
            if (note && !hasOther)
                leftOut.Add($"{NameOf(method)}: it is generic and has no form that takes a Type");
            return null;
        }
        var parameters = new List<Parameter>();
        foreach (IParameterSymbol parameter in taken)
        {
            if (exports.Conversions.FindForArgument(parameter.Type) is not { } conversion)
                return Refuse(parameter.Type);
            bool byReference = parameter.RefKind is RefKind.Ref or RefKind.Out;
            parameters.Add(new(parameter.Name, conversion, Defaults.Of(parameter), byReference));
        }
        if (method.ReturnsVoid || method.MethodKind == MethodKind.Constructor)
            return new(method, parameters, null);
        return exports.Conversions.Find(method.ReturnType) is { } result
            ? new(method, parameters, result)
            : Refuse(method.ReturnType);

        Overload? Refuse(ITypeSymbol type)
        {
            if (note)
                leftOut.Add($"{NameOf(method)}: {Reason(type)}");
            return null;
        }
    }

    string NameOf(IMethodSymbol method) => $"{exported.ScriptName}.{method.ToDisplayString(ShortName)}";

    void LeaveOut(string member, ITypeSymbol type) => leftOut.Add($"{exported.ScriptName}.{member}: {Reason(type)}");

    static string Reason(ITypeSymbol type) => $"{type.ToDisplayString(ShortName)} cannot cross";

    static readonly SymbolDisplayFormat ShortName = new(
        memberOptions: SymbolDisplayMemberOptions.IncludeParameters,
        parameterOptions: SymbolDisplayParameterOptions.IncludeType | SymbolDisplayParameterOptions.IncludeParamsRefOut,
        genericsOptions: SymbolDisplayGenericsOptions.IncludeTypeParameters,
        miscellaneousOptions: SymbolDisplayMiscellaneousOptions.UseSpecialTypes
    );
}
