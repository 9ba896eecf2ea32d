namespace Engine.Animation;

/// <summary>
/// A member of a component that a clip moves. It is set as code would set it, so the component notices; a field is written where
/// there is no property of its name.
/// </summary>
[Stored]
public sealed class AnimatedValue
{
    /// <summary>The object, below that of the animator: "panel/title", or nothing for the animator's own.</summary>
    public string path = "";

    /// <summary>The full name of the component's type; nothing for the object itself, whose "active" can be moved.</summary>
    public string component = "";

    /// <summary>
    /// The member's name, or that of one part of it: "alpha", "color.r". Of a transform, "position" is the local one, and turns are best
    /// given as "eulerAngles.z": they blend the short way.
    /// </summary>
    public string property = "";

    public AnimationCurve curve = new();

    /// <summary>For members that are references: what they are set to, each from its time in seconds on.</summary>
    public ReferenceKey[] references = [];

    internal Object? ReferenceAt(float time)
    {
        int key = references.Length - 1;
        while (key > 0 && references[key].time > time)
            key--;
        return references[key].value;
    }
}

/// <summary>From this time on a clip sets a member to this object.</summary>
[Stored]
public record struct ReferenceKey(float time, Object? value)
{
    public float time = time;
    public Object? value = value;
}
