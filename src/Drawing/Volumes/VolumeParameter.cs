using System.Text.Json;

namespace Engine.Rendering;

/// <summary>
/// One setting of a volume component. A volume changes the picture only by the settings whose override state is on.
/// </summary>
[ScriptApi]
[StoredAs(typeof(VolumeParameterFormat<>))]
public abstract class VolumeParameter(bool overrideState)
{
    /// <summary>
    /// Counts every change of any setting in any profile, so that a frame in which nothing changed is told by one comparison.
    /// </summary>
    internal static int Changes { get; private set; }

    public bool overrideState
    {
        get;
        set
        {
            if (field == value)
                return;
            field = value;
            NoteChange();
        }
    } = overrideState;

    internal static void NoteChange() => Changes++;

    /// <summary>Whether files can hold the values of a type of parameter.</summary>
    internal static bool CanStore(Type parameter)
    {
        for (Type? type = parameter; type is not null; type = type.BaseType)
        {
            if (type.IsGenericType && type.GetGenericTypeDefinition() == typeof(VolumeParameter<>))
                return ValueFormat.Of(type.GenericTypeArguments[0]) is not null;
        }
        return false;
    }

    /// <summary>Takes the other parameter's value as it stands, unclamped and uncounted.</summary>
    internal abstract void CopyValue(VolumeParameter from);

    /// <summary>Moves the value towards that of <paramref name="target"/>; the weight is above 0 and at most 1.</summary>
    internal abstract void BlendTowards(VolumeParameter target, float weight);

    internal abstract int GetValueHash();

    /// <summary>Files hold the value alone when it is overridden, and wrapped when the volume leaves the setting to others.</summary>
    internal abstract void Read(JsonElement json, StoreReader reader);

    internal abstract void Write(VolumeParameter? over, StoreWriter writer);
}

/// <summary>
/// A setting of any type. Types without a middle between two values (switches, counts, enumerations, textures, objects)
/// take the stronger volume's value as soon as it has any weight.
/// </summary>
public class VolumeParameter<T> : VolumeParameter
{
    const string NotOverridden = "notOverridden";

    T setting;

    /// <summary>The first value is taken as given, also outside the range that later ones are held to.</summary>
    public VolumeParameter(T value, bool overrideState = false)
        : base(overrideState) => setting = value;

    public T value
    {
        get => setting;
        set
        {
            if (!IsNumber(value))
            {
                Debug.LogError($"A setting of a volume cannot be {value}. It stays at {setting}.");
                return;
            }
            T allowed = Restrict(value);
            if (EqualityComparer<T>.Default.Equals(setting, allowed))
                return;
            setting = allowed;
            NoteChange();
        }
    }

    /// <summary>Sets the value and turns its override on.</summary>
    public void Override(T value)
    {
        this.value = value;
        overrideState = true;
    }

    /// <summary>What is no number would spread over the whole picture.</summary>
    static bool IsNumber(T value)
    {
        Vector4 parts = value switch
        {
            float number => new(number, 0f, 0f, 0f),
            Vector2 vector => (Vector3)vector,
            Vector3 vector => vector,
            Vector4 vector => vector,
            Color color => color,
            _ => default,
        };
        return !(float.IsNaN(parts.x) || float.IsNaN(parts.y) || float.IsNaN(parts.z) || float.IsNaN(parts.w));
    }

    /// <summary>The nearest value inside the parameter's range.</summary>
    protected virtual T Restrict(T value) => value;

    protected virtual T Blend(T from, T to, float weight) => to;

    internal override void CopyValue(VolumeParameter from) => setting = ((VolumeParameter<T>)from).setting;

    internal override void BlendTowards(VolumeParameter target, float weight)
    {
        T to = ((VolumeParameter<T>)target).setting;
        T between = weight < 1f ? Blend(setting, to, weight) : to;
        // On the way from an endless value there is no other.
        setting = IsNumber(between) ? between : to;
    }

    internal override int GetValueHash() => setting is null ? 0 : EqualityComparer<T>.Default.GetHashCode(setting);

    internal override void Read(JsonElement json, StoreReader reader)
    {
        bool isLeft = false;
        if (json.ValueKind == JsonValueKind.Object && json.TryGetProperty(NotOverridden, out JsonElement inner))
            (json, isLeft) = (inner, true);
        T read = setting;
        reader.Read(ValueFormat.Of<T>(), ref read, json, "value");
        value = read;
        overrideState = !isLeft;
    }

    internal override void Write(VolumeParameter? over, StoreWriter writer)
    {
        if (!overrideState)
        {
            writer.Json.WriteStartObject();
            writer.Json.WritePropertyName(NotOverridden);
        }
        if (over is VolumeParameter<T> present)
            ValueFormat.Of<T>().Write(setting, present.setting, writer);
        else
            ValueFormat.Of<T>().Write(setting, writer);
        if (!overrideState)
            writer.Json.WriteEndObject();
    }

    public override string ToString() => $"{setting}{(overrideState ? "" : " (not overridden)")}";
}
