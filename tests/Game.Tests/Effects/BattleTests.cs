/*
 * Checks what a hit does to a model and how a character runs to its place. Hit builds the model
 * with its effect, ModelShake swings it, and the tests step through frames while the model is also
 * pushed, tweened, hidden or destroyed. For the runs, SetTargetPosition gives the order and a Note
 * records the calls made on arrival; those tests run inside WithScripts because the Note is handed
 * over as a script function. Positions are compared in world space unless a local one is named.
 */
using Engine;
using Engine.Tweens;
using GameTests.Animation;
using VoskEngine;
using Object = Engine.Object;

namespace GameTests.Effects;

/// <summary>Tests models that are hit and models that enter the battlefield.</summary>
public sealed class BattleTests : CharacterTest
{
    [Fact]
    public void AModelRecoilsLessAndLessWhileItsHitEffectsStay()
    {
        var (model, effect) = Hit();
        model.transform.position = new(5f, 0f, 0f);
        // The battlefield is rotated.
        Transform deck = new SceneObject("Deck").transform;
        deck.eulerAngles = new(0f, 180f, 0f);
        model.transform.SetParent(deck);
        var shake = model.AddComponent<BattleModelShakeComponent>();
        // Two swings are requested, the first 0.3 wide and the next 0.1 less, which gives the
        // expected 0.3, 0.2 and finally 0.
        shake.ModelShake(0.3f, 0.1f, 0.25f, 2);
        float[] farthest = new float[3];
        for (int i = 0; i < farthest.Length; i++)
        for (int frame = 0; frame < 16; frame++)
        {
            Frame.Run(Step);
            // The sign is turned because the model swings towards negative world z, whatever the
            // rotation of its parent.
            farthest[i] = MathF.Max(farthest[i], -model.transform.position.z);
            // The effect must be free of the model in the first pass only; later passes leave its
            // parent open. Its world position is checked in every frame, because it must not swing
            // along.
            Assert.True(i > 0 || effect.transform.parent is null);
            AssertNear(new(5f, 0f, 0f), effect.transform.position);
        }
        Assert.Equal([0.3f, 0.2f, 0f], farthest, (a, b) => MathF.Abs(a - b) < 0.05f);
        AssertNear(new(5f, 0f, 0f), model.transform.position);
        Assert.Equal("fx_hit", effect.transform.parent!.name);
    }

    [Fact]
    public void AnotherHitBeginsAnewAndTheGoneLeaveNothing()
    {
        var (model, effect) = Hit();
        var shake = model.AddComponent<BattleModelShakeComponent>();
        shake.ModelShake(0.3f, 0f, 0.25f, 2);
        Run(0.2);
        shake.ModelShake(0.3f, 0f, 0.25f, 2);
        // Checked before any frame runs: a second hit has to undo the current displacement
        // immediately, or every hit in quick succession would move the model a little further.
        AssertNear(Vector3.zero, model.transform.position);
        Run(0.2);
        Object.Destroy(model);
        Run(Step * 2);
        // The effect was outside the hierarchy when the model was destroyed, so it only disappears
        // if the recoil takes care of it.
        Assert.False(effect.Exists());
    }

    [Fact]
    public void AModelThatIsPushedBackByTheHitStaysThere()
    {
        var (model, effect) = Hit();
        var (taken, other) = (new SceneObject("Taken").transform, new SceneObject("Other").transform);
        // This object shares the effect's parent when the hit occurs. Moving it to another parent
        // during the swing must count as final.
        taken.SetParent(effect.transform.parent);
        var shake = model.AddComponent<BattleModelShakeComponent>();
        CombatMovementComponent push = model.AddComponent<CombatMovementComponent>();
        shake.ModelShake(0.3f, 0f, 0.1f, 2);
        // The type and the subtype, followed by the position.
        push.AddMovementInfo([3f, 2f, 1f, 0f, 0f, 3f, 2f, 2f, 0f, 0f]);
        taken.SetParent(other);
        float farthest = 0f;
        for (int i = 0; i < 16; i++)
        {
            Frame.Run(Step);
            farthest = MathF.Max(farthest, -model.transform.position.z);
        }
        // The full swing is still visible while the push moves the model along x, so the two
        // movements add up instead of one replacing the other.
        Assert.Equal(0.3f, farthest, 0.05f);
        AssertNear(new(2f, 0f, 0f), model.transform.position);
        // A local position of zero means that the effect was put back where it belongs on the
        // pushed model, not at the world position it had during the swing.
        AssertNear(default, effect.transform.localPosition);
        Assert.Equal(other, taken.parent);
    }

