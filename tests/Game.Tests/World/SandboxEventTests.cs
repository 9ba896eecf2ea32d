/*
 * Follows an event from a SandboxEventManager to the listeners registered under its name, where it
 * sets an animator parameter. A single test walks through registration, dispatch and removal in
 * order, and each step relies on the state left by the previous ones. It also lets a second
 * manager come and go, since the latest one becomes the shared instance.
 */
using Engine;
using EngineTests;
using VoskProject;

namespace GameTests.World;

public sealed class SandboxEventTests : EngineTest
{
    [Fact]
    public void SandboxEventSetsAnimatorParameter()
    {
        SandboxEventManager manager = new SceneObject("Events").AddComponent<SandboxEventManager>();
        var (gate, stone) = (CreateListener(), CreateListener());
        var controller = new AnimatorController { parameters = [new("open", AnimatorParameterKind.Int)] };
        Animator animator = gate.sceneObject.AddComponent<Animator>();
        animator.controller = controller;
        Frame.Run(0.0);
        Assert.Equal([gate.GetInstanceID(), stone.GetInstanceID()], manager._eventDict["Gate"]);

        // Another scene may contain its own manager and destroy it again.
        SandboxEventManager secondManager = new SceneObject("Guest").AddComponent<SandboxEventManager>();
        Assert.Same(secondManager, SandboxEventManager.Instance);
        Engine.Object.DestroyImmediate(secondManager);
        Assert.Same(manager, SandboxEventManager.Instance);

        // An event without listeners is ignored. The stone listens to "Gate" too but has no
        // animator, so the following dispatches must also tolerate that.
        manager.Dispatch("Unknown", ["open", 1]);
        manager.Dispatch("Gate", ["open", 3]);
        Assert.Equal(3, animator.GetInteger("open"));
        // A number given as text is converted. The next two calls lack a usable value and must
        // leave the parameter at 4.
        manager.Dispatch("Gate", ["open", "4"]);
        manager.Dispatch("Gate", ["open"]);
        manager.Dispatch("Gate", ["open", "wide"]);
        Assert.Equal(4, animator.GetInteger("open"));

        // The stone is destroyed while the guest is the current instance, yet it must vanish from
        // the list of the first manager, where it was registered.
        secondManager = new SceneObject("Guest").AddComponent<SandboxEventManager>();
        Engine.Object.DestroyImmediate(stone);
        Engine.Object.DestroyImmediate(secondManager);
        Assert.Equal([gate.GetInstanceID()], manager._eventDict["Gate"]);
        // The manager goes first, so the remaining listener has to cope with being destroyed after
        // it.
        Engine.Object.DestroyImmediate(manager);
        Engine.Object.DestroyImmediate(gate);
    }

    static SandboxAnimatorState CreateListener()
    {
        SandboxAnimatorState listener = new SceneObject("Listener").AddComponent<SandboxAnimatorState>();
        // The name is assigned after the component was added, so registration can only use it
        // later, when the first frame runs.
        listener.EventName = "Gate";
        return listener;
    }
}
