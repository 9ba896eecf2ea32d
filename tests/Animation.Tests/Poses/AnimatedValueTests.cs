/*
 * Checks that clips can animate component members, scene object properties and Euler angles, and
 * that the values return to what other code had set. Tests bind curves by path, type name and
 * member name, play them through an animator's controller, and compare the component or transform
 * after each Evaluate. Plate is the animated test component: it counts calls of its color setter
 * and lets a test run code when it is enabled. CreateAnimatedPlate puts it on the animator's first
 * child, which the clips address as "arm".
 */
using Engine;
using Engine.Animation;
using EngineTests;
using static AnimationTests.TestCharacters;

namespace AnimationTests.Poses;

/// <summary>Tests clips that animate members of components through their setters.</summary>
public class AnimatedValueTests : EngineTest
{
    sealed class Plate : Component
    {
        public int colorChanges;
        /// <summary>
        /// Null until a test assigns it, so enabling the component before then does nothing.
        /// </summary>
        public Action? onEnabled;

        public override void OnEnable() => onEnabled?.Invoke();

        /// <summary>
        /// The field is private and has no setter, so a curve must reach it through the name
        /// "strength".
        /// </summary>
        [Stored("strength")]
        float strength = 0.5f;

        public float Strength => strength;

        /// <summary>
        /// The initializer writes the backing field without running the setter, so creating a plate
        /// does not count as a change.
        /// </summary>
        public Color color
        {
            get;
            set
            {
                field = value;
                colorChanges++;
            }
        } = Color.white;

        public bool isOpen { get; set; }
        public ShadowCastingMode mode { get; set; }
        public AnimationClip? referencedClip { get; set; }
    }

    /// <summary>
    /// The runtime name of a nested type has a plus sign before its own name. Moving or renaming
    /// Plate requires the same change here, or the curves no longer find it.
    /// </summary>
    const string PlateType = "AnimationTests.Poses.AnimatedValueTests+Plate";

    static AnimationCurve LinearCurve(float from, float to) => AnimationCurve.Linear(0f, from, 1f, to);

    /// <summary>
    /// "Move" is the first state and plays without a call to Play. "Empty" has no motion, so fading
    /// to it shows how animated values are given back.
    /// </summary>
    static (Animator, Plate) CreateAnimatedPlate(AnimationClip clip)
    {
        Animator animator = TestCharacters.CreateAnimator(
            CreateController(new State { name = "Move", motion = clip }, new State { name = "Empty" })
        );
        return (animator, animator.transform.GetChild(0).sceneObject.AddComponent<Plate>());
    }

    [Fact]
    public void AnimatedColorUsesSetterAndIsRestored()
    {
        var clip = new AnimationClip { length = 1f };
        clip.SetCurve("arm", PlateType, "color.a", LinearCurve(1f, 0f));
        var (animator, plate) = CreateAnimatedPlate(clip);
        plate.color = Color.red;
        // Setting the color to red has called the setter, so the count is cleared to measure the
        // animator's calls alone.
        plate.colorChanges = 0;
        animator.Evaluate(0.25f);
        // Alpha falls from 1 to 0 in one second, so it is 0.75 here. One setter call writes the
        // whole color, with red kept from the plate.
        Assert.Equal((new Color(1f, 0f, 0f, 0.75f), 1), (plate.color, plate.colorChanges));
        // Other code controls the remaining channels.
        plate.color = new(0f, 1f, 0f, 0.75f);
        animator.Evaluate(0.25f);
        Assert.Equal(new Color(0f, 1f, 0f, 0.5f), plate.color);
        animator.Evaluate(1f);
        // The clip has passed its end and alpha stays at 0, so another evaluation must not call
        // the setter again.
        int changes = plate.colorChanges;
        animator.Evaluate(1f);
        Assert.Equal((0f, changes), (plate.color.a, plate.colorChanges));

        animator.CrossFadeInFixedTime("Empty", 1f);
        animator.Evaluate(0.5f);
        // Halfway through the fade, alpha lies between the clip's 0 and the 1 that the plate had
        // before it was animated.
        Assert.Equal(0.5f, plate.color.a, 1e-3f);
        animator.Evaluate(1f);
        Assert.Equal(1f, plate.color.a);
        // A value that no clip animates any more can be changed by other code.
        plate.color = Color.clear;
        animator.Evaluate(1f);
        Assert.Equal(Color.clear, plate.color);
    }

