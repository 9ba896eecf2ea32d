/*
 * Builds a figure with one movable bone, clips that turn it and controllers that play them, so
 * that tests can read the state of an animation as a single angle. EventListener sits on the same
 * object as the Animator and collects animation events and the calls seen by StateRecorder in one
 * list, in the order in which they happen.
 */
using Engine;
using Engine.Animation;

namespace AnimationTests;

/// <summary>Creates simple characters and controllers for tests.</summary>
static class TestCharacters
{
    /// <summary>Creates an object with a bone named "arm", which the clips rotate about the z-axis.</summary>
    public static Animator CreateAnimator(AnimatorControllerBase controller)
    {
        var character = new SceneObject("Figure");
        // The arm must stay the first child, because ArmAngle finds it by index.
        new SceneObject("arm").transform.SetParent(character.transform, false);
        character.AddComponent<EventListener>();
        Animator animator = character.AddComponent<Animator>();
        animator.controller = controller;
        return animator;
    }

    /// <summary>Creates a clip that rotates the arm at a constant speed between two angles, in degrees.</summary>
    public static AnimationClip RotatingClip(
        float length,
        float from,
        float to,
        bool isLooping = false,
        params AnimationEvent[] events
    )
    {
        var clip = new AnimationClip
        {
            name = $"{from} to {to}",
            length = length,
            isLooping = isLooping,
            events = events,
        };
        // The 31 rotations include both ends: from 0 to 90 degrees, number 10 is 30 degrees. Equal
        // angles give a clip that holds still.
        clip.SetRotations(
            ["arm"],
            [.. Enumerable.Range(0, 31).Select(i => Quaternion.Euler(0f, 0f, from + (to - from) * i / 30f))]
        );
        return clip;
    }

    /// <summary>
    /// The function is found by name, so the text must match the method of EventListener.
    /// </summary>
    public static AnimationEvent EventAt(float time, string text) =>
        new()
        {
            time = time,
            functionName = "ReceiveEvent",
            stringParameter = text,
        };

    /// <summary>
    /// Puts all states into one layer without parameters.
    /// </summary>
    public static AnimatorController CreateController(params State[] states) =>
        CreateController([], new StateMachine { states = states });

    public static AnimatorController CreateController(AnimatorParameter[] parameters, params StateMachine[] layers) =>
        new()
        {
            parameters = parameters,
            layers =
            [
                .. layers.Select(
                    (machine, i) => new AnimatorLayer { name = i == 0 ? "Base Layer" : $"Layer {i}", machine = machine }
                ),
            ],
        };

    /// <summary>
    /// Returns the angle between -180 and 180 degrees, so that small negative turns can be compared
    /// directly: 350 becomes -10.
    /// </summary>
    public static float ArmAngle(this Animator animator)
    {
        float angle = animator.transform.GetChild(0).localEulerAngles.z;
        return angle > 180f ? angle - 360f : angle;
    }

    /// <summary>
    /// Returns a copy, which does not grow with later events.
    /// </summary>
    public static string[] ReceivedEvents(this Animator animator) => [.. animator.GetComponent<EventListener>()!.events];

    public sealed class EventListener : Component
    {
        public readonly List<string> events = [];
        public Action<string>? onEvent;

        /// <summary>
        /// The text is stored before the callback runs, so a callback already finds it in the list.
        /// </summary>
        void ReceiveEvent(string text)
        {
            events.Add(text);
            onEvent?.Invoke(text);
        }
    }

    /// <summary>Records the calls of a state behaviour in the list of the <see cref="EventListener"/>.</summary>
    public sealed class StateRecorder : StateBehaviour
    {
        /// <summary>
        /// If the behaviour is attached to a state machine, this must be the text whose hash the
        /// animator passes, because Record compares them.
        /// </summary>
        public string title = "";

        public override void OnStateEnter(Animator animator, AnimatorStateInfo state, int layer) => Record(animator, "+");

        public override void OnStateExit(Animator animator, AnimatorStateInfo state, int layer) => Record(animator, "-");

        public override void OnMachineEnter(Animator animator, int pathHash) => Record(animator, "{", pathHash);

        public override void OnMachineExit(Animator animator, int pathHash) => Record(animator, "}", pathHash);

        /// <summary>
        /// Writes "+" and "-" for states, "{" and "}" for machines, each followed by the title. The
        /// animator's object must have an EventListener.
        /// </summary>
        void Record(Animator animator, string prefix, int? hash = null)
        {
            if (hash is { } actualHash)
                Assert.Equal(Animator.StringToHash(title), actualHash);
            animator.GetComponent<EventListener>()!.events.Add(prefix + title);
        }
    }
}
