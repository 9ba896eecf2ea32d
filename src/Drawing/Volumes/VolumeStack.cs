namespace Engine.Rendering;

/// <summary>
/// The blended settings for a camera, with one instance per component type. Settings that no volume overrides have their default
/// values.
/// </summary>
public sealed class VolumeStack
{
    readonly Dictionary<Type, BlendedComponent> entries = [];

    /// <summary>
    /// Gets whether the last update has recalculated the values, because the camera, volumes or settings have changed.
    /// </summary>
    public bool Dirty { get; internal set; }

    public VolumeComponent GetComponent(Type type) => Entry(type).Result;

    public T GetComponent<T>()
        where T : VolumeComponent => (T)Entry(typeof(T)).Result;

    internal void Reset()
    {
        foreach (BlendedComponent entry in entries.Values)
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

    BlendedComponent Entry(Type type)
    {
        if (!entries.TryGetValue(type, out BlendedComponent? entry))
            entries[type] = entry = new(type);
        return entry;
    }

    sealed class BlendedComponent(Type type)
    {
        public readonly VolumeComponent Result = (VolumeComponent)Activator.CreateInstance(type)!;
        public readonly VolumeParameter[] Defaults = ((VolumeComponent)Activator.CreateInstance(type)!).Settings;
    }
}
