/*
 * Checks how posted events start, fade, end and report their end, how switches and parameters
 * shape the level, and how banks are loaded, refused and unloaded. Each test loads a bank built in
 * code, posts events on an object and then calls Listen, which advances the sound by a number of
 * seconds and returns the samples. Results are read from the level of the left channel, from the
 * callback lines gathered in the ends list, or from the problems in the log. The order of posting,
 * acting and listening is therefore part of what is tested.
 */
using Engine;
using Engine.Sound;

namespace MediaTests.Sound;

public sealed class EventTests : SoundTest
{
    /// <summary>
    /// Receives one line for each end callback of the posts that were given this list, so its count
    /// shows missing as well as repeated callbacks.
    /// </summary>
    readonly List<string> ends = [];

    /// <summary>The end callback of an event runs once for every cause, even if the sound was never audible.</summary>
    [Theory]
    [InlineData("end of sound")]
    [InlineData("stop")]
    [InlineData("two stops")]
    [InlineData("object destroyed")]
    [InlineData("object destroyed while paused")]
    [InlineData("bank unloaded")]
    [InlineData("engine terminated")]
    public void EveryEndIsToldOnce(string reason)
    {
        // The tone lasts 0.3 seconds. In the three cases named here it does not loop, so it can
        // run out within the later second of listening. In the other cases it loops, so only the
        // tested cause can end it.
        bool isEndless = reason is not ("end of sound" or "bank unloaded" or "object destroyed while paused");
        Load(new() { name = "Tone", loops = isEndless }, Tone(0.3));
        var source = new SceneObject("Source");
        uint playing = Post("Tone", source, ends);
        Listen(0.1);
        Assert.Empty(ends);
        // Both stop cases begin with a fade of 50 milliseconds, so the sound is still fading when
        // the second stop arrives.
        if (reason is "stop" or "two stops")
            AkSoundEngine.StopPlayingID(playing, 50);
        // The second stop asks for five seconds, but the end is expected within the next second,
        // so a later and longer fade must not prolong a stop that is already running.
        if (reason == "two stops")
            AkSoundEngine.StopPlayingID(playing, 5000);
        // The pause comes before the destruction below, so the end must be told although the sound
        // is not advancing.
        if (reason == "object destroyed while paused")
            AkSoundEngine.ExecuteActionOnPlayingID(AkActionOnEventType.AkActionOnEventType_Pause, playing);
        if (reason.StartsWith("object destroyed"))
            Engine.Object.Destroy(source);
        if (reason == "bank unloaded")
            AkBankManager.UnloadBank("Test0");
        if (reason == "engine terminated")
            AkSoundEngineController.Terminate();
        Listen(1.0);
        // Comparing the whole list checks the count, the event name and the playing ID together.
        Assert.Equal([$"Tone AK_EndOfEvent {playing}"], ends);
        Assert.Equal(0f, Loudest(Listen(0.1).Left));
    }

    /// <summary>Checks the relative volume after half of the fade time.</summary>
    [Theory]
    [InlineData(AkCurveInterpolation.AkCurveInterpolation_Linear, 0.5f)]
    [InlineData(AkCurveInterpolation.AkCurveInterpolation_SlowStart, 0.75f)]
    [InlineData(AkCurveInterpolation.AkCurveInterpolation_SlowEnd, 0.25f)]
    [InlineData(AkCurveInterpolation.AkCurveInterpolation_SlowStartAndEnd, 0.5f)]
    [InlineData((AkCurveInterpolation)999, 0.5f)]
    public void AFadeFollowsItsCurve(AkCurveInterpolation curve, float left)
    {
        // A flat tone has a steady level, so a lower reading can only come from the fade.
        Load(new() { name = "Tone", loops = true }, Tone(1.0, isFlat: true));
        var source = new SceneObject("Source");
        Post("Tone", source);
        Listen(0.1);
        // The level before the stop is the reference, which makes the expected values plain
        // fractions of the full volume.
        float full = Loudest(Listen(0.05).Left);
        AkSoundEngine.ExecuteActionOnEvent(
            SoundEvent.IdOf("Tone"),
            AkActionOnEventType.AkActionOnEventType_Stop,
            source,
            1000,
            curve
        );
        // Half of the 1000 milliseconds pass here. SlowStart has then lost only a quarter of the
        // volume and leaves 0.75, while SlowEnd leaves 0.25. The undefined curve 999 must give the
        // same 0.5 as the linear one.
        Listen(0.5);
        Assert.Equal(left, Loudest(Listen(0.01).Left) / full, 0.05f);
    }

