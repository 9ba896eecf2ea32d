/*
 * Checks music that is chosen by a state: when it starts, changes, falls silent and stops, and
 * that a playlist has no gaps. The waves are stairs with one constant value per bar, so a single
 * sample tells which piece is playing and which bar it has reached. LoadMusic prepares two such
 * pieces, "High" with positive and "Low" with negative values. The tests then set states between
 * calls of MixSeconds and look up samples relative to the first audible one.
 */
using System.Runtime.InteropServices;
using Engine.Sound;

namespace MediaTests.Sound;

public sealed class MusicTests : SoundTest
{
    /// <summary>
    /// The length of a bar in frames. The nodes get it in seconds, divided by Rate, while the tests
    /// use it as an index into the samples.
    /// </summary>
    const int BarLength = 12000;

    [Fact]
    public void EventCanStartMusicAndSetState()
    {
        var music = new SoundNode { name = "Music", group = "Music" };
        music.choices.Add(new() { value = "High", sound = "High" });
        SoundEvent battle = PlayEvent("Music");
        // The state is set after the play action in the list, so the music is posted while "High"
        // is not chosen yet and must still become audible.
        battle.actions.Add(
            new()
            {
                does = SoundActionKind.SetState,
                name = "Music",
                value = "High",
            }
        );
        var bank = new SoundBank { states = [new() { name = "Music", values = ["None", "High"] }] };
        // The wave of "High" must have the same name as the entry in its files, since the waves
        // are passed to LoadBank by name.
        bank.sounds.AddRange([music, new() { name = "High", files = ["High"] }]);
        bank.events.Add(battle);
        LoadBank(bank, ("High", CreateTone(0.5)));
        Post("Music", root);
        Assert.NotEqual(0f, MaxAmplitude(MixSeconds(0.1).Left));
    }

    [Fact]
    public void MusicChangesExactlyAtBar()
    {
        LoadMusic(fade: 0f);
        var endEvents = new List<string>();
        uint playing = Post("Music", root, endEvents);
        // The state is still "None", for which there is no choice, so the event plays silence.
        Assert.Equal(0f, MaxAmplitude(MixSeconds(0.1).Left));

        AkSoundEngine.SetState("Music", "High");
        // The change to "Low" is requested 0.3 seconds after the start, in the second bar, so it
        // is due at the end of that bar.
        List<float> samples = [.. MixSeconds(0.3).Left];
        AkSoundEngine.SetState("Music", "Low");
        samples.AddRange(MixSeconds(1.2).Left);
        // "High" has only positive and "Low" only negative values, so the sign finds the start and
        // the change.
        int start = samples.FindIndex(sample => sample > 0f);
        int change = samples.FindIndex(sample => sample < 0f);
        // The previous music fades out within one block, so it may still be louder than the new music at first.
        Assert.InRange((change - start) % BarLength, 0, Mixer.BlockFrames);
        // Two bars are 24000 frames, so the change must come there and not one bar earlier or
        // later.
        Assert.InRange(change - start, 2 * BarLength - 1, 3 * BarLength);
        // The new music plays from its start, with another sample value in each bar.
        int secondStart = start + (change - start) / BarLength * BarLength;
        for (int step = 1; step < 3; step++)
        {
            // The last sample of one bar and the first of the next are compared, so a shift by a
            // single frame would fail. For step 1 they are -16000 and -15500.
            int index = secondStart + step * BarLength;
            Assert.Equal(OutputLevel(-16000 + 500 * step - 500), samples[index - 1], 0.0005f);
            Assert.Equal(OutputLevel(-16000 + 500 * step), samples[index], 0.0005f);
        }

        // Silence is a valid choice: the event continues.
        AkSoundEngine.SetState("Music", "None");
        // Leaves time for the bar to end before silence is expected.
        MixSeconds(0.5);
        Assert.Equal(0f, MaxAmplitude(MixSeconds(0.2).Left));
        Assert.NotEqual(0u, AkSoundEngine.GetEventIDFromPlayingID(playing));
        Assert.Empty(endEvents);
        // Only the explicit stop ends the event, which is when the single callback arrives.
        AkSoundEngine.StopPlayingID(playing);
        MixSeconds(0.1);
        Assert.Equal([$"Music AK_EndOfEvent {playing}"], endEvents);
    }

    /// <summary>
    /// Music that starts while another piece fades out does not wait for a bar. It must be possible to stop it.
    /// </summary>
    [Fact]
    public void MusicStartedDuringFadeOutCanStop()
    {
        LoadMusic(fade: 1f);
        Post("Music", root);
        // The states follow each other faster than the fade finishes, so "Low" starts while "High"
        // is still audible and is itself dismissed soon after.
        foreach (string state in new[] { "High", "None", "Low", "None" })
        {
            AkSoundEngine.SetState("Music", state);
            MixSeconds(0.5);
        }
        // Leaves enough time for the last fade to finish.
        MixSeconds(1.5);
        Assert.Equal(0f, MaxAmplitude(MixSeconds(0.1).Left));
    }

