using System.Runtime.InteropServices;
using Engine.Sound;

namespace MediaTests.Sound;

public sealed class MusicTests : SoundTest
{
    const int Bar = 12000;

    [Fact]
    public void AnEventCanBeginMusicAndSetItsState()
    {
        var music = new SoundNode { name = "Music", group = "Music" };
        music.choices.Add(new() { value = "High", sound = "High" });
        SoundEvent battle = Plays("Music");
        battle.actions.Add(
            new()
            {
                does = SoundActionKind.SetState,
                name = "Music",
                value = "High",
            }
        );
        var bank = new SoundBank { states = [new() { name = "Music", values = ["None", "High"] }] };
        bank.sounds.AddRange([music, new() { name = "High", files = ["High"] }]);
        bank.events.Add(battle);
        Load(bank, ("High", Tone(0.5)));
        Post("Music", root);
        Assert.NotEqual(0f, Loudest(Listen(0.1).Left));
    }

    [Fact]
    public void MusicChangesOnTheBarToTheSample()
    {
        LoadPieces(fade: 0f);
        var ends = new List<string>();
        uint playing = Post("Music", root, ends);
        Assert.Equal(0f, Loudest(Listen(0.1).Left));

        AkSoundEngine.SetState("Music", "High");
        List<float> heard = [.. Listen(0.3).Left];
        AkSoundEngine.SetState("Music", "Low");
        heard.AddRange(Listen(1.2).Left);
        int begin = heard.FindIndex(sample => sample > 0f);
        int change = heard.FindIndex(sample => sample < 0f);
        // The previous music fades out within one block, so it may still be louder than the new music at first.
        Assert.InRange((change - begin) % Bar, 0, Mixer.BlockFrames);
        Assert.InRange(change - begin, 2 * Bar - 1, 3 * Bar);
        // The new music plays from its start, with another sample value in each bar.
        int second = begin + (change - begin) / Bar * Bar;
        for (int step = 1; step < 3; step++)
        {
            int at = second + step * Bar;
            Assert.Equal(Value(-16000 + 500 * step - 500), heard[at - 1], 0.0005f);
            Assert.Equal(Value(-16000 + 500 * step), heard[at], 0.0005f);
        }

        // Silence is a valid choice: the event continues.
        AkSoundEngine.SetState("Music", "None");
        Listen(0.5);
        Assert.Equal(0f, Loudest(Listen(0.2).Left));
        Assert.NotEqual(0u, AkSoundEngine.GetEventIDFromPlayingID(playing));
        Assert.Empty(ends);
        AkSoundEngine.StopPlayingID(playing);
        Listen(0.1);
        Assert.Equal([$"Music AK_EndOfEvent {playing}"], ends);
    }

    /// <summary>The second piece starts immediately in this case, without waiting for a bar.</summary>
    [Fact]
    public void MusicThatBeganWhileAnotherFadedOutEndsToo()
    {
        LoadPieces(fade: 1f);
        Post("Music", root);
        foreach (string state in new[] { "High", "None", "Low", "None" })
        {
            AkSoundEngine.SetState("Music", state);
            Listen(0.5);
        }
        Listen(1.5);
        Assert.Equal(0f, Loudest(Listen(0.1).Left));
    }

    /// <summary>A player who walks along the border of two regions must not hear the music restart repeatedly.</summary>
    [Fact]
    public void MusicGoesOnWhenItsStateComesBackBeforeTheBar()
    {
        LoadPieces(fade: 0f);
        uint playing = Post("Music", root);
        AkSoundEngine.SetState("Music", "High");
        List<float> heard = [.. Listen(0.3).Left];
        for (int i = 0; i < 3; i++)
        {
            AkSoundEngine.SetState("Music", "Low");
            AkSoundEngine.SetState("Music", "High");
        }
        heard.AddRange(Listen(1.0).Left);
        int begin = heard.FindIndex(sample => sample > 0f);
        for (int step = 1; step < 5; step++)
            Assert.Equal(Value(16000 + 500 * step), heard[begin + step * Bar], 0.0005f);
        AkSoundEngine.SetState("Music", "Low");
        Assert.True(Listen(0.5).Left[^1] < 0f);
        AkSoundEngine.StopPlayingID(playing);
        Listen(0.1);
        Assert.Equal(0u, AkSoundEngine.GetEventIDFromPlayingID(playing));
    }

    [Fact]
    public void APlayListGoesFromFileToFileWithoutAGap()
    {
        var node = new SoundNode
        {
            name = "List",
            files = ["One", "Two"],
            order = SoundOrder.InTurn,
            loops = true,
        };
        Load(new() { sounds = [node], events = [Plays("List")] }, ("One", Steps(8000, 0)), ("Two", Steps(16000, 0)));
        Post("List", root);
        float[] heard = Listen(5.0).Left;
        int begin = Array.FindIndex(heard, sample => sample > 0f);
        int length = 8 * Bar;
        for (int i = 0; i < 2 * length; i += 977)
            Assert.Equal(Value(i < length ? 8000 : 16000), heard[begin + i], 0.0005f);
    }

    /// <summary>Loads two pieces of music that are selected by a state.</summary>
    void LoadPieces(float fade)
    {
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
                Piece("High"),
                Piece("Low"),
            ],
            events = [Plays("Music")],
        };
        Load(bank, ("High", Steps(16000, 500)), ("Low", Steps(-16000, 500)));

        SoundNode Piece(string name) =>
            new()
            {
                name = name,
                files = [name],
                loops = true,
                bar = Bar / (double)Rate,
                fade = fade,
            };
    }

    /// <summary>Creates a wave of eight bars, each with a constant value.</summary>
    static StoredWave Steps(int first, int step)
    {
        var samples = new short[8 * Bar];
        for (int i = 0; i < samples.Length; i++)
            samples[i] = (short)(first + i / Bar * step);
        return new(MemoryMarshal.AsBytes<short>(samples).ToArray(), 1, Rate, samples.Length, false);
    }

    /// <summary>Returns the output level of a sample that is played in the center.</summary>
    static float Value(int sample) => sample / 32768f * 0.70710678f;
}