    /// <summary>The next file is prepared before the audible file ends.</summary>
    [Theory]
    [InlineData(AkActionOnEventType.AkActionOnEventType_Stop)]
    [InlineData(AkActionOnEventType.AkActionOnEventType_Break)]
    public void SeveralFilesInTurnEndTogether(AkActionOnEventType how)
    {
        Load(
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
                events = [Plays("Steps")],
            },
            ("left", Tone(0.1)),
            ("right", Tone(0.1))
        );
        uint playing = Post("Steps", root, ends);
        // The files last 0.1 seconds each, so 0.25 seconds reach into the third one, which is
        // "left" again. Passing from file to file must not count as an end.
        Listen(0.25);
        Assert.Empty(ends);
        AkSoundEngine.ExecuteActionOnPlayingID(how, playing, 300);
        // Half a second outlasts both the fade of 300 milliseconds and the rest of the current
        // file, so either action must have ended the event by now.
        Listen(0.5);
        Assert.Single(ends);
    }

    [Fact]
    public void WhatCannotBePlayedIsNamedInTheLogAndEndsAtOnce()
    {
        // "Mute" names a file for which no wave is supplied, and the event "Unknown" plays a sound
        // that the bank does not define.
        Load(new() { sounds = [new() { name = "Mute", files = ["missing"] }], events = [Plays("Mute"), Plays("Unknown")] });
        // An event that no bank defines gives the playing ID 0 and no end callback, which is why
        // only two ends are counted below.
        Assert.Equal(0u, Post("NoSuchEvent", root, ends));
        Post("Mute", root, ends);
        Post("Unknown", root, ends);
        Assert.Contains("Mute", TakeProblem());
        Assert.Contains("Unknown", TakeProblem());
        Listen(0.02);
        Assert.Equal(2, ends.Count);
    }

    [Fact]
    public void SwitchesChooseForEachObjectAndParametersFollowTheirCurves()
    {
        // The levels add up in decibels along the chain from sound to "Feet" to "All". With
        // "Weight" at its initial 1 the curve gives 0 dB, so "Hard" plays at -6 dB and "Soft" at
        // -18 dB.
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
            events = [Plays("Step")],
        };
        // No sound has been posted yet, so the bank is not loaded.
        var other = new SceneObject("Other");
        // A switch set before its group is known is accepted, and it must take effect once the
        // bank is there.
        Assert.Equal(AKRESULT.AK_Success, AkSoundEngine.SetSwitch("Ground", "Hard", other));
        Load(bank, ("wave", Tone(0.2)));
        // Now the group is known, so a value outside its list is refused. The object keeps "Hard",
        // as the next level shows.
        Assert.Equal(AKRESULT.AK_Fail, AkSoundEngine.SetSwitch("Ground", "Wet", other));
        float hard = Step(other);
        Assert.Equal(0.5f * 0.7071f * Decibels(-6f), hard, 0.005f);
        // The root object never had a switch set and plays "Soft", the first value of the group,
        // which is 12 dB quieter.
        Assert.Equal(hard * Decibels(-12f), Step(root), 0.005f);
        // The value set on the object lies halfway between the points at -20 dB and 0 dB, which
        // gives -10 dB. It must survive the global value set next.
        AkSoundEngine.SetRTPCValue("Weight", 0.5f, other);
        AkSoundEngine.SetRTPCValue("Weight", 2f);
        Assert.Equal(hard * Decibels(-10f), Step(other), 0.005f);
        // The root object follows the global value 2, where the curve gives 6 dB, and -12 + 6
        // leaves -6 dB.
        Assert.Equal(hard * Decibels(-6f), Step(root), 0.005f);

        static float Step(SceneObject on)
        {
            // The wave lasts 0.2 seconds and 0.25 are heard, so one step is over before the next
            // starts and their levels do not add up.
            Post("Step", on);
            return Loudest(Listen(0.25).Left);
        }

        static float Decibels(float value) => MathF.Pow(10f, value / 20f);
    }

    [Fact]
    public void ABankThatIsNotAllThereIsRefused()
    {
        byte[] file = PackedBank.Write(
            StoredFile.Write(new SoundBank()),
            new Dictionary<string, StoredWave> { ["a"] = Tone(0.1) }
        );
        // The cut lengths are 0, 1, 2 and so on up to 7, then 9, 11, 13, 15, 18 and onwards in
        // growing steps. This tries the start of the file densely, keeps the number of reads small
        // and never reaches the full length.
        for (int length = 0; length < file.Length; length += 1 + length / 7)
            Assert.Throws<EndOfStreamException>(() => PackedBank.Read("Cut", file.AsMemory(0, length)));
    }

    [Fact]
    public void WhatTwoBanksHaveIsThereUntilBothHaveGone()
    {
        for (int i = 0; i < 2; i++)
            Load(new() { switches = [new() { name = "Ground", values = ["Soft"] }] });
        // The refusal of "Wet" proves that the group is still known, because an unknown group
        // would accept any value. The second pass checks this with only "Test1" left.
        foreach (string bank in (string[])["Test0", "Test1"])
        {
            Assert.Equal(AKRESULT.AK_Fail, AkSoundEngine.SetSwitch("Ground", "Wet", root));
            AkBankManager.UnloadBank(bank);
            Listen(0.02);
        }
    }

    [Fact]
    public void AMissingBankIsNamedInTheLog()
    {
        // Loading must not throw; the name of the bank appears in the log instead.
        AkBankManager.LoadBank("NoSuchBank");
        Assert.Contains("NoSuchBank", TakeProblem());
    }
}
