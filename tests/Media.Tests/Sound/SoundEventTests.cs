/*
 * Exercises the sound engine from posting an event to its end callback, judging results by the
 * mixed samples, the collected callbacks and the logged problems. LoadBank registers a bank under
 * the next name, Test0, Test1 and so on, Post starts an event, and MixSeconds advances the mixer
 * and the game frames together. Time therefore passes only as far as a test mixes, so the
 * durations in a test must fit the lengths of its waves and fades.
 */
using Engine;
using Engine.Sound;

namespace MediaTests.Sound;

public sealed class SoundEventTests : SoundTest
{
    /// <summary>
    /// Post appends one line per callback. xUnit creates a new instance for each test case, so the
    /// list starts empty.
    /// </summary>
    readonly List<string> endEvents = [];

    /// <summary>The end callback of an event runs once for every cause, even if the sound was never audible.</summary>
    [Theory]
    [InlineData("end of sound")]
    [InlineData("stop")]
    [InlineData("two stops")]
    [InlineData("object destroyed")]
    [InlineData("object destroyed while paused")]
    [InlineData("bank unloaded")]
    [InlineData("engine terminated")]
    public void EndCallbackRunsOnceForEveryCause(string reason)
    {
        // A tone that must be ended by the tested cause loops, so running out cannot produce the
        // callback instead. In the other three cases the tone of 0.3 s is finite and can run out
        // within the 1.1 s mixed below.
        bool isEndless = reason is not ("end of sound" or "bank unloaded" or "object destroyed while paused");
        LoadBank(new() { name = "Tone", loops = isEndless }, CreateTone(0.3));
        var source = new SceneObject("Source");
        uint playing = Post("Tone", source, endEvents);
        MixSeconds(0.1);
        Assert.Empty(endEvents);
        if (reason is "stop" or "two stops")
            AkSoundEngine.StopPlayingID(playing, 50);
        // The second stop asks for a fade of 5 s. If it replaced the running fade of 50 ms, the
        // sound would outlast the next 1.0 s and the callback would be missing.
        if (reason == "two stops")
            AkSoundEngine.StopPlayingID(playing, 5000);
        if (reason == "object destroyed while paused")
            AkSoundEngine.ExecuteActionOnPlayingID(AkActionOnEventType.AkActionOnEventType_Pause, playing);
        if (reason.StartsWith("object destroyed"))
            Engine.Object.Destroy(source);
        if (reason == "bank unloaded")
            AkBankManager.UnloadBank("Test0");
        if (reason == "engine terminated")
            AkSoundEngineController.Terminate();
        MixSeconds(1.0);
        // Comparing the whole list catches a missing callback, a repeated one and a wrong playing
        // ID.
        Assert.Equal([$"Tone AK_EndOfEvent {playing}"], endEvents);
        Assert.Equal(0f, MaxAmplitude(MixSeconds(0.1).Left));
    }

    /// <summary>Checks the relative volume after half of the fade time.</summary>
    [Theory]
    [InlineData(AkCurveInterpolation.AkCurveInterpolation_Linear, 0.5f)]
    [InlineData(AkCurveInterpolation.AkCurveInterpolation_SlowStart, 0.75f)]
    [InlineData(AkCurveInterpolation.AkCurveInterpolation_SlowEnd, 0.25f)]
    [InlineData(AkCurveInterpolation.AkCurveInterpolation_SlowStartAndEnd, 0.5f)]
    [InlineData((AkCurveInterpolation)999, 0.5f)]
    public void FadeFollowsItsCurve(AkCurveInterpolation curve, float expectedRatio)
    {
        // With a constant wave, the peak of even a very short stretch is the current gain,
        // regardless of the phase of a tone.
        LoadBank(new() { name = "Tone", loops = true }, CreateTone(1.0, isConstant: true));
        var source = new SceneObject("Source");
        Post("Tone", source);
        MixSeconds(0.1);
        float fullVolume = MaxAmplitude(MixSeconds(0.05).Left);
        AkSoundEngine.ExecuteActionOnEvent(
            SoundEvent.GetId("Tone"),
            AkActionOnEventType.AkActionOnEventType_Stop,
            source,
            1000,
            curve
        );
        // This is half of the fade of 1000 ms. SlowStart has lost only a quarter of the volume by
        // then, which gives 0.75. The undefined curve 999 is expected to match the linear one.
        MixSeconds(0.5);
        Assert.Equal(expectedRatio, MaxAmplitude(MixSeconds(0.01).Left) / fullVolume, 0.05f);
    }

    /// <summary>The next file is prepared before the audible file ends.</summary>
    [Theory]
    [InlineData(AkActionOnEventType.AkActionOnEventType_Stop)]
    [InlineData(AkActionOnEventType.AkActionOnEventType_Break)]
    public void LoopedFileSequenceEndsOnce(AkActionOnEventType action)
    {
        LoadBank(
            new()
            {
                sounds =
                [
                    new()
                    {
                        name = "Steps",
                        files = ["left", "right"],
                        loops = true,
                    },
                ],
                events = [PlayEvent("Steps")],
            },
            ("left", CreateTone(0.1)),
            ("right", CreateTone(0.1))
        );
        uint playing = Post("Steps", root, endEvents);
        // One pass lasts 0.1 + 0.1 = 0.2 s, so the sequence is now in its second pass. The empty
        // list shows that a repetition does not count as an end.
        MixSeconds(0.25);
        Assert.Empty(endEvents);
        AkSoundEngine.ExecuteActionOnPlayingID(action, playing, 300);
        // This exceeds both the stop fade of 0.3 s and the rest of the current pass, which matters
        // for Break.
        MixSeconds(0.5);
        Assert.Single(endEvents);
    }

