namespace Engine.Rendering;

/// <summary>
/// One setting of a volume component. A volume changes the picture only by the settings whose override state is on.
/// </summary>
public abstract class VolumeParameter(bool overrideState)
{
    bool isOverridden = overrideState;

    /// <summary>
    /// Counts every change of any setting in any profile, so that a frame in which nothing changed is told by one comparison.
    /// </summary>
    internal static int Changes { get; private set; }

    public bool overrideState
    {
        get => isOverridden;
        set
        {
            if (isOverridden == value)
                return;
            isOverridden = value;
            NoteChange();
        }
    }

    internal static void NoteChange() => Changes++;

    /// <summary>Takes the other parameter's value as it stands, unclamped and uncounted.</summary>
    internal abstract void CopyValue(VolumeParameter from);

    /// <summary>Moves the value towards that of <paramref name="target"/>; the weight is above 0 and at most 1.</summary>
    internal abstract void BlendTowards(VolumeParameter target, float weight);

    internal abstract int GetValueHash();
}

/// <summary>
/// A setting of any type. Types without a middle between two values (switches, enumerations, textures, plain objects)
/// take the stronger volume's value as soon as it has any weight.
/// </summary>
public class VolumeParameter<T> : VolumeParameter
{
    T setting;

    /// <summary>The first value is taken as given, also outside the range that later ones are held to.</summary>
    public VolumeParameter(T value, bool overrideState = false)
        : base(overrideState) => setting = value;

    public T value
    {
        get => setting;
        set
        {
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

    /// <summary>The nearest value inside the parameter's range.</summary>
    protected virtual T Restrict(T value) => value;

    protected virtual T Blend(T from, T to, float weight) => to;

    internal override void CopyValue(VolumeParameter from) => setting = ((VolumeParameter<T>)from).setting;

    internal override void BlendTowards(VolumeParameter target, float weight) =>
        setting = Blend(setting, ((VolumeParameter<T>)target).setting, weight);

    internal override int GetValueHash() => setting is null ? 0 : EqualityComparer<T>.Default.GetHashCode(setting);

    public override string ToString() => $"{setting}{(overrideState ? "" : " (not overridden)")}";
}
