namespace Engine.Rendering;

/// <summary>A set of volume components with at most one of each type. Several volumes can share a profile.</summary>
[ScriptApi]
public sealed class VolumeProfile : SettingsAsset
{
    [Stored]
    public List<VolumeComponent> components
    {
        get;
        set
        {
            // A list from a script can contain null.
            value.RemoveAll(component => component is null);
            field = value;
            VolumeParameter.CountChange();
        }
    } = [];

    /// <summary>Removes components that could not be loaded, because their type does not exist.</summary>
    public override void OnLoad() => components.RemoveAll(component => component is null);

    /// <summary>
    /// Returns the component of a type and adds it if necessary. If <paramref name="overrides"/> is true, all settings of a new
    /// component are overridden.
    /// </summary>
    public VolumeComponent Add(Type type, bool overrides = false)
    {
        if (Get(type) is { } existingComponent)
            return existingComponent;
        var component = (VolumeComponent)Activator.CreateInstance(type)!;
        if (overrides)
            component.SetAllOverridesTo(true);
        components.Add(component);
        VolumeParameter.CountChange();
        return component;
    }

    public T Add<T>(bool overrides = false)
        where T : VolumeComponent => (T)Add(typeof(T), overrides);

    /// <summary>Returns the component with exactly this type, or null.</summary>
    public VolumeComponent? Get(Type type)
    {
        foreach (VolumeComponent component in components)
            if (component.GetType() == type)
                return component;
        return null;
    }

    public T? Get<T>()
        where T : VolumeComponent => (T?)Get(typeof(T));

    /// <summary>Returns a copy of the profile with copies of its components.</summary>
    internal VolumeProfile Copy() => new() { name = name, components = components.ConvertAll(component => component.Copy()) };

    public bool Remove(Type type)
    {
        if (Get(type) is not { } component)
            return false;
        components.Remove(component);
        VolumeParameter.CountChange();
        return true;
    }
}