    /// <summary>A player who walks along the border of two regions must not hear the music restart repeatedly.</summary>
    [Fact]
    public void MusicContinuesIfStateReturnsBeforeBar()
    {
        LoadMusic(fade: 0f);
        uint playing = Post("Music", root);
        AkSoundEngine.SetState("Music", "High");
        List<float> samples = [.. MixSeconds(0.3).Left];
        // Nothing is mixed between these calls, so the state is back at "High" before a bar can
        // end.
        for (int i = 0; i < 3; i++)
        {
            AkSoundEngine.SetState("Music", "Low");
            AkSoundEngine.SetState("Music", "High");
        }
        samples.AddRange(MixSeconds(1.0).Left);
        int start = samples.FindIndex(sample => sample > 0f);
        // Each bar must be 500 higher than the one before, up to 18000 in the fifth. Music that
        // had restarted would fall back to 16000.
        for (int step = 1; step < 5; step++)
            Assert.Equal(OutputLevel(16000 + 500 * step), samples[start + step * BarLength], 0.0005f);
        // A change that is really wanted must still happen after the cancelled ones.
        AkSoundEngine.SetState("Music", "Low");
        Assert.True(MixSeconds(0.5).Left[^1] < 0f);
        AkSoundEngine.StopPlayingID(playing);
        MixSeconds(0.1);
        Assert.Equal(0u, AkSoundEngine.GetEventIDFromPlayingID(playing));
    }

    [Fact]
    public void PlaylistPlaysFilesWithoutGap()
    {
        var node = new SoundNode
        {
            name = "List",
            files = ["One", "Two"],
            order = SoundOrder.InTurn,
            loops = true,
        };
        LoadBank(
            new() { sounds = [node], events = [PlayEvent("List")] },
            ("One", CreateSteppedWave(8000, 0)),
            ("Two", CreateSteppedWave(16000, 0))
        );
        Post("List", root);
        // Each file has eight bars of one value: the first 96000 frames are 8000 and the next
        // 96000 are 16000.
        float[] samples = MixSeconds(5.0).Left;
        int start = Array.FindIndex(samples, sample => sample > 0f);
        int length = 8 * BarLength;
        // A stride of 977 does not divide the bar length, so the samples are taken at different
        // places in the bars. The first one already has to be at full level.
        for (int i = 0; i < 2 * length; i += 977)
            Assert.Equal(OutputLevel(i < length ? 8000 : 16000), samples[start + i], 0.0005f);
    }

    /// <summary>Loads two pieces of music that are selected by a state.</summary>
    void LoadMusic(float fade)
    {
        // "None" is a value of the state but has no choice in the node, which makes it the silent
        // state.
        var bank = new SoundBank
        {
            states = [new() { name = "Music", values = ["None", "High", "Low"] }],
            sounds =
            [
                new()
                {
                    name = "Music",
                    group = "Music",
                    loops = true,
                    choices = [new() { value = "High", sound = "High" }, new() { value = "Low", sound = "Low" }],
                },
                CreateNode("High"),
                CreateNode("Low"),
            ],
            events = [PlayEvent("Music")],
        };
        // Both pieces rise by 500 per bar but never cross zero: "High" ends at 19500 and "Low" at
        // -12500.
        LoadBank(bank, ("High", CreateSteppedWave(16000, 500)), ("Low", CreateSteppedWave(-16000, 500)));

        SoundNode CreateNode(string name) =>
            new()
            {
                name = name,
                files = [name],
                loops = true,
                bar = BarLength / (double)Rate,
                fade = fade,
            };
    }

    /// <summary>Creates a wave of eight bars, each with a constant value.</summary>
    static StoredWave CreateSteppedWave(int firstValue, int step)
    {
        var samples = new short[8 * BarLength];
        // The division is an integer division and comes first, so the value stays constant within
        // a bar. For i = 25000 and a step of 500 it adds 2 * 500 = 1000.
        for (int i = 0; i < samples.Length; i++)
            samples[i] = (short)(firstValue + i / BarLength * step);
        // The samples are passed on as raw bytes of one channel. The count equals the number of
        // frames only because there is one channel.
        return new(MemoryMarshal.AsBytes<short>(samples).ToArray(), 1, Rate, samples.Length, false);
    }

    /// <summary>Returns the output level of a sample that is played in the center.</summary>
    static float OutputLevel(int sample) => sample / 32768f * 0.70710678f;
}
