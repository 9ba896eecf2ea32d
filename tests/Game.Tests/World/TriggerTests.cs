using Engine;
using EngineTests;
using VoskEngine;

namespace GameTests.World;

public sealed class TriggerTests : EngineTest
{
    readonly SceneObject gate;
    readonly List<string> heard = [];

    public TriggerTests() => gate = new("gate");

    SceneObject Walker(string name)
    {
        var walker = new SceneObject(name);
        walker.transform.position = new(50f, 0f, 0f);
        walker.AddComponent<CapsuleCollider>();
        return walker;
    }

    static void Move(SceneObject walker, float x)
    {
        walker.transform.position = new(x, 0f, 0f);
        Frame.Run(0.1);
    }

    [Fact]
    public void ScriptsHearWhoComesAndGoes()
    {
        int both = TriggerManager.AddTrigger(gate, 3f, 8f, id => heard.Add($"in {id}"), id => heard.Add($"out {id}"));
        TriggerManager.AddTrigger(gate, 3f, 8f, null, id => heard.Add($"gone {id}"));
        SceneObject guest = Walker("9007199254740993"),
            cart = Walker("cart");
        Move(guest, 2f);
        Move(cart, 1f);
        Assert.Equal(["in 9007199254740993"], heard);
        Move(guest, 20f);
        Assert.Equal(["gone 9007199254740993", "out 9007199254740993"], heard[1..].Order());
        // Destroying a copy does not delete the trigger.
        Engine.Object.DestroyImmediate(Engine.Object.Instantiate(gate));
        TriggerManager.DeleteTrigger(both);
        Move(guest, 2f);
        Assert.Equal(3, heard.Count);
    }

    [Fact]
    public void NumbersAreNeverGivenTwice()
    {
        int[] ids = [.. Enumerable.Range(0, 3).Select(_ => TriggerManager.AddTrigger(gate, 1f, 2f, null, null))];
        Assert.Equal([ids[0], ids[0] + 1, ids[0] + 2], ids);
        TriggerManager.DeleteTrigger(ids[2]);
        TriggerManager.DeleteTrigger(ids[2]);
        Assert.Equal(ids[2] + 1, TriggerManager.AddTrigger(gate, 1f, 2f, null, null));
        Frame.Run(0.0);
        Assert.Equal(
            [$"{ids[0]}", $"{ids[1]}", $"{ids[2] + 1}"],
            Enumerable.Range(0, 3).Select(i => gate.transform.GetChild(i).name)
        );
    }
}
