using System.Text.Json;

namespace Engine.Rendering;

/// <summary>A setting of a volume component. Volumes only apply settings whose <see cref="overrideState"/> is true.</summary>
[ScriptApi]
[StoredAs(typeof(VolumeParameterFormat<>))]
public abstract class VolumeParameter(bool overrideState)
{
    /// <summary>
    /// Gets the number of changes of any setting in any profile. A frame without changes can be detected by comparing this
    /// number.
    /// </summary>
    internal static int ChangeCount { get; private set; }

    public bool overrideState
    {
        get;
        set
        {
            if (field == value)
                return;
            field = value;
            CountChange();
        }
    } = overrideState;

    internal static void CountChange() => ChangeCount++;

    /// <summary>Returns whether the values of a parameter type can be stored in files.</summary>
    internal static bool CanStore(Type parameter)
    {
        for (Type? type = parameter; type is not null; type = type.BaseType)
        {
            if (type.IsGenericType && type.GetGenericTypeDefinition() == typeof(VolumeParameter<>))
                return ValueFormat.Get(type.GenericTypeArguments[0]) is not null;
        }
        return false;
    }

    /// <summary>Copies the value of another parameter without limiting it or counting a change.</summary>
    internal abstract void CopyValue(VolumeParameter from);

    /// <summary>
    /// Interpolates the value toward that of <paramref name="target"/>. The weight is greater than 0 and at most 1.
    /// </summary>
    internal abstract void BlendTowards(VolumeParameter target, float weight);

    internal abstract int GetValueHash();

    /// <summary>
    /// Reads the setting from a file. An overridden setting is stored as its value. A setting that is not overridden is stored
    /// as an object, whose property "notOverridden" contains the value.
    /// </summary>
    internal abstract void Read(JsonElement json, StoreReader reader);

    internal abstract void Write(VolumeParameter? existing, StoreWriter writer);
}

/// <summary>
/// A setting with a value of any type. Values that cannot be interpolated (Booleans, integers, enums, textures, objects) change
/// as soon as the volume with the higher priority has any weight.
/// </summary>
public class VolumeParameter<T> : VolumeParameter
{
    const string NotOverridden = "notOverridden";

    T setting;

    /// <summary>Creates a setting. The initial value is not limited to the valid range.</summary>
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
            CountChange();
        }
    }

    /// <summary>Sets the value and enables the override.</summary>
    public void Override(T value)
    {
        this.value = value;
        overrideState = true;
    }

    /// <summary>Returns whether a value contains no NaN, which would spread over the whole image.</summary>
    static bool IsNumber(T value)
    {
        Vector4 components = value switch
        {
            float number => new(number, 0f, 0f, 0f),
            Vector2 vector => (Vector3)vector,
            Vector3 vector => vector,
            Vector4 vector => vector,
            Color color => color,
            _ => default,
        };
        return !(
            float.IsNaN(components.x) || float.IsNaN(components.y) || float.IsNaN(components.z) || float.IsNaN(components.w)
        );
    }

    /// <summary>Returns the nearest value in the valid range.</summary>
    protected virtual T Restrict(T value) => value;

    protected virtual T Blend(T from, T to, float weight) => to;

    internal override void CopyValue(VolumeParameter from) => setting = ((VolumeParameter<T>)from).setting;

    internal override void BlendTowards(VolumeParameter target, float weight)
    {
        T targetValue = ((VolumeParameter<T>)target).setting;
        T blended = weight < 1f ? Blend(setting, targetValue, weight) : targetValue;
        // Interpolating from an infinite value results in NaN, so use the target value directly.
        setting = IsNumber(blended) ? blended : targetValue;
    }

    internal override int GetValueHash() => setting is null ? 0 : EqualityComparer<T>.Default.GetHashCode(setting);

    internal override void Read(JsonElement json, StoreReader reader)
    {
        bool isNotOverridden = false;
        if (json.ValueKind == JsonValueKind.Object && json.TryGetProperty(NotOverridden, out JsonElement inner))
            (json, isNotOverridden) = (inner, true);
        T newValue = setting;
        reader.Read(ValueFormat.Get<T>(), ref newValue, json, "value");
        value = newValue;
        overrideState = !isNotOverridden;
    }

    internal override void Write(VolumeParameter? existing, StoreWriter writer)
    {
        if (!overrideState)
        {
            writer.Json.WriteStartObject();
            writer.Json.WritePropertyName(NotOverridden);
        }
        if (existing is VolumeParameter<T> existingParameter)
            ValueFormat.Get<T>().Write(setting, existingParameter.setting, writer);
        else
            ValueFormat.Get<T>().Write(setting, writer);
        if (!overrideState)
            writer.Json.WriteEndObject();
    }

    public override string ToString() => $"{setting}{(overrideState ? "" : " (not overridden)")}";
}
