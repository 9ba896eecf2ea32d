using System.Collections.Concurrent;

namespace Engine;

/// <summary>The types that files name: by their full names, such as Engine.Camera.</summary>
static class StoredTypeNames
{
    static readonly ConcurrentDictionary<string, Type?> known = new();

    /// <summary>The type of that name; null when there is none, which is reported the first time.</summary>
    internal static Type? Find(string name, Type kind, StoreReader reader)
    {
        if (!known.TryGetValue(name, out var type))
        {
            known[name] = type = Search(name);
            if (type is null)
                reader.Report($"there is no type {name}; it is left out, here and elsewhere");
        }
        if (type is not null && (type.IsAbstract || !type.IsAssignableTo(kind)))
            throw new StoredFormException($"{name} is no {kind.Name}");
        return type;
    }

    static Type? Search(string name) =>
        Features.Assemblies.Select(assembly => assembly.GetType(name)).FirstOrDefault(type => type is not null);
}
