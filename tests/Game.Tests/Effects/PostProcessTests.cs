/*
 * Checks the weight that a PostProcess gives its volume over time, after its delay, when it is
 * disabled and enabled again, and at several combat speeds.
 */
using Ambrix;
using Engine;
using Engine.Rendering;
using EngineTests;
using VoskEngine;

namespace GameTests.Effects;

public sealed class PostProcessTests : EngineTest
{
    [Fact]
    public void PostProcessFadesInAndOutWithCombatSpeed()
    {
        var effectObject = new SceneObject("Flash");
        // The object is inactive while the fields are set, so that the component is first enabled
        // with its delay, length and profile in place.
        effectObject.SetActive(false);
        PostProcess flash = effectObject.AddComponent<PostProcess>();
        (flash.delay, flash.length, flash.profile) = (0.2f, 1f, new VolumeProfile());
        effectObject.SetActive(true);
        Volume volume = flash.volume!;
        Assert.True(volume is { isGlobal: true, priority: 1f });
        RunAndAssertWeight(0.2, 0f);
        RunAndAssertWeight(0.5, 0.5f);
        flash.enabled = false;
        Assert.Equal(0f, volume.weight);
        flash.enabled = true;
        // The delay is not repeated: 0.5 s after enabling, the weight is 0.5 again, not 0.3.
        RunAndAssertWeight(0.5, 0.5f);
        RunAndAssertWeight(0.6, 0f);
        Assert.False(flash.enabled);

        // The effect is shorter in a fast fight.
        LogicConfig.SetCombatSpeed(2f);
        try
        {
            flash.enabled = true;
            RunAndAssertWeight(0.25, 0.5f);
            flash.enabled = false;
            // The effect must also end if the combat speed was 0 when it started.
            LogicConfig.SetCombatSpeed(0f);
            flash.enabled = true;
            RunAndAssertWeight(0.5, 0.5f);
        }
        finally
        {
            LogicConfig.SetCombatSpeed(1f);
        }

        void RunAndAssertWeight(double seconds, float weight)
        {
            // Ten frames change the weight by at most about 0.05 each, so the tolerance of 0.06
            // covers one frame.
            for (int i = 0; i < 10; i++)
                Frame.Run(seconds / 10);
            Assert.Equal(weight, volume.weight, 0.06f);
        }
    }
}
