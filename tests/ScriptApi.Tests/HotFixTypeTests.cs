/*
 * Finds the types used with HotFix.Replaces by reading the metadata of the assemblies that
 * VAzavizBinder's assembly references, and checks that each can pass between C# and scripts.
 * GetHotFixTypes yields the type arguments of the calls in one module, and IsConvertible judges
 * each type, with IsContainer and GetTypeHierarchy deciding on generic types and exported base
 * classes.
 */
using System.Reflection;
using ScriptHost;

namespace ScriptApi.Tests;

public class HotFixTypeTests
{
    /// <summary>If a parameter type cannot be converted, the method fails as soon as a script replaces it.</summary>
    [Fact]
    public void TypesOfReplaceableMethodsCanBeConverted()
    {
        HashSet<string> exported =
        [
            .. typeof(VAzavizBinder).Assembly.GetCustomAttribute<ScriptBindingsAttribute>()!.Classes.Split('\n'),
        ];
        var types = typeof(VAzavizBinder)
            .Assembly.GetReferencedAssemblies()
            .Select(Assembly.Load)
            .SelectMany(assembly => assembly.Modules)
            .SelectMany(GetHotFixTypes)
            .ToHashSet();
        // Without this check, a scan that finds nothing would pass, as an empty set has no
        // inconvertible types.
        Assert.True(types.Count > 20, "Calls of HotFix.Replaces were not found.");
        Assert.Equal([], types.Where(type => !IsConvertible(type)));

        // Arrays and generic types are judged by their parts: Dictionary<string, int[]> passes
        // because it is a container, string is listed and int is primitive. Other classes also
        // pass through an exported base class.
        bool IsConvertible(Type type) =>
            type.IsArray ? IsConvertible(type.GetElementType()!)
            : type.IsGenericType ? IsContainer(type) && type.GetGenericArguments().All(IsConvertible)
            : type.IsPrimitive
                || type.IsEnum
                || convertibleTypes.Contains(type)
                || GetTypeHierarchy(type)
                    .Any(baseType => exported.Contains($"{baseType.Namespace}.{baseType.Name}".TrimStart('.')));
    }

    /// <summary>
    /// Interfaces count too if a List or Dictionary of the same arguments can be assigned to them,
    /// such as IList&lt;int&gt;.
    /// </summary>
    static bool IsContainer(Type type) =>
        type.IsSubclassOf(typeof(Delegate))
        || Nullable.GetUnderlyingType(type) is not null
        || type.GetGenericArguments() switch
        {
            [var item] => type.IsAssignableFrom(typeof(List<>).MakeGenericType(item)),
            [var key, var value] => type.IsAssignableFrom(typeof(Dictionary<,>).MakeGenericType(key, value)),
            _ => false,
        };

    static readonly Type[] convertibleTypes =
    [
        typeof(string),
        typeof(object),
        typeof(Type),
        typeof(Engine.Vector3),
        typeof(Engine.Quaternion),
        typeof(Interpreter.Binding.PyObject),
    ];

    static IEnumerable<Type> GetTypeHierarchy(Type? type)
    {
        for (; type is not null; type = type.BaseType)
            yield return type;
    }

    /// <summary>Returns the types of the arguments that a module's methods pass to <see cref="HotFix"/>.</summary>
    static IEnumerable<Type> GetHotFixTypes(Module module)
    {
        // The high byte of a metadata token selects the table of generic method instantiations and
        // the rest is the row, counted from 1, so row 3 is 0x2B000003.
        const int MethodSpecifications = 0x2B000000;
        for (int row = 1; ; row++)
        {
            MethodBase? method;
            try
            {
                method = module.ResolveMethod(MethodSpecifications + row);
            }
            catch (ArgumentOutOfRangeException)
            {
                // The row after the last one ends the scan. This exception derives from
                // ArgumentException, so its catch must come before the next one.
                yield break;
            }
            catch (Exception e) when (e is ArgumentException or BadImageFormatException)
            {
                // The call is inside a generic method, whose type arguments are unknown.
                continue;
            }
            if (method is { Name: nameof(HotFix.Replaces) } && method.DeclaringType == typeof(HotFix))
                foreach (Type type in method.GetGenericArguments())
                    yield return type;
        }
    }
}
