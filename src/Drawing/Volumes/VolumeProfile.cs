namespace Engine.Rendering;

/// <summary>The components that a volume applies, at most one of each type; several volumes may share a profile.</summary>
[ScriptApi]
public sealed class VolumeProfile : SettingsAsset
{
    [Stored]
    public List<VolumeComponent> components
    {
        get;
        set
        {
            // A script's list may have empty places.
            value.RemoveAll(component => component is null);
            field = value;
            VolumeParameter.NoteChange();
        }
    } = [];

    /// <summary>A file may name components that there are not.</summary>
    public override void OnLoad() => components.RemoveAll(component => component is null);

    /// <summary>Adds a component, or gives the one that is there; overrides are switched on only for a new one.</summary>
    public VolumeComponent Add(Type type, bool overrides = false)
    {
        if (Get(type) is { } present)
            return present;
        var component = (VolumeComponent)Activator.CreateInstance(type)!;
        if (overrides)
            component.SetAllOverridesTo(true);
        components.Add(component);
        VolumeParameter.NoteChange();
        return component;
    }

    public T Add<T>(bool overrides = false)
        where T : VolumeComponent => (T)Add(typeof(T), overrides);

    /// <summary>The component of exactly this type, or null.</summary>
    public VolumeComponent? Get(Type type)
    {
        foreach (VolumeComponent component in components)
            if (component.GetType() == type)
                return component;
        return null;
    }

    public T? Get<T>()
        where T : VolumeComponent => (T?)Get(typeof(T));

    /// <summary>A profile of its own with the same components.</summary>
    internal VolumeProfile Copy() => new() { name = name, components = components.ConvertAll(component => component.Copy()) };

    public bool Remove(Type type)
    {
        if (Get(type) is not { } component)
            return false;
        components.Remove(component);
        VolumeParameter.NoteChange();
        return true;
    }
}
