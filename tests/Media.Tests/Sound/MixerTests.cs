using Engine;
using Engine.Sound;

namespace MediaTests.Sound;

public sealed class MixerTests : SoundTest
{
    /// <summary>
    /// The largest difference between samples when a fade from full volume to silence takes one block. A click is a hundred times
    /// larger.
    /// </summary>
    const float Smooth = 0.002f;

    [Fact]
    public void NothingClicksWhenASoundIsStoppedPausedMovedOrTurned()
    {
        Load(
            new()
            {
                name = "Hum",
                loops = true,
                near = 1f,
                far = 100f,
            },
            Tone(1.0, isFlat: true)
        );
        var source = new SceneObject("Source");
        source.transform.position = new(-3f, 0f, 0f);
        uint playing = Post("Hum", source);
        var (left, right) = Listen(0.1);
        Assert.True(Loudest(left) > 10f * Loudest(right) && Loudest(left) > 0.1f, "the sound must be louder on the left");

        foreach (
            Action change in (Action[])
                [
                    () => source.transform.position = new(2f, 0f, 0f),
                    () => AkSoundEngine.SetGameObjectOutputBusVolume(source, null, 0.2f),
                    () => AkSoundEngine.Seek(playing, 0.5f),
                    () => AkSoundEngine.ExecuteActionOnPlayingID(AkActionOnEventType.AkActionOnEventType_Pause, playing),
                    () => AkSoundEngine.ExecuteActionOnPlayingID(AkActionOnEventType.AkActionOnEventType_Resume, playing),
                    () => SoundOutput.Mixer.IsSuspended = true,
                    () => SoundOutput.Mixer.IsSuspended = false,
                    () => AkSoundEngine.StopPlayingID(playing),
                ]
        )
        {
            change();
            (left, right) = Listen(0.2);
            Assert.InRange(Roughest(left), 0f, Smooth);
            Assert.InRange(Roughest(right), 0f, Smooth);
        }
        Assert.Equal(0f, left[^1]);
        Assert.Equal(0u, AkSoundEngine.GetEventIDFromPlayingID(playing));
    }

    [Theory]
    [InlineData(float.NaN)]
    [InlineData(float.PositiveInfinity)]
    public void ASoundThatIsNowhereIsSilentAndLeavesTheOthersAlone(float place)
    {
        Load(
            new()
            {
                name = "Near",
                loops = true,
                near = 1f,
                far = 100f,
            },
            Tone(1.0, isFlat: true)
        );
        Post("Near", root);
        float alone = Loudest(Listen(0.1).Left);
        var lost = new SceneObject("Lost");
        lost.transform.position = new(place, 0f, 0f);
        Post("Near", lost);
        var (left, right) = Listen(0.2);
        Assert.All([.. left, .. right], sample => Assert.InRange(sample, alone * 0.99f, alone * 1.01f));
        lost.transform.position = default;
        Assert.True(Loudest(Listen(0.2).Left) > alone * 1.5f, "the sound must be audible after it gets a valid position");
    }

    [Theory]
    [InlineData(Rate, 0f)]
    [InlineData(44100, 0f)]
    [InlineData(22050, 700f)]
    public void AToneKeepsItsPitchAtEveryRateAndALoopHasNoSeam(int rate, float cents)
    {
        Load(
            new()
            {
                name = "Tone",
                loops = true,
                pitch = cents,
            },
            Tone(0.2, rate: rate)
        );
        Post("Tone", root);
        Listen(0.05);
        float[] heard = Listen(2.0).Left;
        int waves = 0;
        for (int i = 1; i < heard.Length; i++)
            waves += heard[i - 1] < 0f && heard[i] >= 0f ? 1 : 0;
        double expected = 500.0 * Math.Pow(2.0, cents / 1200.0) * heard.Length / Rate;
        Assert.InRange(waves, expected - 2, expected + 2);
        // The maximum slope of such a wave.
        Assert.InRange(Roughest(heard), 0f, (float)(expected / heard.Length * 2.0 * Math.PI * 0.36));
    }

    [Fact]
    public void ManySoundsNeverGetTooLoudAndTheQuietOnesComeBackInTheirPlaces()
    {
        Load(
            new()
            {
                name = "Quiet",
                volume = -30f,
                loops = true,
            },
            Tone(1.0)
        );
        Load(new() { name = "Loud" }, Tone(0.4));
        Post("Quiet", root);
        float[] alone = Listen(0.5).Left;
        for (int i = 0; i < 100; i++)
            Post("Loud", root);
        Assert.InRange(Loudest(Listen(0.45).Left), 0.9f, 1f);
        // The limiter releases slowly.
        Listen(1.0);
        float[] again = Listen(0.5).Left;
        Assert.Equal(Loudest(alone), Loudest(again), 0.001f);
        Assert.InRange(Roughest(again), 0f, Roughest(alone) * 1.01f);
    }

    [Fact]
    public void TheMixerAllocatesNothing()
    {
        Load(
            new()
            {
                name = "Tone",
                loops = true,
                pitch = 100f,
            },
            Tone(0.3, channels: 2)
        );
        for (int i = 0; i < 80; i++)
            Post("Tone", root);
        var block = new float[Mixer.BlockFrames * 2];
        for (int i = 0; i < 50; i++)
            SoundOutput.Mixer.Mix(block);
        long before = GC.GetAllocatedBytesForCurrentThread();
        for (int i = 0; i < 50; i++)
            SoundOutput.Mixer.Mix(block);
        Assert.Equal(before, GC.GetAllocatedBytesForCurrentThread());
    }
}
