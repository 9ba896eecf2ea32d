/*
 * Collects what a script can use on one exported class, together with the overloads that convert
 * its arguments and results. All work happens in the constructor: FindHierarchy picks the classes
 * to read, Read sorts their members into the lists, and extension methods, inherited overloads and
 * constructors follow in that order. The order matters, because derived classes must be read
 * before their bases for hiding to work, and inherited overloads are added only to functions that
 * already exist. Members that cannot be converted are described in the omittedMembers list, which
 * the caller passes in and which this class only appends to.
 */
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
    static readonly HashSet<string> commonMembers =
    [
        "Equals",
        "GetHashCode",
        "GetType",
        "ToString",
        "ReferenceEquals",
        "Deconstruct",
    ];

    readonly ExportedClass exported;
    readonly ExportedTypes exports;
    readonly List<string> omittedMembers;
    /// <summary>
    /// The classes whose members are read, the exported class first and then its bases outwards. It
    /// stays empty for enums and for classes exported without members.
    /// </summary>
    readonly List<INamedTypeSymbol> hierarchy = [];

    public ExportedMembers(ExportedClass exported, ExportedTypes exports, List<string> omittedMembers)
    {
        (this.exported, this.exports, this.omittedMembers) = (exported, exports, omittedMembers);
        // An enum leaves here with all lists empty and without a Base.
        if (exported.Symbol.TypeKind == TypeKind.Enum)
            return;
        // Without members, the hierarchy stays empty and Base stays null, so extension methods are
        // all that can still be added.
        if (!exported.WithoutMembers)
            FindHierarchy();
        foreach (INamedTypeSymbol current in hierarchy)
        foreach (ISymbol member in current.GetMembers())
        {
            if (member.DeclaredAccessibility == Accessibility.Public && !ExportedTypes.IsExcluded(member))
                Read(member);
            else if (member.IsOverride && ExportedTypes.HasExclusionMarker(member))
                omittedMembers.Add(
                    $"{exported.ScriptName}.{member.Name}: it overrides another member, so its [NoVAzaviz] has no effect"
                );
        }
        // Skips the "this" parameter, which the script object itself fills. CallEmitter makes up
        // for it by adding one to the index of each parameter symbol.
        foreach (IMethodSymbol method in exports.GetExtensionMethods(exported.Symbol))
            Add(method, method.Parameters.Skip(1));
        // Must run after the extension methods, so that functions created by them also receive the
        // inherited overloads. The call extends the overloads of a function and not the list being
        // enumerated.
        foreach (ScriptFunction function in Functions)
            AddInheritedOverloads(function);
        if (!exported.WithoutMembers && CanBeConstructed())
            foreach (IMethodSymbol constructor in exported.Symbol.InstanceConstructors)
                if (constructor.DeclaredAccessibility == Accessibility.Public)
                    ReadConstructor(constructor);
    }

    /// <summary>Gets the nearest exported base class, which provides the inherited members, or null if there is none.</summary>
    public ExportedClass? Base { get; private set; }

    public List<ScriptFunction> Functions { get; } = [];

    public List<ScriptProperty> Properties { get; } = [];

    public List<IEventSymbol> Events { get; } = [];

    /// <summary>Gets the operators. Operators with the same Python name form one function.</summary>
    public List<ScriptFunction> Operators { get; } = [];

    public List<Overload> Constructors { get; } = [];

    void FindHierarchy()
    {
        hierarchy.Add(exported.Symbol);
        // An interface has no BaseType, so the loop below does nothing for it and its inherited
        // members come from AllInterfaces.
        hierarchy.AddRange(exported.Symbol.TypeKind == TypeKind.Interface ? exported.Symbol.AllInterfaces : []);
        for (INamedTypeSymbol? current = exported.Symbol.BaseType; current is not null; current = current.BaseType)
        {
            // The walk ends without a Base, and the members of object and ValueType themselves are
            // not read.
            if (current.SpecialType is SpecialType.System_Object or SpecialType.System_ValueType)
                return;
            // A base class exported without members does not end the walk, as it provides nothing
            // to inherit. For C : B : A, where only C and A are exported with members, the
            // hierarchy is C and B, and Base is A.
            if (exports.Find(current) is { WithoutMembers: false } baseClass)
            {
                Base = baseClass;
                return;
            }
            hierarchy.Add(current);
        }
    }

    /// <summary>Reads a member. An override is skipped, because a call of the overridden member reaches it.</summary>
    void Read(ISymbol member)
    {
        // An override is read only if it is marked itself. Static abstract members of interfaces
        // are skipped in any case, because they cannot be called through the interface type.
        if (member.IsOverride && !ExportedTypes.IsMarked(member) || member is { IsStatic: true, IsAbstract: true })
            return;
        switch (member)
        {
            // Conversion operators and property accessors are methods of other kinds. They match
            // no case and are passed over without an entry in the omitted members.
            case IMethodSymbol { MethodKind: MethodKind.UserDefinedOperator } method:
                ReadOperator(method);
                break;
            case IMethodSymbol { MethodKind: MethodKind.Ordinary } method when !commonMembers.Contains(method.Name):
                // Functions holds only methods of this class and of more derived ones at this
                // point, so a match means that the method is hidden in C# too.
                if (!Functions.Any(existing => existing.Name == method.Name && Hides(existing, method)))
                    Add(method, method.Parameters);
                break;
            case IPropertySymbol property when IsNew(property):
                ReadProperty(property);
                break;
            case IFieldSymbol field when IsNew(field):
                Add(field, canWrite: !field.IsReadOnly && !field.IsConst);
                break;
            case IEventSymbol { Type: var type } eventSymbol when IsNew(eventSymbol):
                if (exports.Conversions.Find(type) is null)
                    AddOmission(eventSymbol.Name, type);
                else
                    Events.Add(eventSymbol);
                break;
        }
    }

    /// <summary>
    /// Compares the number and types of the parameters, but not the result or ref and out. The
    /// default comparer also ignores nullable annotations. The length check is needed because Zip
    /// stops at the shorter list: without it, M(int) would hide M(int, string). Two methods without
    /// parameters match.
    /// </summary>
    static bool Hides(ScriptFunction function, IMethodSymbol method) =>
        function.Overloads.Any(existing =>
            existing.Method.Parameters.Length == method.Parameters.Length
            && existing
                .Method.Parameters.Zip(method.Parameters, (a, b) => SymbolEqualityComparer.Default.Equals(a.Type, b.Type))
                .All(isSame => isSame)
        );

    /// <summary>
    /// Determines whether no property or event with the same name was added yet. Derived classes are read first.
    /// </summary>
    bool IsNew(ISymbol member) =>
        Properties.All(existing => existing.Name != member.Name) && Events.All(existing => existing.Name != member.Name);

    void ReadProperty(IPropertySymbol property)
    {
        if (property.IsIndexer)
            omittedMembers.Add($"{exported.ScriptName}.{property.ToDisplayString(ShortNameFormat)}: indexers are not supported");
        else if (property.GetMethod is { DeclaredAccessibility: Accessibility.Public })
            Add(property, canWrite: property.SetMethod is { DeclaredAccessibility: Accessibility.Public, IsInitOnly: false });
    }

    void Add(ISymbol member, bool canWrite)
    {
        // Uses the type from CallEmitter and not the declared one, so that a property with
        // AllowNull gets a conversion that accepts None.
        ITypeSymbol type = CallEmitter.GetValueType(member);
        if (exports.Conversions.Find(type) is { } conversion)
            Properties.Add(new(member.Name, member, conversion, canWrite, isConstant: member.IsStatic));
        else
            AddOmission(member.Name, type);
    }

    void Add(IMethodSymbol method, IEnumerable<IParameterSymbol> parameters)
    {
        // The overload comes first, so that a method that cannot be converted leaves no empty
        // function behind.
        if (CreateOverload(method, parameters) is not { } overload)
            return;
        // An extension method is static in C#, but scripts call it on an object. The first
        // overload decides this flag for the whole function.
        bool isStatic = method.IsStatic && !method.IsExtensionMethod;
        ScriptFunction? function = Functions.FirstOrDefault(existing => existing.Name == method.Name);
        if (function is null)
            Functions.Add(function = new(method.Name, isStatic));
        function.Overloads.Add(overload);
    }

    /// <summary>Adds the inherited overloads of a method, which would otherwise be hidden by the new ones.</summary>
    void AddInheritedOverloads(ScriptFunction function)
    {
        // Climbs from Base through all its ancestors. If the class declares Move(int) and a base
        // has Move(int) and Move(string), only Move(string) is added. Each added overload takes
        // part in later Hides checks, so the nearest declaration wins. Overrides are skipped
        // because the loop reaches the method they override. Failed conversions are not listed
        // under this class.
        for (INamedTypeSymbol? current = Base?.Symbol; current is not null; current = current.BaseType)
            foreach (IMethodSymbol method in current.GetMembers(function.Name).OfType<IMethodSymbol>())
                if (
                    method is { DeclaredAccessibility: Accessibility.Public, IsOverride: false }
                    && !ExportedTypes.IsExcluded(method)
                    && !Hides(function, method)
                    && CreateOverload(method, method.Parameters, reportOmission: false) is { } overload
                )
                    function.Overloads.Add(overload);
    }

    void ReadOperator(IMethodSymbol method)
    {
        // The pattern also fails if FindOperator returns null. Operators outside the supported set
        // are skipped without an entry in the omitted members.
        if (SpecialMethods.FindOperator(method.Name) is not var (name, _) || !operators.Contains(name))
            return;
        // Scripts compare objects of classes by identity.
        if (name == "__eq__" && !exported.Symbol.IsValueType)
            return;
        if (CreateOverload(method, method.Parameters) is not { } overload)
            return;
        ScriptFunction? function = Operators.FirstOrDefault(existing => existing.Name == name);
        // Both operands arrive as parameters, so the function has no object of its own and is
        // static.
        if (function is null)
            Operators.Add(function = new(name, isStatic: true));
        function.Overloads.Add(overload);
    }

    /// <summary>
    /// Inequality needs no name here, because CallEmitter.GetOperation writes one comparison that
    /// serves both == and != from the "__eq__" overload.
    /// </summary>
    static readonly HashSet<string> operators = ["__add__", "__sub__", "__mul__", "__truediv__", "__neg__", "__eq__"];

    /// <summary>
    /// Determines whether scripts can create instances. If the constructor of a class is excluded from scripts, its derived
    /// classes cannot be created either.
    /// </summary>
    bool CanBeConstructed()
    {
        if (exported.Symbol is { IsAbstract: true } or { TypeKind: TypeKind.Interface })
            return false;
        // The walk starts at the class itself and does not stop at Base. One excluded constructor
        // on any level is enough to block creation, even if others are public.
        for (INamedTypeSymbol? current = exported.Symbol; current is not null; current = current.BaseType)
            if (current.InstanceConstructors.Any(ExportedTypes.IsExcluded))
                return false;
        return true;
    }

    void ReadConstructor(IMethodSymbol constructor)
    {
        // Constructors with ref or out parameters are dropped without an entry.
        // CallEmitter.GetConstruction declares no local variables for them, so the generated call
        // would refer to an undeclared "r0".
        bool hasReferenceParameters = constructor.Parameters.Any(parameter => parameter.RefKind is RefKind.Ref or RefKind.Out);
        if (!hasReferenceParameters && CreateOverload(constructor, constructor.Parameters) is { } overload)
            Constructors.Add(overload);
    }

    /// <summary>
    /// Returns the method with the conversions of its parameters and result, or null if a type cannot be converted.
    /// </summary>
    Overload? CreateOverload(IMethodSymbol method, IEnumerable<IParameterSymbol> parameterSymbols, bool reportOmission = true)
    {
        if (method.IsGenericMethod)
        {
            // A generic method is not exported in any case. It is listed as omitted only if its
            // class has no other method of that name that is not generic: Get<T>() alone is
            // listed, but next to Get(Type) it is dropped silently.
            bool hasOther = method
                .ContainingType.GetMembers(method.Name)
                .OfType<IMethodSymbol>()
                .Any(other => !other.IsGenericMethod);
            if (reportOmission && !hasOther)
                omittedMembers.Add($"{GetDisplayName(method)}: generic, without an overload that takes a Type");
            return null;
        }
        var parameters = new List<Parameter>();
        foreach (IParameterSymbol parameter in parameterSymbols)
        {
            // One parameter without a conversion drops the whole overload, and the first such type
            // is the one reported. FindForArgument is used here because it lets scripts pass None
            // where Find alone would refuse it.
            if (exports.Conversions.FindForArgument(parameter.Type) is not { } conversion)
                return Omit(parameter.Type);
            // An "in" parameter does not count as by reference and is passed like an ordinary
            // value.
            bool byReference = parameter.RefKind is RefKind.Ref or RefKind.Out;
            parameters.Add(new(parameter.Name, conversion, DefaultValues.GetExpression(parameter), byReference));
        }
        // A null result makes CallEmitter return None after the call.
        if (method.ReturnsVoid || method.MethodKind == MethodKind.Constructor)
            return new(method, parameters, null);
        return exports.Conversions.Find(method.ReturnType) is { } result
            ? new(method, parameters, result)
            : Omit(method.ReturnType);

        // Returns null in both cases, so that callers can report and leave in one statement.
        Overload? Omit(ITypeSymbol type)
        {
            if (reportOmission)
                omittedMembers.Add($"{GetDisplayName(method)}: {GetReason(type)}");
            return null;
        }
    }

    string GetDisplayName(IMethodSymbol method) => $"{exported.ScriptName}.{method.ToDisplayString(ShortNameFormat)}";

    void AddOmission(string member, ITypeSymbol type) => omittedMembers.Add($"{exported.ScriptName}.{member}: {GetReason(type)}");

    static string GetReason(ITypeSymbol type) => $"{type.ToDisplayString(ShortNameFormat)} cannot be converted";

    /// <summary>
    /// Leaves out namespaces and containing types but keeps parameter types and ref or out, so that
    /// overloads can be told apart in the list, as in "Door.Move(int, ref float)".
    /// </summary>
    static readonly SymbolDisplayFormat ShortNameFormat = new(
        memberOptions: SymbolDisplayMemberOptions.IncludeParameters,
        parameterOptions: SymbolDisplayParameterOptions.IncludeType | SymbolDisplayParameterOptions.IncludeParamsRefOut,
        genericsOptions: SymbolDisplayGenericsOptions.IncludeTypeParameters,
        miscellaneousOptions: SymbolDisplayMiscellaneousOptions.UseSpecialTypes
    );
}
