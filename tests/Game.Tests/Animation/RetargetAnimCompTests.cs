/*
 * Checks on a loaded character that RetargetAnimComp plays a base clip and lays an additive clip
 * over it. One test takes a single character through states that build on each other: rest, base
 * clip, frozen base clip, additive clip, weight zero and no base clip. Each pose is judged by the
 * local rotation of one arm bone, so the order of the steps matters.
 */
using Engine;
using EngineTests;
using VoskEngine;

namespace GameTests.Animation;

public class RetargetAnimCompTests : EngineTest
{
    const string People = "Assets/Package/people/";

    static AnimationClip LoadClip(string name) => Resources.Load<AnimationClip>($"{People}motions/{name}.json")!;

    [Fact]
    public void AdditiveClipChangesPoseByItsWeight()
    {
        SceneObject character = Engine.Object.Instantiate(Resources.Load<SceneObject>(People + "Farmer.json")!);
        Engine.Object.DestroyImmediate(character.GetComponent<Animator>());
        Transform arm = character.transform.Find("Hips/Spine/Chest/UpperChest/ShoulderR/UpperArmR")!;
        RetargetAnimComp retarget = character.AddComponent<RetargetAnimComp>();
        // Advances a frame before it reads, so two calls in a row compare neighbouring frames
        // rather than the same pose twice.
        Quaternion RunAndGetRotation()
        {
            Frame.Run(0.1);
            return arm.localRotation;
        }

        Quaternion restRotation = RunAndGetRotation();
        retarget._baseClip = LoadClip("Move");
        retarget.SetBaseClip();
        Quaternion walkRotation = RunAndGetRotation();
        Assert.True(Quaternion.Angle(restRotation, walkRotation) > 5f);

        // With a speed of 0, only the additive clip can change the pose.
        retarget._playSpeed = 0;
        retarget.SetPlaySpeed();
        walkRotation = RunAndGetRotation();
        Assert.Equal(0f, Quaternion.Angle(walkRotation, RunAndGetRotation()), 0.1f);
        retarget._additiveClip = LoadClip("State2");
        retarget.SetAdditiveClip();
        // The result of the first frame after the change is dropped; only the second one is
        // compared.
        RunAndGetRotation();
        Quaternion waveRotation = RunAndGetRotation();
        Assert.True(Quaternion.Angle(walkRotation, waveRotation) > 5f);
        retarget._additiveWeight = 0f;
        RunAndGetRotation();
        Assert.Equal(0f, Quaternion.Angle(walkRotation, RunAndGetRotation()), 0.1f);

        // The animator of the model may be destroyed.
        Engine.Object.Destroy(character.GetComponent<Animator>());
        RunAndGetRotation();
        // No assert follows, so this part passes if the frames run without an exception.
        retarget._baseClip = null;
        retarget.SetBaseClip();
        RunAndGetRotation();
    }
}
