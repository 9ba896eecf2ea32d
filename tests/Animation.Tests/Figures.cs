/*
 * Builds the smallest figure whose pose and events can be checked with plain numbers and strings.
 * Make gives an animator one bone, Turn creates clips that rotate it, and ArmAngle reads the
 * resulting angle. Events made with At, and the calls that a Reporter gets from states and
 * machines, end up in one list in the Listener, so their common order can be compared through
 * Heard.
 */
using Engine;
using Engine.Animation;

namespace AnimationTests;

/// <summary>Creates simple characters and controllers for tests.</summary>
static class Figures
{
    /// <summary>Creates an object with a bone named "arm", which the clips rotate about the z-axis.</summary>
    public static Animator Make(AnimatorControllerBase controller)
    {
        var o = new SceneObject("Figure");
        // The arm has to be the first child, because ArmAngle finds it by its index.
        new SceneObject("arm").transform.SetParent(o.transform, false);
        o.AddComponent<Listener>();
        Animator animator = o.AddComponent<Animator>();
        animator.controller = controller;
        return animator;
    }

    /// <summary>Creates a clip that rotates the arm at a constant speed between two angles, in degrees.</summary>
    public static AnimationClip Turn(float length, float from, float to, bool loop = false, params AnimationEvent[] events)
    {
        var clip = new AnimationClip
        {
            name = $"{from} to {to}",
            length = length,
            isLooping = loop,
            events = events,
        };
        // There are 31 samples, so both ends are included: from 20 to 40 degrees, sample 0 is 20,
        // sample 15 is 30 and sample 30 is 40. Equal angles give a clip that stands still.
        clip.SetRotations(
            ["arm"],
            [.. Enumerable.Range(0, 31).Select(i => Quaternion.Euler(0f, 0f, from + (to - from) * i / 30f))]
        );
        return clip;
    }

    /// <summary>
    /// The function name has to match the method of the Listener, which is found by this text and
    /// has no other caller.
    /// </summary>
    public static AnimationEvent At(float time, string text) =>
        new()
        {
            time = time,
            functionName = "ReceiveEvent",
            stringParameter = text,
        };

    public static AnimatorController Controller(params State[] states) => Controller([], new StateMachine { states = states });

    public static AnimatorController Controller(AnimatorParameter[] parameters, params StateMachine[] layers) =>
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
    /// Angles above 180 are returned as negative ones, so that 350 becomes -10 and small turns
    /// either way can be compared directly.
    /// </summary>
    public static float ArmAngle(this Animator animator)
    {
        float angle = animator.transform.GetChild(0).localEulerAngles.z;
        return angle > 180f ? angle - 360f : angle;
    }

    /// <summary>
    /// Returns a copy, so a result that was taken earlier does not grow with later events.
    /// </summary>
    public static string[] Heard(this Animator animator) => [.. animator.GetComponent<Listener>()!.heard];

    public sealed class Listener : Component
    {
        public readonly List<string> heard = [];
        /// <summary>
        /// Called after the text has been added, so a reaction that raises further events finds
        /// them listed in the right order.
        /// </summary>
        public Action<string>? react;

        void ReceiveEvent(string text)
        {
            heard.Add(text);
            react?.Invoke(text);
        }
    }

    /// <summary>Records the calls of a state behaviour in the list of the <see cref="Listener"/>.</summary>
    public sealed class Reporter : StateBehaviour
    {
        public string title = "";

        public override void OnStateEnter(Animator animator, AnimatorStateInfo state, int layer) => Note(animator, "+");

        public override void OnStateExit(Animator animator, AnimatorStateInfo state, int layer) => Note(animator, "-");

        public override void OnMachineEnter(Animator animator, int pathHash) => Note(animator, "{", pathHash);

        public override void OnMachineExit(Animator animator, int pathHash) => Note(animator, "}", pathHash);

        void Note(Animator animator, string what, int? hash = null)
        {
            // Only machines pass a hash. The title of their Reporter must therefore be the exact
            // path that the animator hashes, whereas the title of a state can be any text.
            if (hash is { } machine)
                Assert.Equal(Animator.StringToHash(title), machine);
            animator.GetComponent<Listener>()!.heard.Add(what + title);
        }
    }
}
