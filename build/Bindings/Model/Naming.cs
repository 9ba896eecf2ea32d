using System.Text;
using Microsoft.CodeAnalysis;

namespace Bindings.Model;

/// <summary>Determines the names of members in scripts.</summary>
static class Naming
{
    /// <summary>Converts a name to snake_case: "MaxSpeed" and "maxSpeed" become "max_speed".</summary>
    public static string SnakeCase(string name)
    {
        var result = new StringBuilder();
        for (int i = 0; i < name.Length; i++)
        {
            bool startsWord =
                char.IsUpper(name[i])
                && i > 0
                && name[i - 1] != '_'
                && (!char.IsUpper(name[i - 1]) || (i + 1 < name.Length && char.IsLower(name[i + 1])));
            if (startsWord)
                result.Append('_');
            result.Append(char.ToLowerInvariant(name[i]));
        }
        return result.ToString();
    }

    /// <summary>
    /// Returns the name that the member's attribute declares. Otherwise, methods and constants keep their C# names, unless the
    /// module uses snake_case. All other members get snake_case names in every module.
    /// </summary>
    public static string GetName(ISymbol member, AttributeData? attribute, bool snakeCase)
    {
        if (attribute?.ConstructorArguments.FirstOrDefault().Value is string explicitName)
            return explicitName;
        bool isUnchanged = !snakeCase && member is IMethodSymbol or IFieldSymbol { IsConst: true };
        return isUnchanged ? member.Name : SnakeCase(member.Name);
    }
}
