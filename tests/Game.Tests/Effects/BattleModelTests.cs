/*
 * Checks the recoil of models that are hit and the run of characters to their place on the
 * battlefield. The recoil tests build a small hierarchy with CreateHitModel, start ModelShake,
 * advance frames and compare positions, often while something else moves, hides or destroys the
 * model. The run tests call SetTargetPosition and use a script callback to see whether and how
 * often arrival is reported; they run inside RunWithPython because the callback is a script
 * function.
 */
using Engine;
using Engine.Tweens;
using GameTests.Animation;
using VoskEngine;
using Object = Engine.Object;

namespace GameTests.Effects;

/// <summary>Tests models that are hit and models that enter the battlefield.</summary>
public sealed class BattleModelTests : CharacterTest
{
    [Fact]
    public void HitModelRecoilsWithDecreasingDistance()
    {
        var (model, effect) = CreateHitModel();
        model.transform.position = new(5f, 0f, 0f);
        // The battlefield is rotated.
        Transform parent = new SceneObject("Deck").transform;
        parent.eulerAngles = new(0f, 180f, 0f);
        model.transform.SetParent(parent);
        var shake = model.AddComponent<BattleModelShakeComponent>();
        // The assertions below show the meaning of the arguments: a first swing of 0.3, each
        // further one 0.1 shorter, about 0.25 s per swing, and two swings.
        shake.ModelShake(0.3f, 0.1f, 0.25f, 2);
        float[] maxDistances = new float[3];
        // Each pass of 16 frames covers about one swing. The third pass has no swing left, so its
        // maximum must be close to 0.
        for (int i = 0; i < maxDistances.Length; i++)
        for (int frame = 0; frame < 16; frame++)
        {
            Frame.Run(Step);
            // The recoil goes towards negative world z. Under the parent turned by 180 degrees
            // this is positive local z, so mixing up the two spaces would leave the maximum at 0.
            maxDistances[i] = MathF.Max(maxDistances[i], -model.transform.position.z);
            // During the first swing the effect has no parent, which keeps it at the point of the
            // hit while the model moves away. At the end it must be back under "fx_hit".
            Assert.True(i > 0 || effect.transform.parent is null);
            AssertNear(new(5f, 0f, 0f), effect.transform.position);
        }
        Assert.Equal([0.3f, 0.2f, 0f], maxDistances, (a, b) => MathF.Abs(a - b) < 0.05f);
        AssertNear(new(5f, 0f, 0f), model.transform.position);
        Assert.Equal("fx_hit", effect.transform.parent!.name);
    }

    [Fact]
    public void NewHitRestartsRecoilAndEffectEndsWithModel()
    {
        var (model, effect) = CreateHitModel();
        var shake = model.AddComponent<BattleModelShakeComponent>();
        shake.ModelShake(0.3f, 0f, 0.25f, 2);
        Run(0.2);
        shake.ModelShake(0.3f, 0f, 0.25f, 2);
        // No frame has run since the second call, so the call itself must return the model to its
        // rest position. Otherwise the new recoil would start from a displaced point and the model
        // would drift.
        AssertNear(Vector3.zero, model.transform.position);
        Run(0.2);
        // The effect is detached from the model at this moment, so destroying the model does not
        // take it along as a child. The two steps leave time for its separate removal.
        Object.Destroy(model);
        Run(Step * 2);
        Assert.False(effect.Exists());
    }

    [Fact]
    public void MovementDuringRecoilIsKept()
    {
        var (model, effect) = CreateHitModel();
        var (detached, other) = (new SceneObject("Taken").transform, new SceneObject("Other").transform);
        // Places a second object beside the effect. It is given another parent once the recoil has
        // begun, and the end of the recoil must not pull it back.
        detached.SetParent(effect.transform.parent);
        var shake = model.AddComponent<BattleModelShakeComponent>();
        CombatMovementComponent movement = model.AddComponent<CombatMovementComponent>();
        shake.ModelShake(0.3f, 0f, 0.1f, 2);
        // The type and the subtype, followed by the position.
        movement.AddMovementInfo([3f, 2f, 1f, 0f, 0f, 3f, 2f, 2f, 0f, 0f]);
        detached.SetParent(other);
        float maxDistance = 0f;
        for (int i = 0; i < 16; i++)
        {
            Frame.Run(Step);
            maxDistance = MathF.Max(maxDistance, -model.transform.position.z);
        }
        Assert.Equal(0.3f, maxDistance, 0.05f);
        AssertNear(new(2f, 0f, 0f), model.transform.position);
        // The effect must sit at its old local place again, so it has followed the model to x = 2
        // instead of staying at the point of the hit.
        AssertNear(default, effect.transform.localPosition);
        Assert.Equal(other, detached.parent);
    }

    [Fact]
    public void TweenCompletesDespiteRecoil()
    {
        var (model, _) = CreateHitModel();
        bool hasLanded = false;
        // The tween takes 1 s, and recoils start at 0.2 s and 0.3 s. They must neither cancel it,
        // which would lose the completion call, nor shift where it ends.
        model.transform.TweenPosition(new(4f, 0f, 0f), 1f, completed: () => hasLanded = true);
        Run(0.2);
        var shake = model.AddComponent<BattleModelShakeComponent>();
        shake.ModelShake(0.3f, 0f, 0.1f, 2);
        Run(0.1);
        shake.ModelShake(0.3f, 0f, 0.1f, 2);
        Run(1);
        Assert.True(hasLanded);
        AssertNear(new(4f, 0f, 0f), model.transform.position);
    }

