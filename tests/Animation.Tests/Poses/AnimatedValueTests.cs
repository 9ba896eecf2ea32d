using Engine;
using Engine.Animation;
using EngineTests;
using static AnimationTests.Figures;

namespace AnimationTests.Poses;

/// <summary>Tests clips that animate members of components through their setters.</summary>
public class AnimatedValueTests : EngineTest
{
    sealed class Plate : Component
    {
        public int changes;
        public Action? shown;

        public override void OnEnable() => shown?.Invoke();

        [Stored("strength")]
        float strength = 0.5f;

        public float Strength => strength;

        public Color color
        {
            get;
            set
            {
                field = value;
                changes++;
            }
        } = Color.white;

        public bool isOpen { get; set; }
        public ShadowCastingMode mode { get; set; }
        public AnimationClip? picture { get; set; }
    }

    const string PlateType = "AnimationTests.Poses.AnimatedValueTests+Plate";

    static AnimationCurve Line(float from, float to) => AnimationCurve.Linear(0f, from, 1f, to);

    static (Animator, Plate) Make(AnimationClip clip)
    {
        Animator animator = Figures.Make(Controller(new State { name = "Move", motion = clip }, new State { name = "Empty" }));
        return (animator, animator.transform.GetChild(0).sceneObject.AddComponent<Plate>());
    }

