using System.Runtime.CompilerServices;
using Engine;

namespace EngineTests.Objects;

public class ComponentCallbackTests : EngineTest
{
    public ComponentCallbackTests() => Witness.All.Clear();

    [Fact]
    public void CallbacksComeInOrderFromCreationToDestruction()
    {
        var o = new SceneObject("o");
        Witness witness = o.AddComponent<Witness>();
        Assert.Equal("create enable", witness.TakeCalls());
        Frame.Run(0.02);
        Assert.Equal("start fixed update late", witness.TakeCalls());
        witness.enabled = false;
        Frame.Run(0.02);
        Assert.Equal("disable", witness.TakeCalls());
        witness.enabled = true;
        Frame.Pause(true);
        Frame.Run(0.0);
        Assert.Equal("enable pause True update late", witness.TakeCalls());

        Engine.Object.Destroy(o);
        Assert.Equal((false, false), (o.Exists(), witness.Exists()));
        Assert.Equal("", witness.TakeCalls());
        Frame.Run(0.0);
        Assert.Equal("disable destroy", witness.TakeCalls());
    }

    [Fact]
    public void AnInactiveObjectCreatesItsComponentsWhenItFirstBecomesActive()
    {
        var parent = new SceneObject("parent", active: false);
        var child = new SceneObject("child");
        child.transform.SetParent(parent.transform);
        Witness witness = child.AddComponent<Witness>();
        witness.enabled = false;
        Frame.Run(0.0);
        Assert.Equal("", witness.TakeCalls());

        parent.SetActive(true);
        Assert.Equal("create", witness.TakeCalls());
        witness.enabled = true;
        parent.SetActive(false);
        parent.SetActive(true);
        Assert.Equal("enable disable enable", witness.TakeCalls());

        parent.SetActive(false);
        Engine.Object.DestroyImmediate(parent);
        Assert.Equal("disable destroy", witness.TakeCalls());
    }

    [Fact]
    public void ComponentsMayComeAndGoWithinCallbacks()
    {
        var o = new SceneObject("o");
        Witness first = o.AddComponent<Witness>(),
            second = o.AddComponent<Witness>(),
            third = o.AddComponent<Witness>();
        Witness? added = null;
        first.reaction = call =>
        {
            if (call != "update")
                return;
            second.enabled = false;
            Engine.Object.Destroy(third);
            added ??= o.AddComponent<Witness>();
        };
        Frame.Run(0.0);
        Assert.Equal("create enable start disable", second.TakeCalls());
        Assert.Equal("create enable start disable destroy", third.TakeCalls());
        // The new component starts before its first callback in a frame, which here is LateUpdate.
        Assert.Equal("create enable start late", added!.TakeCalls());
        second.enabled = true;
        Frame.Run(0.0);
        Assert.Equal("update late", added.TakeCalls());
    }

    [Fact]
    public void AFaultStopsOnlyThatCallback()
    {
        var o = new SceneObject("o");
        Witness broken = o.AddComponent<Witness>();
        Witness sound = o.AddComponent<Witness>();
        broken.reaction = call => throw new InvalidOperationException($"broken {call}");
        Frame.Run(0.0);
        Assert.Contains("broken start", TakeProblem());
        Assert.Contains("broken update", TakeProblem());
        Assert.Contains("broken late", TakeProblem());
        Assert.Equal("create enable start update late", broken.TakeCalls());
        Assert.Equal("create enable start update late", sound.TakeCalls());
        broken.reaction = null;
    }

    [Fact]
    public void WhoIsOffWhenItsStartIsDueStartsOnceItIsOnAgain()
    {
        Witness[] witnesses = Enumerable.Range(0, 3).Select(i => new SceneObject($"{i}").AddComponent<Witness>()).ToArray();
        witnesses[0].reaction = call => witnesses[1].enabled &= call != "start";
        witnesses[2].reaction = call => witnesses[1].enabled |= call == "start";
        Frame.Run(0.0);
        Assert.Equal("create enable disable enable start update late", witnesses[1].TakeCalls());
    }

    [UpdateOrder(-5)]
    sealed class Early : Witness;

    [UpdateOrder(UpdateOrderAttribute.Followers)]
    sealed class Late : Witness;

    [Fact]
    public void DeclaredOrderComesFirstThenThatOfCreation()
    {
        new SceneObject("late").AddComponent<Late>();
        Witness reenabled = new SceneObject("a").AddComponent<Witness>();
        new SceneObject("b").AddComponent<Witness>();
        new SceneObject("early").AddComponent<Early>();
        Frame.Run(0.0);
        reenabled.enabled = false;
        Frame.Run(0.0);
        reenabled.enabled = true;
        Witness.All.Clear();
        Frame.Run(0.0);
        Assert.Equal(["early update", "a update", "b update", "late update"], Witness.All[..4]);
    }

    [Fact]
    public void AllOfATreeIsCreatedBeforeAnyIsEnabledAndDisabledBeforeAnyIsDestroyed()
    {
        var parent = new SceneObject("p", active: false);
        parent.AddComponent<Witness>();
        var child = new SceneObject("c");
        child.transform.SetParent(parent.transform);
        child.AddComponent<Witness>();
        Witness.All.Clear();
        parent.SetActive(true);
        Engine.Object.DestroyImmediate(parent);
        Assert.Equal(
            ["p create", "c create", "p enable", "c enable", "p disable", "c disable", "p destroy", "c destroy"],
            Witness.All
        );
    }

    [Fact]
    public void TheEndOfTheProgramTellsThenDestroysAll()
    {
        var kept = new SceneObject("kept");
        Engine.Object.DontDestroyOnLoad(kept);
        Witness witness = kept.AddComponent<Witness>();
        witness.TakeCalls();
        Frame.End();
        Assert.Equal("quit disable destroy", witness.TakeCalls());
        Assert.False(kept.Exists());
    }

    /// <summary>
    /// Most programs are never paused and quit only once, so the lists for these callbacks must not keep destroyed components.
    /// </summary>
    [Fact]
    public void NobodyWaitsForAPauseWithTheDestroyed()
    {
        WeakReference gone = Destroyed();
        Frame.Run(0.0);
        GC.Collect();
        Assert.False(gone.IsAlive);

        [MethodImpl(MethodImplOptions.NoInlining)]
        static WeakReference Destroyed()
        {
            Witness witness = new SceneObject("o").AddComponent<Witness>();
            Engine.Object.Destroy(witness.sceneObject);
            Frame.Run(0.0);
            Witness.All.Clear();
            return new(witness);
        }
    }
}