    [Fact]
    public void UnplayableSoundIsLoggedAndEndsImmediately()
    {
        LoadBank(
            new() { sounds = [new() { name = "Mute", files = ["missing"] }], events = [PlayEvent("Mute"), PlayEvent("Unknown")] }
        );
        // An event that no bank defines yields the playing ID 0 and must not add a callback; the
        // final count of 2 depends on that.
        Assert.Equal(0u, Post("NoSuchEvent", root, endEvents));
        // Here the event exists but its wave "missing" is not in the bank. In the next post, the
        // event refers to a sound that does not exist.
        Post("Mute", root, endEvents);
        Post("Unknown", root, endEvents);
        Assert.Contains("Mute", TakeProblem());
        Assert.Contains("Unknown", TakeProblem());
        MixSeconds(0.02);
        Assert.Equal(2, endEvents.Count);
    }

    [Fact]
    public void SwitchesAndParametersApplyPerObject()
    {
        // "Step" picks "Soft" or "Hard" by the switch "Ground". Both play the same wave through
        // "Feet", whose volume follows "Weight", and then through "All" at -6 dB. The initial
        // weight 1 lies on the curve point of 0 dB, so it does not affect the first measurements.
        var bank = new SoundBank
        {
            switches = [new() { name = "Ground", values = ["Soft", "Hard"] }],
            parameters = [new() { name = "Weight", initial = 1f }],
            buses =
            [
                new() { name = "All", volume = -6f },
                new()
                {
                    name = "Feet",
                    parent = "All",
                    curves = [new() { parameter = "Weight", points = [new(0f, -20f), new(1f, 0f), new(2f, 6f)] }],
                },
            ],
            sounds =
            [
                new()
                {
                    name = "Step",
                    group = "Ground",
                    choices = [new() { value = "Soft", sound = "Soft" }, new() { value = "Hard", sound = "Hard" }],
                },
                new()
                {
                    name = "Soft",
                    files = ["wave"],
                    volume = -12f,
                    bus = "Feet",
                },
                new()
                {
                    name = "Hard",
                    files = ["wave"],
                    bus = "Feet",
                },
            ],
            events = [PlayEvent("Step")],
        };
        // No sound has been posted yet, so the bank is not loaded.
        var other = new SceneObject("Other");
        // A value set before its group is known must be accepted and kept: "other" plays "Hard"
        // below without setting it again.
        Assert.Equal(AKRESULT.AK_Success, AkSoundEngine.SetSwitch("Ground", "Hard", other));
        LoadBank(bank, ("wave", CreateTone(0.2)));
        Assert.Equal(AKRESULT.AK_Fail, AkSoundEngine.SetSwitch("Ground", "Wet", other));
        float hardVolume = MeasureStepVolume(other);
        // The wave peaks at 16384 / 32768 = 0.5, one of two channels gets about the square root of
        // 0.5, and -6 dB is a factor of 0.501, so about 0.177 is expected.
        Assert.Equal(0.5f * 0.7071f * ToAmplitude(-6f), hardVolume, 0.005f);
        // No switch was set for root, so it gets "Soft", the first value of the group, which is 12
        // dB quieter.
        Assert.Equal(hardVolume * ToAmplitude(-12f), MeasureStepVolume(root), 0.005f);
        AkSoundEngine.SetRTPCValue("Weight", 0.5f, other);
        // The value without an object comes last but must not replace the one of "other". That one
        // stays at 0.5, halfway between -20 and 0 dB, hence -10 dB. For root, the weight 2 adds 6
        // dB to the -12 dB of "Soft", hence -6 dB.
        AkSoundEngine.SetRTPCValue("Weight", 2f);
        Assert.Equal(hardVolume * ToAmplitude(-10f), MeasureStepVolume(other), 0.005f);
        Assert.Equal(hardVolume * ToAmplitude(-6f), MeasureStepVolume(root), 0.005f);

        static float MeasureStepVolume(SceneObject source)
        {
            // The wave lasts 0.2 s and 0.25 s are mixed, so one step has ended before the next is
            // measured.
            Post("Step", source);
            return MaxAmplitude(MixSeconds(0.25).Left);
        }

        static float ToAmplitude(float value) => MathF.Pow(10f, value / 20f);
    }

    [Fact]
    public void TruncatedBankIsRejected()
    {
        byte[] file = PackedBank.Write(
            StoredFile.Write(new SoundBank()),
            new Dictionary<string, StoredWave> { ["a"] = CreateTone(0.1) }
        );
        // The step grows with the length: 0 to 7 are all tried, then 9, 11, 13, 15, 18. This cuts
        // densely near the start and sparsely in the samples, and leaves out the complete file.
        for (int length = 0; length < file.Length; length += 1 + length / 7)
            Assert.Throws<EndOfStreamException>(() => PackedBank.Read("Cut", file.AsMemory(0, length)));
    }

    [Fact]
    public void SharedSwitchExistsUntilAllBanksAreUnloaded()
    {
        for (int i = 0; i < 2; i++)
            LoadBank(new() { switches = [new() { name = "Ground", values = ["Soft"] }] });
        foreach (string bank in (string[])["Test0", "Test1"])
        {
            // Only a known group can reject a value, so AK_Fail proves that "Ground" still exists.
            // In the second pass, "Test0" is gone and "Test1" alone keeps it.
            Assert.Equal(AKRESULT.AK_Fail, AkSoundEngine.SetSwitch("Ground", "Wet", root));
            AkBankManager.UnloadBank(bank);
            MixSeconds(0.02);
        }
    }

    [Fact]
    public void MissingBankIsLogged()
    {
        // Loading an unknown bank must not throw; the name appears in the logged problem instead.
        AkBankManager.LoadBank("NoSuchBank");
        Assert.Contains("NoSuchBank", TakeProblem());
    }
}
