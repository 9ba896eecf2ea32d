using System.Collections.Concurrent;

namespace Engine;

/// <summary>Finds the types that files refer to by their full names, such as Engine.Camera.</summary>
static class StoredTypeNames
{
    static readonly ConcurrentDictionary<string, Type?> known = new();

    /// <summary>
    /// Returns the type with the given name, or null if there is none. A missing type is only logged the first time.
    /// </summary>
    internal static Type? Find(string name, Type kind, StoreReader reader)
    {
        if (!known.TryGetValue(name, out var type))
        {
            known[name] = type = Search(name);
            if (type is null)
                reader.Report($"there is no type {name}. It is ignored here and in all other places.");
        }
        if (type is not null && (type.IsAbstract || !type.IsAssignableTo(kind)))
            throw new StoredFormException($"{name} is not a {kind.Name}");
        return type;
    }

    static Type? Search(string name) =>
        Features.Assemblies.Select(assembly => assembly.GetType(name)).FirstOrDefault(type => type is not null);
}
