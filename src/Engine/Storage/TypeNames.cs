using System.Collections.Concurrent;
using System.Reflection;

namespace Engine;

/// <summary>The types that files name: by their full names, such as Engine.Camera.</summary>
static class TypeNames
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

    /// <summary>Looks through the assemblies that know the engine, those included that nothing has used yet.</summary>
    static Type? Search(string name)
    {
        var waiting = new Queue<Assembly>(AppDomain.CurrentDomain.GetAssemblies().Where(KnowsEngine));
        var seen = waiting.Select(assembly => assembly.GetName().Name!).ToHashSet();
        while (waiting.TryDequeue(out var assembly))
        {
            if (assembly.GetType(name) is { } found)
                return found;
            foreach (var reference in assembly.GetReferencedAssemblies())
                if (seen.Add(reference.Name!) && Load(reference) is { } next && KnowsEngine(next))
                    waiting.Enqueue(next);
        }
        return null;
    }

    static bool KnowsEngine(Assembly assembly)
    {
        var engine = typeof(TypeNames).Assembly;
        return assembly == engine
            || (
                !assembly.IsDynamic
                && assembly.GetReferencedAssemblies().Any(reference => reference.Name == engine.GetName().Name)
            );
    }

    static Assembly? Load(AssemblyName name)
    {
        // The class library never uses the engine.
        if (name.Name!.StartsWith("System", StringComparison.Ordinal))
            return null;
        try
        {
            return Assembly.Load(name);
        }
        catch (FileNotFoundException)
        {
            return null; // Something that is needed only to build.
        }
    }
}
