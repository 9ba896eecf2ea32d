using Bindings.Model;
using Microsoft.CodeAnalysis;

namespace Bindings.ScriptApi;

/// <summary>
/// The members that an exported class adds to its nearest exported base class: its own public members, those of the base
/// classes in between, constructors and extension methods. Members that cannot be converted are listed with the reason.
/// </summary>
sealed class ExportedMembers
{
    /// <summary>The members that the script host provides for all exported objects.</summary>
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

    /// <summary>Gets the nearest exported base class, which provides the other members.</summary>
    public ExportedClass? Base { get; private set; }

    public List<Function> Functions { get; } = [];

    public List<Property> Properties { get; } = [];

    public List<IEventSymbol> Events { get; } = [];

    /// <summary>Gets the operators. Operators with the same Python name form one function.</summary>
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

    /// <summary>Reads a member. An override is skipped, because a call of the overridden member reaches it.</summary>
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

    /// <summary>Determines whether no class closer to the exported class has a member with the same name.</summary>
    bool IsNew(ISymbol member) =>
        Properties.All(known => known.Name != member.Name) && Events.All(known => known.Name != member.Name);

    void ReadProperty(IPropertySymbol property)
    {
        if (property.IsIndexer)
            leftOut.Add($"{exported.ScriptName}.{property.ToDisplayString(ShortName)}: indexers are not supported");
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

    /// <summary>Adds the inherited overloads of a method, which would otherwise be hidden by the new ones.</summary>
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
        // Scripts compare objects of classes by identity.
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

    /// <summary>
    /// Determines whether scripts can create instances. If the constructor of a class is excluded from scripts, its derived
    /// classes cannot be created either.
    /// </summary>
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

    /// <summary>
    /// Returns the method with the conversions of its parameters and result, or null if a type cannot be converted.
    /// </summary>
    Overload? Convert(IMethodSymbol method, IEnumerable<IParameterSymbol> taken, bool note = true)
    {
        if (method.IsGenericMethod)
        {
            bool hasOther = method
                .ContainingType.GetMembers(method.Name)
                .OfType<IMethodSymbol>()
                .Any(other => !other.IsGenericMethod);
            if (note && !hasOther)
                leftOut.Add($"{NameOf(method)}: generic, without an overload that takes a Type");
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

    static string Reason(ITypeSymbol type) => $"{type.ToDisplayString(ShortName)} cannot be converted";

    static readonly SymbolDisplayFormat ShortName = new(
        memberOptions: SymbolDisplayMemberOptions.IncludeParameters,
        parameterOptions: SymbolDisplayParameterOptions.IncludeType | SymbolDisplayParameterOptions.IncludeParamsRefOut,
        genericsOptions: SymbolDisplayGenericsOptions.IncludeTypeParameters,
        miscellaneousOptions: SymbolDisplayMiscellaneousOptions.UseSpecialTypes
    );
}
