namespace Engine.Rendering;

/// <summary>
/// The settings that hold for one camera: for each component type an instance that all volumes around the camera have
/// been blended into, or one with the defaults where none says anything.
/// </summary>
public sealed class VolumeStack
{
    readonly Dictionary<Type, Blended> entries = [];

    /// <summary>
    /// Whether the values were blended anew at the latest update: on the first one, when another camera's values were in
    /// the stack before, and when volumes or settings changed.
    /// </summary>
    public bool Dirty { get; internal set; }

    public VolumeComponent GetComponent(Type type) => Entry(type).Result;

    public T GetComponent<T>()
        where T : VolumeComponent => (T)Entry(typeof(T)).Result;

    internal void Reset()
    {
        foreach (Blended entry in entries.Values)
        {
            VolumeParameter[] settings = entry.Result.Settings;
            for (int i = 0; i < settings.Length; i++)
                settings[i].CopyValue(entry.Defaults[i]);
        }
    }

    internal void Apply(VolumeComponent component, float weight)
    {
        VolumeParameter[] from = component.Settings;
        VolumeParameter[] to = Entry(component.GetType()).Result.Settings;
        for (int i = 0; i < from.Length; i++)
        {
            if (from[i].overrideState)
                to[i].BlendTowards(from[i], weight);
        }
    }

    Blended Entry(Type type)
    {
        if (!entries.TryGetValue(type, out Blended? entry))
            entries[type] = entry = new(type);
        return entry;
    }

    sealed class Blended(Type type)
    {
        public readonly VolumeComponent Result = (VolumeComponent)Activator.CreateInstance(type)!;
        public readonly VolumeParameter[] Defaults = ((VolumeComponent)Activator.CreateInstance(type)!).Settings;
    }
}
