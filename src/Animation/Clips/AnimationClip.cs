using Engine.Animation;

namespace Engine;

/// <summary>
/// An animation: poses of bones at regular intervals, and curves for other values. A clip refers to the animated objects by their
/// paths below the <see cref="Animator"/>, so it can be used for all characters with the same bones. Changes affect all users of
/// the clip.
/// </summary>
[ScriptApi]
public sealed partial class AnimationClip : Motion
{
    [Stored("events")]
    List<AnimationEvent> storedEvents = [];

    /// <summary>Gets or sets the length in seconds.</summary>
    [Stored]
    public float length { get; set; } = 1f;

    /// <summary>Gets or sets whether the clip repeats. Its last pose should then equal the first.</summary>
    [Stored]
    public bool isLooping { get; set; }

    /// <summary>Gets or sets the events, which call methods at certain times of the clip.</summary>
    public AnimationEvent[] events
    {
        get => [.. storedEvents];
        set => storedEvents = [.. value];
    }

    public void AddEvent(AnimationEvent animationEvent) => storedEvents.Add(animationEvent);

    /// <summary>
    /// Animates a number with a curve over the time in seconds. <see cref="AnimatedValue"/> describes the parameters.
    /// </summary>
    public void SetCurve(string path, string component, string property, AnimationCurve curve) =>
        SetValue(
            new()
            {
                path = path,
                component = component,
                property = property,
                curve = curve,
            }
        );

    /// <summary>Animates a reference. Each key sets it to an object at a certain time.</summary>
    [NoVAzaviz]
    public void SetReference(string path, string component, string property, params ReferenceKey[] keys) =>
        SetValue(
            new()
            {
                path = path,
                component = component,
                property = property,
                references = keys,
            }
        );

    void SetValue(AnimatedValue value)
    {
        // Replace an existing animation of the same value. Otherwise, both would be added up.
        values.RemoveAll(other => (other.path, other.component, other.property) == (value.path, value.component, value.property));
        values.Add(value);
        Version++;
    }

    internal List<AnimationEvent> EventList => storedEvents;
}
