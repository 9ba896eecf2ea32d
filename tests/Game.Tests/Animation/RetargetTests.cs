/*
 * Tests how RetargetAnimComp combines two clips on one figure. The local function Pose runs a
 * frame and returns an arm rotation, and the test compares these rotations by angle after each
 * change of clip, speed or weight. Later steps reuse the clips and the frozen speed set by earlier
 * ones.
 */
using Engine;
using EngineTests;
using VoskEngine;

namespace GameTests.Animation;

public class RetargetTests : EngineTest
{
    const string People = "Assets/Package/people/";

    static AnimationClip Clip(string name) => Resources.Load<AnimationClip>($"{People}motions/{name}.json")!;

    [Fact]
    public void OneClipIsAddedToAnother()
    {
        SceneObject figure = Engine.Object.Instantiate(Resources.Load<SceneObject>(People + "Farmer.json")!);
        Engine.Object.DestroyImmediate(figure.GetComponent<Animator>());
        Transform arm = figure.transform.Find("Hips/Spine/Chest/UpperChest/ShoulderR/UpperArmR")!;
        RetargetAnimComp moved = figure.AddComponent<RetargetAnimComp>();
        Quaternion Pose()
        {
            Frame.Run(0.1);
            return arm.localRotation;
        }

        Quaternion rest = Pose();
        moved._baseClip = Clip("Move");
        moved.SetBaseClip();
        Quaternion walking = Pose();
        Assert.True(Quaternion.Angle(rest, walking) > 5f);

        // With a speed of 0, only the additive clip can change the pose.
        moved._playSpeed = 0;
        moved.SetPlaySpeed();
        // Read again, because the earlier value dates from before the stop. This frozen pose is
        // the reference for the angles below.
        walking = Pose();
        Assert.Equal(0f, Quaternion.Angle(walking, Pose()), 0.1f);
        moved._additiveClip = Clip("State2");
        moved.SetAdditiveClip();
        Pose();
        Quaternion waving = Pose();
        Assert.True(Quaternion.Angle(walking, waving) > 5f);
        // Unlike the clips and the speed, the weight has no Set call here, so the component must
        // pick up the field by itself while frames run.
        moved._additiveWeight = 0f;
        Pose();
        Assert.Equal(0f, Quaternion.Angle(walking, Pose()), 0.1f);

        // The animator of the model may be destroyed.
        Engine.Object.Destroy(figure.GetComponent<Animator>());
        Pose();
        moved._baseClip = null;
        moved.SetBaseClip();
        Pose();
    }
}
