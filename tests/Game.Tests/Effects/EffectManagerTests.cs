using Engine;
using VoskEngine;
using Object = Engine.Object;

namespace GameTests.Effects;

/// <summary>Tests that requested effects are loaded, placed correctly and released.</summary>
public sealed class EffectManagerTests : EffectTest
{
    readonly SceneObject target;

    public EffectManagerTests() => target = new("Target");

    [Fact]
    public void AnEffectThatHasPlayedIsTakenAway() =>
        WithScripts(() =>
        {
            var note = new Note();
            int id = Effects.CreateEffect(Spark, new(1f, 2f, 3f), Vector3.right, note.Function, note.Function, false);
            Assert.Null(Effects.GetEffectById(id));
            RunUntil(() => Effects.GetEffectById(id) is not null);
            Transform effect = Effects.GetEffectById(id)!.transform;
            AssertNear(new(1f, 2f, 3f), effect.position);
            AssertNear(Vector3.right, effect.forward);
            Assert.Equal(("Effect", $"[{id}]"), (effect.tag, note.Heard));
            Run(0.5);
            Assert.Equal(1, HoldersOf(Spark));
            Run(0.5);
            RunUntil(() => !effect.Exists());
            Assert.Equal((0, $"[{id}, {id}]"), (HoldersOf(Spark), note.Heard));
        });

    [Fact]
    public void NumbersPlaceAnEffectAsVectorsDo()
    {
        int id = Effects.CreateLocEffect(Fire, Vector3.zero, Vector3.zero, null, null);
        Settle();
        Transform effect = Effects.GetEffectById(id)!.transform;
        Vector3 value = new(1f, 2f, 3f),
            other = new(-3f, 1f, 2f);
        Effects.SetEffectPosition(id, 1f, 2f, 3f);
        Effects.SetEffectRotation(id, 1f, 2f, 3f);
        Effects.SetEffectScale(id, 1f, 2f, 3f);
        Assert.All([effect.position, effect.forward * value.magnitude, effect.localScale], seen => AssertNear(value, seen));
        Effects.SetEffectPositionAndRotation(id, 1f, 2f, 3f, -3f, 1f, 2f);
        AssertNear(value, effect.position);
        AssertNear(other, effect.forward * other.magnitude);
        Effects.Clear();
    }

    [Theory]
    [InlineData("destroyed")]
    [InlineData("cleared")]
    [InlineData("destroyed while it loads")]
    [InlineData("cleared while it loads")]
    [InlineData("scene unloaded")]
    [InlineData("target destroyed")]
    [InlineData("target destroyed while it loads")]
    [InlineData("manager destroyed while it loads")]
    public void WhateverEndsAnEffectItIsGivenBack(string end)
    {
        string[] templates = [Spark, Fire, Fading, Beam];
        Transform at = target.transform;
        int[] ids =
        [
            Effects.CreateBindEffect(Spark, target, "Target", noRotate: false, null, null),
            Effects.CreateBindEffect(Fire, target, "Target", noRotate: false, null, null),
            Effects.CreateBindEffect(Fading, target, "Target", noRotate: false, null, null),
            Effects.CreateLineEffect(Beam, at, new Vector3(3f, 0f, 0f), null, null),
        ];
        if (!end.EndsWith("while it loads"))
        {
            Settle();
            Assert.All(templates, template => Assert.Equal(1, HoldersOf(template)));
        }
        EffectManager manager = Effects;
        if (end.StartsWith("destroyed"))
            Array.ForEach(ids, manager.DestroyEffectById);
        else if (end.StartsWith("cleared"))
            manager.Clear();
        else if (end.StartsWith("manager"))
            Object.Destroy(manager.sceneObject);
        else if (end == "scene unloaded")
            Array.ForEach(SceneManager.activeScene.GetRootObjects(), Object.Destroy);
        else
            Object.Destroy(target);
        Settle();
        // A line effect remains until it is destroyed, even if its target no longer exists.
        manager.DestroyEffectById(ids[3]);
        RunUntil(() =>
        {
            Run(Step);
            return Shown == 0 && templates.Sum(HoldersOf) == 0;
        });
    }

