/*
 * Checks EffectManager through the integer IDs it hands out: a creation call returns an ID at
 * once, while the object appears under that ID after its template has loaded. A typical test
 * creates an effect, pumps frames until loading is done, acts on the ID and inspects the
 * transform, the recorded callback arguments or the template's reference count. The count is the
 * leak check and has to return to 0 once the effects are gone.
 */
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
    public void FinishedEffectIsDestroyedAndReleased() =>
        RunWithPython(() =>
        {
            var callback = new ScriptCallback();
            // The same function serves as both callbacks, so the recorded list shows how often
            // they ran and with which ID: [id] after placement, [id, id] after the end.
            int id = Effects.CreateEffect(Spark, new(1f, 2f, 3f), Vector3.right, callback.Function, callback.Function, false);
            Assert.Null(Effects.GetEffectById(id));
            RunUntil(() => Effects.GetEffectById(id) is not null);
            Transform effect = Effects.GetEffectById(id)!.transform;
            AssertNear(new(1f, 2f, 3f), effect.position);
            AssertNear(Vector3.right, effect.forward);
            Assert.Equal(("Effect", $"[{id}]"), (effect.tag, callback.ReceivedArguments));
            Run(0.5);
            // Spark emits for 0.5 s and its particles live 0.25 s, so the effect needs about 0.75
            // s. The template is still in use now, and the next 0.5 s goes past the end.
            Assert.Equal(1, ReferenceCount(Spark));
            Run(0.5);
            RunUntil(() => !effect.Exists());
            Assert.Equal((0, $"[{id}, {id}]"), (ReferenceCount(Spark), callback.ReceivedArguments));
        });

    [Fact]
    public void EffectTransformCanBeSetByComponents()
    {
        int id = Effects.CreateLocEffect(Fire, Vector3.zero, Vector3.zero, null, null);
        WaitForLoads();
        Transform effect = Effects.GetEffectById(id)!.transform;
        Vector3 firstVector = new(1f, 2f, 3f),
            secondVector = new(-3f, 1f, 2f);
        Effects.SetEffectPosition(id, 1f, 2f, 3f);
        Effects.SetEffectRotation(id, 1f, 2f, 3f);
        Effects.SetEffectScale(id, 1f, 2f, 3f);
        // SetEffectRotation takes a direction, not Euler angles. The forward vector has length 1,
        // so multiplying it by the length of (1, 2, 3), about 3.742, must give (1, 2, 3) back.
        Assert.All(
            [effect.position, effect.forward * firstVector.magnitude, effect.localScale],
            actual => AssertNear(firstVector, actual)
        );
        Effects.SetEffectPositionAndRotation(id, 1f, 2f, 3f, -3f, 1f, 2f);
        AssertNear(firstVector, effect.position);
        AssertNear(secondVector, effect.forward * secondVector.magnitude);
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
    public void EffectTemplateIsReleasedWhateverEndsEffect(string cause)
    {
        string[] templates = [Spark, Fire, Fading, Beam];
        Transform targetTransform = target.transform;
        int[] ids =
        [
            Effects.CreateBindEffect(Spark, target, "Target", noRotate: false, null, null),
            Effects.CreateBindEffect(Fire, target, "Target", noRotate: false, null, null),
            Effects.CreateBindEffect(Fading, target, "Target", noRotate: false, null, null),
            Effects.CreateLineEffect(Beam, targetTransform, new Vector3(3f, 0f, 0f), null, null),
        ];
        if (!cause.EndsWith("while it loads"))
        {
            WaitForLoads();
            Assert.All(templates, template => Assert.Equal(1, ReferenceCount(template)));
        }
        // Holding the instance makes the later calls reach this manager even after its object has
        // been destroyed.
        EffectManager manager = Effects;
        // The prefix of the cause picks the action; the suffix has already decided whether loading
        // was awaited. "target destroyed" does not start with "destroyed", so it reaches the last
        // branch.
        if (cause.StartsWith("destroyed"))
            Array.ForEach(ids, manager.DestroyEffectById);
        else if (cause.StartsWith("cleared"))
            manager.Clear();
        else if (cause.StartsWith("manager"))
            Object.Destroy(manager.sceneObject);
        else if (cause == "scene unloaded")
            Array.ForEach(SceneManager.activeScene.GetRootObjects(), Object.Destroy);
        else
            Object.Destroy(target);
        // Loads that were still running when their effect ended complete here, and their late
        // results must be released too.
        WaitForLoads();
        // A line effect remains until it is destroyed, even if its target no longer exists.
        manager.DestroyEffectById(ids[3]);
        // An object can outlive its reference and the reverse, so both are checked. Each poll
        // advances game time to let delays pass, such as the 0.2 s of Fading.
        RunUntil(() =>
        {
            Run(Step);
            return EffectCount == 0 && templates.Sum(ReferenceCount) == 0;
        });
    }

    /// <summary>
    /// Fading particles live 1000 s, so an end this early comes from the stop delay of 0.2 s. Until
    /// then the ID is already gone and the mesh hidden, but the object remains and its existing
    /// particles keep playing.
    /// </summary>
    [Fact]
    public void FadingEffectEndsAfterItsStopDelay()
    {
        int id = Effects.CreateLocEffect(Fading, Vector3.zero, Vector3.zero, null, null);
        WaitForLoads();
        Run(0.5);
        SceneObject effect = Effects.GetEffectById(id)!;
        Effects.DestroyEffectById(id);
        Assert.False(effect.GetComponent<MeshRenderer>()!.enabled);
        Assert.True(effect.GetComponent<ParticleSystem>() is { isEmitting: false, isPlaying: true });
        Assert.True(effect.Exists() && Effects.GetEffectById(id) is null);
        RunUntil(() => !effect.Exists());
        Assert.Equal(0, ReferenceCount(Fading));
    }

    [Fact]
    public void EffectDestroyedBeforePlacementInvokesNoCallback() =>
        RunWithPython(() =>
        {
            // This first effect loads the template and keeps it loaded, so the second creation
            // yields its object within the call, before a frame has placed it.
            Effects.CreateLocEffect(Fading, Vector3.zero, Vector3.zero, null, null);
            WaitForLoads();
            var callback = new ScriptCallback();
            int id = Effects.CreateLocEffect(Fading, Vector3.zero, Vector3.zero, callback.Function, null);
            Assert.NotNull(Effects.GetEffectById(id));
            Effects.DestroyEffectById(id);
            Frame.Run(0.0);
            Assert.Equal("[]", callback.ReceivedArguments);
            Effects.Clear();
        });

    [Fact]
    public void LineEffectCanBeDestroyedBeforeStart()
    {
        int id = Effects.CreateEffectCS(Beam, null, null, -1, isLineEffect: true);
        WaitForLoads();
        // The loaded handler is called by hand and no frame runs before the destruction, so the
        // line ends without having been updated.
        Effects.OnLineEffectLoaded(Effects.GetEffectById(id), id, ConnectType.V2V, Vector3.zero, Vector3.one, null, null);
        Effects.DestroyEffectById(id);
        RunUntil(() =>
        {
            Run(Step);
            return EffectCount == 0 && ReferenceCount(Beam) == 0;
        });
    }

    [Fact]
    public void EffectWithoutTemplateIsLoggedAndRemoved() =>
        RunWithPython(() =>
        {
            var callback = new ScriptCallback();
            int id = Effects.CreateCameraEffect("effects/none.json", callback.Function, callback.Function);
            RunUntil(() => !Effects.HasEffect(id));
            // Two problems are expected in this order: the failed load, which names the path, then
            // the report of the missing object.
            Assert.Contains("none.json", TakeProblem());
            Assert.Contains("OnEffectLoaded go is null", TakeProblem());
            WaitForLoads();
            Assert.Equal("[]", callback.ReceivedArguments);
            Effects.DestroyEffectById(id);
            // An effect with an ID that was never issued is not created either.
            Effects.CreateEffectCS(Fire, null, null, id + 5, false);
            WaitForLoads();
            Assert.Contains("large than", TakeProblem());
            Assert.Equal(0, ReferenceCount(Fire));
        });

    [Fact]
    public void EffectCreatedAfterUpdatesAppearsAtTarget()
    {
        target.transform.position = new(4f, 5f, 6f);
        // Creating one effect in advance loads the template, so the one created in the routine
        // gets its object in the same frame.
        Effects.CreateBindEffect(Fire, target, "Target", noRotate: false, null, null);
        WaitForLoads();
        int id = 0;
        Effects.StartRoutine(CreateAfterUpdates());
        Frame.Run(0.0);
        AssertNear(target.transform.position, Effects.GetEffectById(id)!.transform.position);
        Effects.Clear();

        System.Collections.IEnumerator CreateAfterUpdates()
        {
            // Without this yield, the creation would run inside StartRoutine, before the frame,
            // and would not miss the frame's updates.
            yield return null;
            id = Effects.CreateBindEffect(Fire, target, "Target", noRotate: false, null, null);
        }
    }

    [Fact]
    public void BoundEffectsFollowTarget()
    {
        Transform hand = new SceneObject("Hand").transform;
        hand.SetParent(target.transform);
        int rotatingId = Effects.CreateBindEffect(Fire, target, "Hand", noRotate: false, null, null);
        int uprightId = Effects.CreateBindEffect(Fire, target, "Hand", noRotate: true, null, null);
        WaitForLoads();
        // A turn of 90 degrees around Y maps forward (0, 0, 1) to right (1, 0, 0). The effect with
        // noRotate takes over the position alone.
        hand.SetPositionAndRotation(new(4f, 5f, 6f), Quaternion.Euler(0f, 90f, 0f));
        Run(Step);
        Transform rotatingEffect = Effects.GetEffectById(rotatingId)!.transform,
            uprightEffect = Effects.GetEffectById(uprightId)!.transform;
        AssertNear(hand.position, rotatingEffect.position);
        AssertNear(hand.position, uprightEffect.position);
        AssertNear(Vector3.right, rotatingEffect.forward);
        AssertNear(Vector3.forward, uprightEffect.forward);
        Effects.UnBindEffect(rotatingId);
        hand.position = Vector3.zero;
        AssertNear(new(4f, 5f, 6f), rotatingEffect.position);
        Effects.Clear();
    }
}
