using System.Reflection;

namespace Engine.Rendering;

/// <summary>
/// A group of settings that volumes blend, such as the bloom or the fog. A subclass declares its settings as fields that
/// hold a <see cref="VolumeParameter"/>; nothing else is needed for them to be blended, stored and compared.
/// </summary>
[ScriptApi]
public abstract class VolumeComponent : SettingsAsset
{
    static readonly Dictionary<Type, FieldInfo[]> declared = [];

    [Stored("active")]
    bool isOn = true;
    VolumeParameter[]? settings;

    /// <summary>Whether the volume applies this component at all.</summary>
    public bool active
    {
        get => isOn;
        set
        {
            if (isOn == value)
                return;
            isOn = value;
            VolumeParameter.NoteChange();
        }
    }

    /// <summary>The settings in the order of their declaration, those of base classes first.</summary>
    public IReadOnlyList<VolumeParameter> parameters => Settings;

    internal VolumeParameter[] Settings => settings ??= Collect();

    public void SetAllOverridesTo(bool state)
    {
        foreach (VolumeParameter setting in Settings)
            setting.overrideState = state;
    }

    /// <summary>Equal for components of one type whose settings all have equal values.</summary>
    public int GetValueHash()
    {
        var hash = new HashCode();
        foreach (VolumeParameter setting in Settings)
            hash.Add(setting.GetValueHash());
        return hash.ToHashCode();
    }

    /// <summary>A component of the same type with the same settings and overrides.</summary>
    internal VolumeComponent Copy()
    {
        var copy = (VolumeComponent)Activator.CreateInstance(GetType())!;
        copy.name = name;
        copy.isOn = isOn;
        for (int i = 0; i < Settings.Length; i++)
        {
            copy.Settings[i].CopyValue(Settings[i]);
            copy.Settings[i].overrideState = Settings[i].overrideState;
        }
        return copy;
    }

    VolumeParameter[] Collect()
    {
        Type type = GetType();
        if (!declared.TryGetValue(type, out FieldInfo[]? fields))
        {
            var bases = new Stack<Type>();
            for (Type? level = type; level != typeof(VolumeComponent); level = level.BaseType!)
                bases.Push(level);
            const BindingFlags Own =
                BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;
            fields = bases
                .SelectMany(level => level.GetFields(Own).OrderBy(field => field.MetadataToken))
                .Where(field => field.FieldType.IsAssignableTo(typeof(VolumeParameter)))
                .ToArray();
            declared[type] = fields;
        }
        // A script may have set one to None: it counts as never set.
        return Array.ConvertAll(
            fields,
            field => (VolumeParameter)(field.GetValue(this) ?? field.GetValue(Activator.CreateInstance(type)))!
        );
    }
}