    /// <summary>
    /// A model that was hidden during its recoil must be movable afterwards. For example, the model of a fallen unit is reused
    /// for the next unit.
    /// </summary>
    [Fact]
    public void ModelHiddenDuringRecoilCanBeMoved()
    {
        var (model, _) = CreateHitModel();
        model.AddComponent<BattleModelShakeComponent>().ModelShake(0.3f, 0f, 0.25f, 1);
        Run(0.2);
        model.SetActive(false);
        // The move is queued instead of being made at once, so the recoil can clean up first. The
        // exact result of (1, 0, 0) shows that the displacement was removed and that nothing
        // overwrites the position later.
        MainThread.Post(() => model.transform.position += Vector3.right);
        Run(0.5);
        AssertNear(Vector3.right, model.transform.position);
    }

    [Fact]
    public void CharacterRunsToTargetAndInvokesCallback() =>
        RunWithPython(() =>
        {
            var callback = new ScriptCallback();
            MixAnimationMecanim character = Character();
            BattleStageShowComponent entrance = character.sceneObject.AddComponent<BattleStageShowComponent>();
            entrance.SetTargetPosition(new(6f, 0f, 0f), 100f, 2f, true, callback.Function);
            Run(1);
            Assert.True(character.IsRun());
            AssertNear(Vector3.right, character.transform.forward);
            // Half of the 2 s have passed, so x is 6 * 1 / 2 = 3. The pace follows from the
            // duration, not from the 100 passed before it.
            Assert.Equal(3f, character.transform.position.x, 0.2f);
            Run(1.1);
            Assert.True(!character.IsRun() && entrance.is_arrived);
            AssertNear(new(6f, 0f, 0f), character.transform.position);
            Assert.Equal("['called']", callback.ReceivedArguments);
            // Under a rotated parent, the model never reaches the exact target.
            entrance.SetTargetPosition(new(6f, 0f, 0.00001f), 1f, 0f, true, callback.Function);
            AssertNear(Vector3.right, character.transform.forward);
            // No frame has run since the call, so a target this close counts as reached
            // immediately. The tiny offset along z must not turn the character either.
            Assert.Equal("['called', 'called']", callback.ReceivedArguments);
        });

    [Fact]
    public void NewTargetCancelsPreviousCallback() =>
        RunWithPython(() =>
        {
            var (first, last) = (new ScriptCallback(), new ScriptCallback());
            MixAnimationMecanim character = Character();
            BattleStageShowComponent entrance = character.sceneObject.AddComponent<BattleStageShowComponent>();
            entrance.SetTargetPosition(new(6f, 0f, 0f), 0f, 2f, true, first.Function);
            Run(1);
            Vector3 position = character.transform.position;
            // The new target is the current position, so the character must stay there. By the end
            // 3 s have passed, longer than the first run would have taken, yet the first callback
            // was not invoked.
            entrance.SetTargetPosition(position, 0f, 2f, true, last.Function);
            Run(2);
            AssertNear(position, character.transform.position);
            Assert.Equal((false, "[]", "['called']"), (character.IsRun(), first.ReceivedArguments, last.ReceivedArguments));
        });

    [Fact]
    public void DeadCharacterStopsMoving() =>
        RunWithPython(() =>
        {
            var callback = new ScriptCallback();
            MixAnimationMecanim character = Character("StateDie");
            BattleStageShowComponent entrance = character.sceneObject.AddComponent<BattleStageShowComponent>();
            entrance.SetTargetPosition(new(6f, 0f, 0f), 0f, 2f, true, callback.Function);
            Run(1);
            Vector3 position = character.transform.position;
            character.PlayDeath(null, fall: false);
            Run(0.5);
            // Orders a dead character to move. Both the run that death interrupted and this new
            // one must leave the position alone and report no arrival.
            entrance.SetTargetPosition(default, 0f, 1f, true, callback.Function);
            Run(0.5);
            AssertNear(position, character.transform.position);
            Assert.True(IsPlaying(character, MixAnimationMecanim.locoLayerIdx, "StateDie"));
            Assert.Equal("[]", callback.ReceivedArguments);
        });

    [Fact]
    public void RunAnimationStartsWhenClipsAreLoaded()
    {
        MixAnimationMecanim character = Character();
        // Puts the character in the state before its clips are ready. Setup is called 0.5 s into
        // the 2 s run, and the run animation must then start without a new order.
        character.isInited = false;
        character.sceneObject.AddComponent<BattleStageShowComponent>().SetTargetPosition(new(6f, 0f, 0f), 0f, 2f, true, null);
        Run(0.5);
        character.Setup();
        Run(0.1);
        Assert.True(character.IsRun());
    }

    /// <summary>Creates a model with an effect at the point where it was hit.</summary>
    static (SceneObject Model, SceneObject Effect) CreateHitModel()
    {
        // Nests the objects as Model, root, fx_hit, Sparks. The loop variable ends at the
        // innermost one, which is returned as the effect.
        var model = new SceneObject("Model");
        Transform parent = model.transform;
        foreach (string name in (string[])["root", "fx_hit", "Sparks"])
        {
            Transform child = new SceneObject(name).transform;
            child.SetParent(parent);
            parent = child;
        }
        return (model, parent.sceneObject);
    }
}