    [Fact]
    public void WhatNeedsTimeToEndHasItAlsoWhileTheGameStandsStill()
    {
        int id = Effects.CreateLocEffect(Fading, Vector3.zero, Vector3.zero, null, null);
        Settle();
        Run(0.5);
        SceneObject effect = Effects.GetEffectById(id)!;
        Effects.DestroyEffectById(id);
        Assert.False(effect.GetComponent<MeshRenderer>()!.enabled);
        Assert.True(effect.GetComponent<ParticleSystem>() is { isEmitting: false, isPlaying: true });
        Assert.True(effect.Exists() && Effects.GetEffectById(id) is null);
        RunUntil(() => !effect.Exists());
        Assert.Equal(0, HoldersOf(Fading));
    }

    [Fact]
    public void NobodyHearsOfAnEffectThatWasDestroyedBeforeItWasInItsPlace() =>
        WithScripts(() =>
        {
            Effects.CreateLocEffect(Fading, Vector3.zero, Vector3.zero, null, null);
            Settle();
            var note = new Note();
            int id = Effects.CreateLocEffect(Fading, Vector3.zero, Vector3.zero, note.Function, null);
            Assert.NotNull(Effects.GetEffectById(id));
            Effects.DestroyEffectById(id);
            Frame.Run(0.0);
            Assert.Equal("[]", note.Heard);
            Effects.Clear();
        });

    [Fact]
    public void ALineMayBeDestroyedBeforeItHasBegun()
    {
        int id = Effects.CreateEffectCS(Beam, null, null, -1, isLineEffect: true);
        Settle();
        Effects.OnLineEffectLoaded(Effects.GetEffectById(id), id, ConnectType.V2V, Vector3.zero, Vector3.one, null, null);
        Effects.DestroyEffectById(id);
        RunUntil(() =>
        {
            Run(Step);
            return Shown == 0 && HoldersOf(Beam) == 0;
        });
    }

    [Fact]
    public void AnEffectWithoutATemplateNeverComes() =>
        WithScripts(() =>
        {
            var note = new Note();
            int id = Effects.CreateCameraEffect("effects/none.json", note.Function, note.Function);
            RunUntil(() => !Effects.HasEffect(id));
            Assert.Contains("none.json", TakeProblem());
            Assert.Contains("OnEffectLoaded go is null", TakeProblem());
            Settle();
            Assert.Equal("[]", note.Heard);
            Effects.DestroyEffectById(id);
            // An effect with an ID that was never issued is not created either.
            Effects.CreateEffectCS(Fire, null, null, id + 5, false);
            Settle();
            Assert.Contains("large than", TakeProblem());
            Assert.Equal(0, HoldersOf(Fire));
        });

    [Fact]
    public void WhatAnAnimationAsksForIsSeenNowhereElseBefore()
    {
        target.transform.position = new(4f, 5f, 6f);
        Effects.CreateBindEffect(Fire, target, "Target", noRotate: false, null, null);
        Settle();
        int id = 0;
        Effects.StartRoutine(AfterTheUpdates());
        Frame.Run(0.0);
        AssertNear(target.transform.position, Effects.GetEffectById(id)!.transform.position);
        Effects.Clear();

        System.Collections.IEnumerator AfterTheUpdates()
        {
            yield return null;
            id = Effects.CreateBindEffect(Fire, target, "Target", noRotate: false, null, null);
        }
    }

    [Fact]
    public void EffectsFollowWhatTheyAreBoundTo()
    {
        Transform hand = new SceneObject("Hand").transform;
        hand.SetParent(target.transform);
        int turning = Effects.CreateBindEffect(Fire, target, "Hand", noRotate: false, null, null);
        int upright = Effects.CreateBindEffect(Fire, target, "Hand", noRotate: true, null, null);
        Settle();
        hand.SetPositionAndRotation(new(4f, 5f, 6f), Quaternion.Euler(0f, 90f, 0f));
        Run(Step);
        Transform one = Effects.GetEffectById(turning)!.transform,
            two = Effects.GetEffectById(upright)!.transform;
        AssertNear(hand.position, one.position);
        AssertNear(hand.position, two.position);
        AssertNear(Vector3.right, one.forward);
        AssertNear(Vector3.forward, two.forward);
        Effects.UnBindEffect(turning);
        hand.position = Vector3.zero;
        AssertNear(new(4f, 5f, 6f), one.position);
        Effects.Clear();
    }
}
