using Engine;
using EngineTests.Rendering;
using VoskEngine;

namespace GameTests.World;

public sealed class BridgeTests : DrawingTest
{
    [Fact]
    public void StonesRiseNearThePlayerAndFollowHimWhenHeTurnsBack()
    {
        var bridge = new SceneObject("Bridge", active: false);
        var stone = new SceneObject("Stone");
        stone.transform.SetParent(bridge.transform);
        Material material = new(Shader.Find("Objects/FloatingStone")!);
        stone.AddComponent<MeshRenderer>().sharedMaterial = material;
        StoneFloatingHelper moving = stone.AddComponent<StoneFloatingHelper>();
        BridgeFloatingHelper helper = bridge.AddComponent<BridgeFloatingHelper>();
        helper.playerPos = new(100f, 0f, 0f);
        bridge.SetActive(true);
        // Scripts may set only the list of stones.
        (helper.stones, helper.mark) = ([moving], []);
        float Blend() => stone.GetComponent<MeshRenderer>()!.sharedMaterial!.GetFloat("_Blend");

        Frame.Run(0.25);
        Assert.Equal(1f, Blend());
        helper.playerPos = new(5f, 0f, 0f);
        Pass(3);
        Assert.InRange(Blend(), 0.1f, 0.6f);

        // The player leaves and returns while the stone still rises. Finally, the stone is up.
        helper.playerPos = new(100f, 0f, 0f);
        Frame.Run(0.25);
        helper.playerPos = new(5f, 0f, 0f);
        Pass(16);
        Assert.Equal(0f, Blend());
        Assert.False(moving.rise || moving.decline);

        helper.playerPos = new(100f, 0f, 0f);
        Pass(8);
        Assert.Equal(1f, Blend());
        Assert.Equal([true], helper.mark);
    }

    static void Pass(int quarters)
    {
        for (int i = 0; i < quarters; i++)
            Frame.Run(0.25);
    }
}
