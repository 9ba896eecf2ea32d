/*
 * Moves walkers towards and away from a gate, records what the trigger callbacks report, and
 * checks how trigger IDs are assigned. CreateWalker places an object out of reach, and MoveTo runs
 * a frame after each move so that the triggers can react. The callbacks add to one list, whose
 * entries and length the assertions examine.
 */
using Engine;
using EngineTests;
using VoskEngine;

namespace GameTests.World;

public sealed class TriggerTests : EngineTest
{
    readonly SceneObject gate;
    readonly List<string> events = [];

    public TriggerTests() => gate = new("gate");

    SceneObject CreateWalker(string name)
    {
        var walker = new SceneObject(name);
        walker.transform.position = new(50f, 0f, 0f);
        walker.AddComponent<CapsuleCollider>();
        return walker;
    }

    static void MoveTo(SceneObject walker, float x)
    {
        walker.transform.position = new(x, 0f, 0f);
        Frame.Run(0.1);
    }

    [Fact]
    public void TriggerReportsEnterAndExit()
    {
        int triggerId = TriggerManager.AddTrigger(gate, 3f, 8f, id => events.Add($"in {id}"), id => events.Add($"out {id}"));
        TriggerManager.AddTrigger(gate, 3f, 8f, null, id => events.Add($"gone {id}"));
        // The number is 2^53 + 1, which a double cannot hold, so the reported ID shows that no
        // digits are lost. The name cart is not a number and causes no event.
        SceneObject guest = CreateWalker("9007199254740993"),
            cart = CreateWalker("cart");
        MoveTo(guest, 2f);
        MoveTo(cart, 1f);
        Assert.Equal(["in 9007199254740993"], events);
        MoveTo(guest, 20f);
        // The entries are sorted because the order in which the two triggers report does not
        // matter.
        Assert.Equal(["gone 9007199254740993", "out 9007199254740993"], events[1..].Order());
        // Destroying a copy does not delete the trigger.
        Engine.Object.DestroyImmediate(Engine.Object.Instantiate(gate));
        TriggerManager.DeleteTrigger(triggerId);
        MoveTo(guest, 2f);
        // The three events are one entry and two exits. The remaining trigger has no callback for
        // entering.
        Assert.Equal(3, events.Count);
    }

    [Fact]
    public void TriggerIdsAreNeverReused()
    {
        int[] ids = [.. Enumerable.Range(0, 3).Select(_ => TriggerManager.AddTrigger(gate, 1f, 2f, null, null))];
        Assert.Equal([ids[0], ids[0] + 1, ids[0] + 2], ids);
        TriggerManager.DeleteTrigger(ids[2]);
        // Deleting the same ID again must do no harm and must not free it for reuse.
        TriggerManager.DeleteTrigger(ids[2]);
        Assert.Equal(ids[2] + 1, TriggerManager.AddTrigger(gate, 1f, 2f, null, null));
        // The deleted trigger's object is gone from the gate's children only after a frame.
        Frame.Run(0.0);
        Assert.Equal(
            [$"{ids[0]}", $"{ids[1]}", $"{ids[2] + 1}"],
            Enumerable.Range(0, 3).Select(i => gate.transform.GetChild(i).name)
        );
    }
}
