using Microsoft.CodeAnalysis;

namespace Bindings.Model;

/// <summary>Reads the marked members of a C# type, and reports members that cannot be converted.</summary>
sealed class TypeReader
{
    const int MostParameters = 16;

    readonly Conversions conversions;
    readonly bool snakeCase;
    readonly BoundType type;

    /// <summary>
    /// Whether the type declares one error text for wrong arguments of all methods. The methods then accept no keyword
    /// arguments.
    /// </summary>
    readonly bool hasMisfit;

    TypeReader(INamedTypeSymbol symbol, Conversions conversions, bool snakeCase) =>
        (type, this.conversions, this.snakeCase, hasMisfit) = (
            new(symbol),
            conversions,
            snakeCase,
            Attributes.Find(symbol, Attributes.Type)?.Named<string>("Misfit") is not null
        );

    public static BoundType Read(INamedTypeSymbol symbol, Conversions conversions, bool snakeCase)
    {
        var reader = new TypeReader(symbol, conversions, snakeCase);
        foreach (ISymbol member in symbol.GetMembers())
            if (Attributes.Find(member, Attributes.Member) is { } attribute)
                reader.Read(member, attribute);
        return reader.type;
    }

    void Read(ISymbol member, AttributeData attribute)
    {
        switch (member)
        {
            case IMethodSymbol method when Attributes.Find(method, Attributes.Unmanaged) is not null:
                type.RawSlots.Add((attribute.Name(), method));
                break;
            case IMethodSymbol method:
                ReadFunction(method, attribute);
                break;
            case IPropertySymbol { GetMethod: { } getter } when IsSpecial(attribute):
                ReadFunction(getter, attribute);
                break;
            case IPropertySymbol property:
                // A setter that is less accessible than its property is not exported.
                bool canWrite =
                    property.SetMethod is { IsInitOnly: false } setter
                    && setter.DeclaredAccessibility == property.DeclaredAccessibility;
                ReadProperty(property, property.Type, canWrite, attribute);
                break;
            case IFieldSymbol field:
                ReadProperty(field, field.Type, !field.IsReadOnly && !field.IsConst, attribute);
                break;
        }
    }

    /// <summary>Determines whether a property implements a special method such as "__len__".</summary>
    static bool IsSpecial(AttributeData attribute) =>
        attribute.ConstructorArguments.FirstOrDefault().Value is string name && SpecialMethods.Find(name) is not null;

    void ReadFunction(IMethodSymbol method, AttributeData attribute)
    {
        string name =
            method.MethodKind == MethodKind.Constructor ? "__init__"
            : attribute.ConstructorArguments.FirstOrDefault().Value is null
            && SpecialMethods.OfOperator(method.Name) is { } special
                ? special.Method
            : Naming.Of(method, attribute, snakeCase);
        if (ReadMethod(method) is not { } overload)
            return;
        Function function = type.Function(name, method.IsStatic && !overload.TakesReceiver);
        function.Overloads.Add(overload);
        function.Doc ??= attribute.Named<string>("Doc");
        function.Misfit ??= attribute.Named<string>("Misfit");
        function.WrongObject ??= attribute.Named<string>("WrongObject");
        function.Positional |= attribute.Named<bool>("Positional") || function.Misfit is not null || hasMisfit;
    }

    void ReadProperty(ISymbol member, ITypeSymbol memberType, bool canWrite, AttributeData attribute)
    {
        if (conversions.Find(memberType) is not { } conversion)
        {
            Report(Diagnostics.NoWay, member, "value", member.Name, memberType.ToDisplayString());
            return;
        }
        string name = Naming.Of(member, attribute, snakeCase);
        type.Properties.Add(
            new(name, member, conversion, canWrite, isConstant: member.IsStatic)
            {
                Doc = attribute.Named<string>("Doc"),
                Misfit = attribute.Named<string>("Misfit"),
            }
        );
    }

    Overload? ReadMethod(IMethodSymbol method)
    {
        var parameters = new List<Parameter>();
        // The methods of a metaclass receive the class on which they are called.
        bool takesReceiver =
            method.ContainingType.IsStatic && Attributes.Find(method.ContainingType, Attributes.Type) is not null;
        foreach (IParameterSymbol parameter in method.Parameters.Skip(takesReceiver ? 1 : 0))
        {
            bool takesAll = parameter.Type.ToDisplayString() == Attributes.Namespace + ".PyArguments";
            Conversion? conversion = takesAll ? null : conversions.Find(parameter.Type);
            if (conversion?.Read is null && !takesAll)
            {
                Report(Diagnostics.NoWay, method, $"parameter {parameter.Name}", method.Name, parameter.Type.ToDisplayString());
                return null;
            }
            string name = Naming.Of(parameter, Attributes.Find(parameter, Attributes.Member), snakeCase);
            parameters.Add(new(name, conversion, Defaults.Of(parameter), parameter.RefKind == RefKind.Ref));
        }
        if (parameters.Count > MostParameters)
            Report(Diagnostics.TooManyParameters, method, method.Name);
        if (method.ReturnsVoid || method.MethodKind == MethodKind.Constructor)
            return new(method, parameters, null) { TakesReceiver = takesReceiver };
        if (conversions.Find(method.ReturnType) is { } result)
            return new(method, parameters, result) { TakesReceiver = takesReceiver };
        Report(Diagnostics.NoWay, method, "result", method.Name, method.ReturnType.ToDisplayString());
        return null;
    }

    void Report(DiagnosticDescriptor problem, ISymbol member, params object[] words) =>
        type.Problems.Add(Diagnostic.Create(problem, member.Locations.FirstOrDefault(), words));
}