    [Fact]
    public void AModelThatIsHitOnALeapStillLands()
    {
        var (model, _) = Hit();
        bool hasLanded = false;
        // The leap lasts 1 s and is disturbed twice, after 0.2 s and 0.3 s. A total of 1.3 s
        // leaves enough time to land, and the end point must be free of any remaining
        // displacement.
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

    /// <summary>For example, a model falls, is hidden and is reused for the next unit.</summary>
    [Fact]
    public void AModelThatIsHiddenWhileItSwingsCanBeMoved()
    {
        var (model, _) = Hit();
        model.AddComponent<BattleModelShakeComponent>().ModelShake(0.3f, 0f, 0.25f, 1);
        Run(0.2);
        model.SetActive(false);
        // Runs after the model was hidden, when the recoil has had its chance to reset the
        // position. A leftover displacement or a late reset would make the final position differ
        // from (1, 0, 0).
        MainThread.Post(() => model.transform.position += Vector3.right);
        Run(0.5);
        AssertNear(Vector3.right, model.transform.position);
    }

    [Fact]
    public void ACharacterRunsToItsPlaceAndTellsThat() =>
        WithScripts(() =>
        {
            var note = new Note();
            MixAnimationMecanim hero = Character();
            BattleStageShowComponent show = hero.sceneObject.AddComponent<BattleStageShowComponent>();
            show.SetTargetPosition(new(6f, 0f, 0f), 100f, 2f, true, note.Function);
            Run(1);
            Assert.True(hero.IsRun());
            AssertNear(Vector3.right, hero.transform.forward);
            // After 1 s of a 2 s run the character is halfway, at x = 3. The tolerance of 0.2
            // allows for the length of a frame.
            Assert.Equal(3f, hero.transform.position.x, 0.2f);
            // Brings the total to 2.1 s, just past the arrival, so the run animation has to be off
            // and the Note called exactly once.
            Run(1.1);
            Assert.True(!hero.IsRun() && show.is_arrived);
            AssertNear(new(6f, 0f, 0f), hero.transform.position);
            Assert.Equal("['called']", note.Heard);
            // Under a rotated parent, the model never reaches the exact target.
            show.SetTargetPosition(new(6f, 0f, 0.00001f), 1f, 0f, true, note.Function);
            AssertNear(Vector3.right, hero.transform.forward);
            // The second call is recorded without running a frame: with a distance of 0.00001 the
            // order is finished on the spot, and the character keeps facing along x.
            Assert.Equal("['called', 'called']", note.Heard);
        });

    [Fact]
    public void ANewOrderEndsTheOldOne() =>
        WithScripts(() =>
        {
            var (first, last) = (new Note(), new Note());
            MixAnimationMecanim hero = Character();
            BattleStageShowComponent show = hero.sceneObject.AddComponent<BattleStageShowComponent>();
            show.SetTargetPosition(new(6f, 0f, 0f), 0f, 2f, true, first.Function);
            Run(1);
            Vector3 place = hero.transform.position;
            // Orders the character to where it already stands. Running on for 2 s passes the
            // moment when the first order would have been completed, which proves that its
            // callback was dropped.
            show.SetTargetPosition(place, 0f, 2f, true, last.Function);
            Run(2);
            AssertNear(place, hero.transform.position);
            Assert.Equal((false, "[]", "['called']"), (hero.IsRun(), first.Heard, last.Heard));
        });

    [Fact]
    public void TheDeadStayWhereTheyFell() =>
        WithScripts(() =>
        {
            var note = new Note();
            MixAnimationMecanim hero = Character("StateDie");
            BattleStageShowComponent show = hero.sceneObject.AddComponent<BattleStageShowComponent>();
            show.SetTargetPosition(new(6f, 0f, 0f), 0f, 2f, true, note.Function);
            Run(1);
            Vector3 place = hero.transform.position;
            // Death comes in the middle of a run. The place noted just before must still hold
            // after another 0.5 s and after a further order, and the death state must keep
            // playing.
            hero.PlayDeath(null, fall: false);
            Run(0.5);
            show.SetTargetPosition(default, 0f, 1f, true, note.Function);
            Run(0.5);
            AssertNear(place, hero.transform.position);
            Assert.True(Plays(hero, MixAnimationMecanim.locoLayerIdx, "StateDie"));
            Assert.Equal("[]", note.Heard);
        });

    [Fact]
    public void ACharacterWhoseClipsComeOnTheWayRunsFromThenOn()
    {
        MixAnimationMecanim hero = Character();
        // With this flag cleared the character sets off without its run animation. After Setup, at
        // 0.6 s of a 2 s run, the animation must be on although no new order was given.
        hero.isInited = false;
        hero.sceneObject.AddComponent<BattleStageShowComponent>().SetTargetPosition(new(6f, 0f, 0f), 0f, 2f, true, null);
        Run(0.5);
        hero.Setup();
        Run(0.1);
        Assert.True(hero.IsRun());
    }

    /// <summary>Creates a model with an effect at the point where it was hit.</summary>
    static (SceneObject Model, SceneObject Effect) Hit()
    {
        // Builds one chain from Model through root and fx_hit down to Sparks, and returns its two
        // ends. Tests rely on "fx_hit" being the direct parent of the effect.
        var model = new SceneObject("Model");
        Transform at = model.transform;
        foreach (string name in (string[])["root", "fx_hit", "Sparks"])
        {
            Transform below = new SceneObject(name).transform;
            below.SetParent(at);
            at = below;
        }
        return (model, at.sceneObject);
    }
}