    /// <summary>
    /// Euler angles beyond 90 degrees about x are converted to an equal rotation with 180 degrees about the other axes.
    /// </summary>
    [Fact]
    public void EulerCurveRotatesThroughFullTurn()
    {
        var clip = new AnimationClip { length = 1f };
        clip.SetCurve("arm", "Engine.Transform", "eulerAngles.x", LinearCurve(0f, 360f));
        // The y axis has no curve. For example, 108 degrees about x equals the angles (72, 180,
        // 180), so taking y back from the transform would combine 180 with the x and z of the
        // curves and give a wrong rotation.
        clip.SetCurve("arm", "Engine.Transform", "eulerAngles.z", LinearCurve(0f, 0f));
        Transform wheel = CreateAnimatedPlate(clip).Item1.transform.GetChild(0);
        for (int i = 1; i < 20; i++)
        {
            wheel.parent!.GetComponent<Animator>()!.Evaluate(0.05f);
            // Each step of 0.05 s turns the wheel by 18 degrees. Comparing rotations instead of
            // angles accepts any equivalent set of angles.
            Assert.Equal(0f, Quaternion.Angle(Quaternion.Euler(i * 18f, 0f, 0f), wheel.localRotation), 0.1f);
        }
    }

    /// <summary>
    /// An object must return to its original angles after the clip ends, even if the character was copied or the animator rebound
    /// during the clip. The transform stores angles beyond 90 degrees as other, equivalent angles.
    /// </summary>
    [Theory]
    [InlineData("")]
    [InlineData("exchanged")]
    [InlineData("copied")]
    public void AnglesAreRestoredAfterTheirClipEnds(string change)
    {
        var (overClip, asideClip) = (new AnimationClip(), new AnimationClip());
        overClip.SetCurve("arm", "Engine.Transform", "eulerAngles.x", LinearCurve(120f, 130f));
        asideClip.SetCurve("arm", "Engine.Transform", "eulerAngles.y", LinearCurve(30f, 30f));
        Animator animator = TestCharacters.CreateAnimator(
            CreateController(
                new State { name = "Over", motion = overClip },
                new State { name = "Aside", motion = asideClip },
                new State { name = "Empty" }
            )
        );
        animator.Evaluate(0.1f);
        if (change == "exchanged")
            animator.Rebind();
        else if (change == "copied")
            animator = Engine.Object.Instantiate(animator);
        // The curve gives 121 degrees after 0.1 s and 122 after 0.2 s. The tolerance of 2 degrees
        // accepts both, so the check does not depend on whether the playback time survives the
        // change.
        animator.Evaluate(0.1f);
        AssertRotation(121f, 0f);
        animator.Play("Aside");
        animator.Evaluate(0.1f);
        // This clip animates y alone, so x must go back to 0 although a clip still animates the
        // same transform.
        AssertRotation(0f, 30f);
        animator.Play("Empty");
        animator.Evaluate(0.1f);
        AssertRotation(0f, 0f);

        // The local function captures the variable, not its first value, so after copying it
        // checks the arm of the copy.
        void AssertRotation(float x, float y) =>
            Assert.Equal(0f, Quaternion.Angle(Quaternion.Euler(x, y, 0f), animator.transform.GetChild(0).localRotation), 2f);
    }

    /// <summary>
    /// A transform returns a small negative angle as almost 360 degrees, but the cross-fade must not rotate the object by almost
    /// a full turn.
    /// </summary>
    [Fact]
    public void AnglesFadeInShorterDirection()
    {
        var clip = new AnimationClip { length = 1f };
        clip.SetCurve("arm", "Engine.Transform", "eulerAngles.z", LinearCurve(10f, 10f));
        Animator animator = CreateAnimatedPlate(clip).Item1;
        animator.Play("Empty");
        // The transform returns this angle as 350. Halfway to 10 degrees the arm must be at 0,
        // whereas plain interpolation from 350 would give 180.
        animator.transform.GetChild(0).localEulerAngles = new(0f, 0f, -10f);
        animator.CrossFadeInFixedTime("Move", 1f);
        animator.Evaluate(0.5f);
        Assert.Equal(0f, animator.ArmAngle(), 0.1f);
        animator.Evaluate(0.5f);
        animator.CrossFadeInFixedTime("Empty", 1f);
        animator.Evaluate(0.25f);
        // A quarter of the way back from 10 to -10 is 5 degrees.
        Assert.Equal(5f, animator.ArmAngle(), 0.1f);
    }

