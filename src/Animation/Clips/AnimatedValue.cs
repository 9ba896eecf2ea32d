namespace Engine.Animation;

/// <summary>
/// A member of a component that an animation clip changes. The setter of a property is called, so that the component is
/// notified; a field is changed directly.
/// </summary>
[Stored]
public sealed class AnimatedValue
{
    /// <summary>The path of the object below the animator, such as "panel/title". Empty for the animator's own object.</summary>
    public string path = "";

    /// <summary>
    /// The full name of the component's type. Empty for the scene object itself, whose "active" state can be animated.
    /// </summary>
    public string component = "";

    /// <summary>
    /// The name of the member or of a part of it, such as "alpha" or "color.r". For a transform, "position" is the local
    /// position. Rotations should use "eulerAngles.z" and similar names, which are blended along the shortest path.
    /// </summary>
    public string property = "";

    public AnimationCurve curve = new();

    /// <summary>
    /// The keys of a member that is a reference. Each object applies until the time of the next key. The array is empty if the
    /// member is a number.
    /// </summary>
    public ReferenceKey[] references = [];

    internal Object? GetReference(float time)
    {
        int index = references.Length - 1;
        while (index > 0 && references[index].time > time)
            index--;
        return references[index].value;
    }
}

/// <summary>
/// A key of an animated reference: an object and the time in seconds at which the reference is set to that object.
/// </summary>
[Stored]
public record struct ReferenceKey(float time, Object? value)
{
    public float time = time;
    public Object? value = value;
}