    [Fact]
    public void GoThroughSettersWhenTheyChangeAndComeBack()
    {
        var clip = new AnimationClip { length = 1f };
        clip.SetCurve("arm", PlateType, "color.a", Line(1f, 0f));
        var (animator, plate) = Make(clip);
        plate.color = Color.red;
        plate.changes = 0;
        animator.Evaluate(0.25f);
        Assert.Equal((new Color(1f, 0f, 0f, 0.75f), 1), (plate.color, plate.changes));
        // Other code controls the remaining channels.
        plate.color = new(0f, 1f, 0f, 0.75f);
        animator.Evaluate(0.25f);
        Assert.Equal(new Color(0f, 1f, 0f, 0.5f), plate.color);
        animator.Evaluate(1f);
        int changes = plate.changes;
        animator.Evaluate(1f);
        Assert.Equal((0f, changes), (plate.color.a, plate.changes));

        animator.CrossFadeInFixedTime("Empty", 1f);
        animator.Evaluate(0.5f);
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
    public void TurnAWheelAllTheWayRound()
    {
        var clip = new AnimationClip { length = 1f };
        clip.SetCurve("arm", "Engine.Transform", "eulerAngles.x", Line(0f, 360f));
        clip.SetCurve("arm", "Engine.Transform", "eulerAngles.z", Line(0f, 0f));
        Transform wheel = Make(clip).Item1.transform.GetChild(0);
        for (int i = 1; i < 20; i++)
        {
            wheel.parent!.GetComponent<Animator>()!.Evaluate(0.05f);
            Assert.Equal(0f, Quaternion.Angle(Quaternion.Euler(i * 18f, 0f, 0f), wheel.localRotation), 0.1f);
        }
    }

    /// <summary>
    /// The character may also be copied, or the animator rebound, while an angle is stored in its converted form.
    /// </summary>
    [Theory]
    [InlineData("")]
    [InlineData("exchanged")]
    [InlineData("copied")]
    public void LeaveOtherAnglesAsTheyWere(string meanwhile)
    {
        var (over, aside) = (new AnimationClip(), new AnimationClip());
        over.SetCurve("arm", "Engine.Transform", "eulerAngles.x", Line(120f, 130f));
        aside.SetCurve("arm", "Engine.Transform", "eulerAngles.y", Line(30f, 30f));
        Animator animator = Figures.Make(
            Controller(
                new State { name = "Over", motion = over },
                new State { name = "Aside", motion = aside },
                new State { name = "Empty" }
            )
        );
        animator.Evaluate(0.1f);
        if (meanwhile == "exchanged")
            animator.Rebind();
        else if (meanwhile == "copied")
            animator = Engine.Object.Instantiate(animator);
        animator.Evaluate(0.1f);
        Check(121f, 0f);
        animator.Play("Aside");
        animator.Evaluate(0.1f);
        Check(0f, 30f);
        animator.Play("Empty");
        animator.Evaluate(0.1f);
        Check(0f, 0f);

        void Check(float x, float y) =>
            Assert.Equal(0f, Quaternion.Angle(Quaternion.Euler(x, y, 0f), animator.transform.GetChild(0).localRotation), 2f);
    }

    /// <summary>A small negative angle is read as almost 360 degrees.</summary>
    [Fact]
    public void FadeAnglesTheShortWay()
    {
        var clip = new AnimationClip { length = 1f };
        clip.SetCurve("arm", "Engine.Transform", "eulerAngles.z", Line(10f, 10f));
        Animator animator = Make(clip).Item1;
        animator.Play("Empty");
        animator.transform.GetChild(0).localEulerAngles = new(0f, 0f, -10f);
        animator.CrossFadeInFixedTime("Move", 1f);
        animator.Evaluate(0.5f);
        Assert.Equal(0f, animator.ArmAngle(), 0.1f);
        animator.Evaluate(0.5f);
        animator.CrossFadeInFixedTime("Empty", 1f);
        animator.Evaluate(0.25f);
        Assert.Equal(5f, animator.ArmAngle(), 0.1f);
    }

    /// <summary>The numbers between two layers are other layers, so the value cannot be interpolated.</summary>
    [Theory]
    [InlineData(0.25f, 2, false)]
    [InlineData(0.75f, 8, true)]
    public void ChangeAtOnceAndHalfWayWhereNothingLiesBetween(float time, int layer, bool isShown)
    {
        var clip = new AnimationClip { length = 1f };
        clip.SetCurve("arm", "", "layer", Line(8f, 8f));
        clip.SetReference("arm", PlateType, "picture", new ReferenceKey(0f, clip));
        var (animator, plate) = Make(clip);
        animator.Play("Empty");
        plate.sceneObject.layer = 2;
        animator.CrossFadeInFixedTime("Move", 1f);
        animator.Evaluate(time);
        Assert.Equal((layer, isShown ? clip : null), (plate.sceneObject.layer, plate.picture));
    }

    [Fact]
    public void WhatTheySwitchOnMayPlaySomethingElse()
    {
        var clip = new AnimationClip { length = 1f };
        clip.SetCurve("arm", "", "active", Line(0f, 1f));
        var (animator, plate) = Make(clip);
        var other = new AnimationClip { length = 1f };
        other.SetCurve("arm", PlateType, "strength", Line(5f, 5f));
        plate.shown = () =>
        {
            animator.controller = Controller(new State { name = "Other", motion = other });
            animator.Evaluate(0f);
        };
        animator.Evaluate(0.1f);
        animator.Evaluate(0.9f);
        Assert.Equal(5f, plate.Strength);
    }

    [Fact]
    public void CanBeOfAnyKind()
    {
        var clip = new AnimationClip { length = 1f };
        AnimationClip other = new();
        clip.SetCurve("arm", PlateType, "strength", Line(5f, 5f));
        clip.SetCurve("arm", PlateType, "strength", Line(0f, 2f)); // replaces the previous curve
        clip.SetCurve("arm", PlateType, "isOpen", Line(0f, 1f));
        clip.SetCurve("arm", PlateType, "mode", Line(0f, 3f));
        clip.SetCurve("arm", "Engine.Transform", "position.x", Line(0f, 10f));
        clip.SetCurve("", "", "active", Line(1f, 1f));
        clip.SetCurve("arm", "", "active", Line(1f, 0f));
        clip.SetReference("arm", PlateType, "picture", new(0f, clip), new(0.7f, other));
        clip.SetCurve("arm", PlateType, "nothing", Line(1f, 0f));
        clip.SetCurve("arm", PlateType, "color.q", Line(1f, 0f));
        var (animator, plate) = Make(clip);
        animator.transform.position = new(5f, 0f, 0f);
        animator.Evaluate(0.25f);
        Assert.Equal((0.5f, false, ShadowCastingMode.On, clip), (plate.Strength, plate.isOpen, plate.mode, plate.picture));
        Assert.Equal(7.5f, plate.transform.position.x, 1e-3f);
        Assert.Contains("does not have 2 of them", TakeProblem());
        Assert.True(plate.sceneObject.activeSelf);
        animator.Evaluate(0.5f);
        Assert.Equal((1.5f, true, other), (plate.Strength, plate.isOpen, plate.picture));
        Assert.False(plate.sceneObject.activeSelf);
    }
}