    /// <summary>
    /// The layer of an object and a reference to an asset cannot be interpolated, so they change in the middle of the cross-fade.
    /// </summary>
    [Theory]
    [InlineData(0.25f, 2, false)]
    [InlineData(0.75f, 8, true)]
    public void DiscreteValuesSwitchDuringCrossFade(float time, int layer, bool hasReference)
    {
        var clip = new AnimationClip { length = 1f };
        clip.SetCurve("arm", "", "layer", LinearCurve(8f, 8f));
        clip.SetReference("arm", PlateType, "referencedClip", new ReferenceKey(0f, clip));
        var (animator, plate) = CreateAnimatedPlate(clip);
        animator.Play("Empty");
        plate.sceneObject.layer = 2;
        animator.CrossFadeInFixedTime("Move", 1f);
        // The fade lasts one second, so the time equals the weight of "Move". Interpolating the
        // layer would give 3.5 at 0.25, which is neither of the two layers.
        animator.Evaluate(time);
        Assert.Equal((layer, hasReference ? clip : null), (plate.sceneObject.layer, plate.referencedClip));
    }

    [Fact]
    public void ActivatedObjectMayReplaceController()
    {
        var clip = new AnimationClip { length = 1f };
        clip.SetCurve("arm", "", "active", LinearCurve(0f, 1f));
        var (animator, plate) = CreateAnimatedPlate(clip);
        var other = new AnimationClip { length = 1f };
        other.SetCurve("arm", PlateType, "strength", LinearCurve(5f, 5f));
        // The callback replaces the controller while the outer Evaluate is still applying its
        // pose. The nested Evaluate must set strength to 5, and the outer one must finish without
        // undoing it.
        plate.onEnabled = () =>
        {
            animator.controller = CreateController(new State { name = "Other", motion = other });
            animator.Evaluate(0f);
        };
        // At 0.1 the curve is still near 0 and keeps the arm inactive. The next step brings it to
        // 1, which enables the plate and runs the callback.
        animator.Evaluate(0.1f);
        animator.Evaluate(0.9f);
        Assert.Equal(5f, plate.Strength);
    }

    [Fact]
    public void AllSupportedMemberTypesAreAnimated()
    {
        var clip = new AnimationClip { length = 1f };
        AnimationClip other = new();
        clip.SetCurve("arm", PlateType, "strength", LinearCurve(5f, 5f));
        clip.SetCurve("arm", PlateType, "strength", LinearCurve(0f, 2f)); // replaces the previous curve
        clip.SetCurve("arm", PlateType, "isOpen", LinearCurve(0f, 1f));
        clip.SetCurve("arm", PlateType, "mode", LinearCurve(0f, 3f));
        clip.SetCurve("arm", "Engine.Transform", "position.x", LinearCurve(0f, 10f));
        clip.SetCurve("", "", "active", LinearCurve(1f, 1f));
        clip.SetCurve("arm", "", "active", LinearCurve(1f, 0f));
        // References are not interpolated: the last key that was reached applies, so 0.25 s gives
        // the first clip and 0.75 s the second.
        clip.SetReference("arm", PlateType, "referencedClip", new(0f, clip), new(0.7f, other));
        // Neither this member nor the channel "q" below exists. Both are reported in one problem,
        // and the other curves must still work.
        clip.SetCurve("arm", PlateType, "nothing", LinearCurve(1f, 0f));
        clip.SetCurve("arm", PlateType, "color.q", LinearCurve(1f, 0f));
        var (animator, plate) = CreateAnimatedPlate(clip);
        animator.transform.position = new(5f, 0f, 0f);
        animator.Evaluate(0.25f);
        Assert.Equal((0.5f, false, ShadowCastingMode.On, clip), (plate.Strength, plate.isOpen, plate.mode, plate.referencedClip));
        // The curve sets the local position: 2.5 at 0.25 s plus the parent's 5.
        Assert.Equal(7.5f, plate.transform.position.x, 1e-3f);
        Assert.Contains("does not have 2 of them", TakeProblem());
        Assert.True(plate.sceneObject.activeSelf);
        animator.Evaluate(0.5f);
        Assert.Equal((1.5f, true, other), (plate.Strength, plate.isOpen, plate.referencedClip));
        Assert.False(plate.sceneObject.activeSelf);
    }
}
