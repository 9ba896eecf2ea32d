namespace Engine.Rendering;

/// <summary>
/// Assigns consecutive IDs to names, starting with 1. They stay the same until the process ends. ID 0 is the empty name.
/// </summary>
sealed class NameTable
{
    readonly Lock gate = new();
    readonly Dictionary<string, int> ids = [];
    readonly List<string> names = [""];

    public int GetId(string name)
    {
        if (string.IsNullOrEmpty(name))
            return 0;
        lock (gate)
        {
            if (ids.TryGetValue(name, out int id))
                return id;
            names.Add(name);
            return ids[name] = names.Count - 1;
        }
    }

    public string GetName(int id)
    {
        lock (gate)
            return (uint)id < (uint)names.Count ? names[id] : "";
    }
}
