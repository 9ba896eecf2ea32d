using Engine.Animation;

namespace Engine;

/// <summary>
/// Movements over a stretch of time: of bones, as poses at even distances, and of any other values, as curves. A clip names what it
/// moves by the path below the <see cref="Animator"/>, so it fits every figure with such bones. Who changes it changes it for
/// all its users.
/// </summary>
[ScriptApi]
public sealed partial class AnimationClip : Motion
{
    [Stored("events")]
    List<AnimationEvent> moments = [];

    /// <summary>Seconds.</summary>
    [Stored]
    public float length { get; set; } = 1f;

    /// <summary>Begins anew at its end; its last pose should be the first one again.</summary>
    [Stored]
    public bool isLooping { get; set; }

    /// <summary>What happens in the course of the clip.</summary>
    public AnimationEvent[] events
    {
        get => [.. moments];
        set => moments = [.. value];
    }

    public void AddEvent(AnimationEvent added) => moments.Add(added);

    /// <summary>A number that follows a curve over the seconds of the clip, see <see cref="AnimatedValue"/>.</summary>
    public void SetCurve(string path, string component, string property, AnimationCurve curve) =>
        Set(
            new()
            {
                path = path,
                component = component,
                property = property,
                curve = curve,
            }
        );

    /// <summary>A reference that is set to one object after the other.</summary>
    [NoVAzaviz]
    public void SetReference(string path, string component, string property, params ReferenceKey[] keys) =>
        Set(
            new()
            {
                path = path,
                component = component,
                property = property,
                references = keys,
            }
        );

    void Set(AnimatedValue value)
    {
        // Two of them would be added up.
        values.RemoveAll(other => (other.path, other.component, other.property) == (value.path, value.component, value.property));
        values.Add(value);
        Edition++;
    }

    internal List<AnimationEvent> Moments => moments;
}
