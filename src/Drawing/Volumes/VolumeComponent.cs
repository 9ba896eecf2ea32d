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
    readonly FieldInfo[] fields;
    readonly VolumeParameter[] settings;

    protected VolumeComponent()
    {
        fields = FieldsOf(GetType());
        settings = new VolumeParameter[fields.Length];
    }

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

    internal VolumeParameter[] Settings
    {
        get
        {
            NoticeReplaced();
            return settings;
        }
    }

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

    /// <summary>Scripts may put another setting in the place of one at any time, which counts as a change.</summary>
    internal void NoticeReplaced()
    {
        for (int i = 0; i < fields.Length; i++)
        {
            if (fields[i].GetValue(this) is not VolumeParameter setting)
            {
                // None counts as never set.
                setting = (VolumeParameter)fields[i].GetValue(Activator.CreateInstance(GetType()))!;
                fields[i].SetValue(this, setting);
            }
            if (settings[i] == setting)
                continue;
            if (settings[i] is not null)
                VolumeParameter.NoteChange();
            settings[i] = setting;
        }
    }

    /// <summary>A component of the same type with the same settings and overrides.</summary>
    internal VolumeComponent Copy()
    {
        var copy = (VolumeComponent)Activator.CreateInstance(GetType())!;
        copy.name = name;
        copy.isOn = isOn;
        foreach (var (from, to) in Settings.Zip(copy.Settings))
        {
            to.CopyValue(from);
            to.overrideState = from.overrideState;
        }
        return copy;
    }

    static FieldInfo[] FieldsOf(Type type)
    {
        if (declared.TryGetValue(type, out FieldInfo[]? fields))
            return fields;
        var bases = new Stack<Type>();
        for (Type? level = type; level != typeof(VolumeComponent); level = level.BaseType!)
            bases.Push(level);
        const BindingFlags Own = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;
        return declared[type] = bases
            .SelectMany(level => level.GetFields(Own).OrderBy(field => field.MetadataToken))
            .Where(field => field.FieldType.IsAssignableTo(typeof(VolumeParameter)))
            .ToArray();
    }
}
