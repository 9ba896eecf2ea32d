/*
 * Checks that bridge stones rise when the player comes near and sink when the player leaves. The
 * material value _Blend shows the state of a stone: 1 is down and 0 is up. The test moves
 * playerPos and runs frames of a quarter second, so that the movement is spread over many updates.
 */
using Engine;
using EngineTests.Rendering;
using VoskEngine;

namespace GameTests.World;

public sealed class BridgeTests : DrawingTest
{
    [Fact]
    public void BridgeStonesRiseNearPlayer()
    {
        // The bridge starts inactive so that the helper is set up before it is first activated.
        var bridge = new SceneObject("Bridge", active: false);
        var stone = new SceneObject("Stone");
        stone.transform.SetParent(bridge.transform);
        Material material = new(Shader.Find("Objects/FloatingStone")!);
        stone.AddComponent<MeshRenderer>().sharedMaterial = material;
        StoneFloatingHelper floatingStone = stone.AddComponent<StoneFloatingHelper>();
        BridgeFloatingHelper helper = bridge.AddComponent<BridgeFloatingHelper>();
        helper.playerPos = new(100f, 0f, 0f);
        bridge.SetActive(true);
        // Scripts may set only the list of stones.
        (helper.stones, helper.mark) = ([floatingStone], []);
        float CurrentBlend() => stone.GetComponent<MeshRenderer>()!.sharedMaterial!.GetFloat("_Blend");

        Frame.Run(0.25);
        Assert.Equal(1f, CurrentBlend());
        helper.playerPos = new(5f, 0f, 0f);
        RunQuarterSeconds(3);
        // After 0.75 seconds the stone is still on its way.
        Assert.InRange(CurrentBlend(), 0.1f, 0.6f);

        // The player leaves and returns while the stone still rises. Finally, the stone is up.
        helper.playerPos = new(100f, 0f, 0f);
        Frame.Run(0.25);
        helper.playerPos = new(5f, 0f, 0f);
        RunQuarterSeconds(16);
        Assert.Equal(0f, CurrentBlend());
        Assert.False(floatingStone.rise || floatingStone.decline);

        helper.playerPos = new(100f, 0f, 0f);
        RunQuarterSeconds(8);
        Assert.Equal(1f, CurrentBlend());
        // The helper has filled the empty mark list with one entry for its single stone.
        Assert.Equal([true], helper.mark);
    }

    static void RunQuarterSeconds(int quarters)
    {
        for (int i = 0; i < quarters; i++)
            Frame.Run(0.25);
    }
}
