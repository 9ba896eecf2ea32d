using System.Reflection;

namespace Engine.Rendering;

/// <summary>
/// The base class for groups of settings that volumes blend, such as bloom or fog. Subclasses declare each setting as a field of
/// type <see cref="VolumeParameter"/>. All such fields are automatically blended, stored and compared.
/// </summary>
[ScriptApi]
public abstract class VolumeComponent : SettingsAsset
{
    static readonly Dictionary<Type, FieldInfo[]> fieldsByType = [];

    [Stored("active")]
    bool isEnabled = true;
    readonly FieldInfo[] fields;
    readonly VolumeParameter[] settings;

    protected VolumeComponent()
    {
        fields = GetFields(GetType());
        settings = new VolumeParameter[fields.Length];
    }

    /// <summary>Gets or sets whether volumes apply this component.</summary>
    public bool active
    {
        get => isEnabled;
        set
        {
            if (isEnabled == value)
                return;
            isEnabled = value;
            VolumeParameter.CountChange();
        }
    }

    /// <summary>Gets the settings in the order of their declaration, starting with those of the base class.</summary>
    public IReadOnlyList<VolumeParameter> parameters => Settings;

    internal VolumeParameter[] Settings
    {
        get
        {
            DetectReplacedSettings();
            return settings;
        }
    }

    public void SetAllOverridesTo(bool state)
    {
        foreach (VolumeParameter setting in Settings)
            setting.overrideState = state;
    }

    /// <summary>Returns a hash code of all values. It is equal for components of the same type with equal values.</summary>
    public int GetValueHash()
    {
        var hash = new HashCode();
        foreach (VolumeParameter setting in Settings)
            hash.Add(setting.GetValueHash());
        return hash.ToHashCode();
    }

    /// <summary>Detects settings that scripts have replaced with other objects, and counts them as changes.</summary>
    internal void DetectReplacedSettings()
    {
        for (int i = 0; i < fields.Length; i++)
        {
            if (fields[i].GetValue(this) is not VolumeParameter setting)
            {
                // A script has set the field to null. Restore the default.
                setting = (VolumeParameter)fields[i].GetValue(Activator.CreateInstance(GetType()))!;
                fields[i].SetValue(this, setting);
            }
            if (settings[i] == setting)
                continue;
            if (settings[i] is not null)
                VolumeParameter.CountChange();
            settings[i] = setting;
        }
    }

    /// <summary>Returns a copy with the same values and overrides.</summary>
    internal VolumeComponent Copy()
    {
        var copy = (VolumeComponent)Activator.CreateInstance(GetType())!;
        copy.name = name;
        copy.isEnabled = isEnabled;
        foreach (var (from, to) in Settings.Zip(copy.Settings))
        {
            to.CopyValue(from);
            to.overrideState = from.overrideState;
        }
        return copy;
    }

    static FieldInfo[] GetFields(Type type)
    {
        if (fieldsByType.TryGetValue(type, out FieldInfo[]? fields))
            return fields;
        var bases = new Stack<Type>();
        for (Type? level = type; level != typeof(VolumeComponent); level = level.BaseType!)
            bases.Push(level);
        const BindingFlags DeclaredFields =
            BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;
        return fieldsByType[type] = bases
            .SelectMany(level => level.GetFields(DeclaredFields).OrderBy(field => field.MetadataToken))
            .Where(field => field.FieldType.IsAssignableTo(typeof(VolumeParameter)))
            .ToArray();
    }
}
