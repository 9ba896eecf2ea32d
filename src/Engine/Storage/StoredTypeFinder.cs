using System.Collections.Concurrent;

namespace Engine;

/// <summary>Finds the types that files refer to by their full names, such as Engine.Camera.</summary>
static class StoredTypeFinder
{
    static readonly ConcurrentDictionary<string, Type?> cache = new();

    /// <summary>
    /// Returns the type with the given name, or null if there is none. A missing type is only logged the first time. Throws a
    /// <see cref="StoredFormatException"/> if the type is abstract or not derived from <paramref name="baseType"/>.
    /// </summary>
    internal static Type? Find(string name, Type baseType, StoreReader reader)
    {
        if (!cache.TryGetValue(name, out var type))
        {
            cache[name] = type = FindInAssemblies(name);
            if (type is null)
                reader.Report($"there is no type {name}. It is ignored here and in all other places.");
        }
        if (type is not null && (type.IsAbstract || !type.IsAssignableTo(baseType)))
            throw new StoredFormatException($"{name} is not a {baseType.Name}");
        return type;
    }

    static Type? FindInAssemblies(string name) =>
        Features.Assemblies.Select(assembly => assembly.GetType(name)).FirstOrDefault(type => type is not null);
}
