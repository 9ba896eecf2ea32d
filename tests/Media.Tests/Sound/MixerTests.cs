/*
 * Checks the mixed samples themselves: smooth changes, invalid positions, pitch, limiting and
 * memory use. The tests load a looping or short tone, post it and take the left and right samples
 * from MixSeconds, or call the mixer directly where allocations are counted. Two measures carry
 * most of the checks: the highest amplitude shows the volume, and the largest step between
 * neighbouring samples shows clicks. Constant tones are used where a step must come from the mixer
 * and not from the wave.
 */
using Engine;
using Engine.Sound;

namespace MediaTests.Sound;

public sealed class MixerTests : SoundTest
{
    /// <summary>
    /// The largest difference between adjacent samples when a fade from full volume to silence takes one block. A click is a
    /// hundred times larger.
    /// </summary>
    const float MaxSmoothDifference = 0.002f;

    [Fact]
    public void SoundChangesCauseNoClicks()
    {
        // The wave has a constant value, so each difference between neighbouring samples comes
        // from a change of volume.
        LoadBank(
            new()
            {
                name = "Hum",
                loops = true,
                near = 1f,
                far = 100f,
            },
            CreateTone(1.0, isConstant: true)
        );
        var source = new SceneObject("Source");
        source.transform.position = new(-3f, 0f, 0f);
        uint playing = Post("Hum", source);
        var (left, right) = MixSeconds(0.1);
        Assert.True(
            MaxAmplitude(left) > 10f * MaxAmplitude(right) && MaxAmplitude(left) > 0.1f,
            "the sound must be louder on the left"
        );

        // The changes build on each other: resuming needs the pause before it, and the suspension
        // must be lifted again. Stopping comes last, because the checks after the loop expect
        // silence and a forgotten playing ID.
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
            // The change is made between two mixes, so its whole transition lies within the
            // samples taken next.
            change();
            (left, right) = MixSeconds(0.2);
            Assert.InRange(MaxDifference(left), 0f, MaxSmoothDifference);
            Assert.InRange(MaxDifference(right), 0f, MaxSmoothDifference);
        }
        // The samples are still those of the last change, the stop, so the end of the fade must be
        // exact silence.
        Assert.Equal(0f, left[^1]);
        Assert.Equal(0u, AkSoundEngine.GetEventIDFromPlayingID(playing));
    }

    [Theory]
    [InlineData(float.NaN)]
    [InlineData(float.PositiveInfinity)]
    public void SoundAtInvalidPositionIsSilent(float invalidX)
    {
        LoadBank(
            new()
            {
                name = "Near",
                loops = true,
                near = 1f,
                far = 100f,
            },
            CreateTone(1.0, isConstant: true)
        );
        Post("Near", root);
        // The level of one valid sound alone is the reference for both channels.
        float singleVolume = MaxAmplitude(MixSeconds(0.1).Left);
        var invalidSource = new SceneObject("Lost");
        invalidSource.transform.position = new(invalidX, 0f, 0f);
        Post("Near", invalidSource);
        var (left, right) = MixSeconds(0.2);
        // The invalid sound may add nothing, and it must not spoil the sum either: one NaN in the
        // mix would fail the range check.
        Assert.All([.. left, .. right], sample => Assert.InRange(sample, singleVolume * 0.99f, singleVolume * 1.01f));
        // The same playing sound gets a valid position, without a new post. Two equal tones then
        // add up to about twice the level, so 1.5 tells them clearly from one.
        invalidSource.transform.position = default;
        Assert.True(
            MaxAmplitude(MixSeconds(0.2).Left) > singleVolume * 1.5f,
            "the sound must be audible after it gets a valid position"
        );
    }

    [Theory]
    [InlineData(Rate, 0f)]
    [InlineData(44100, 0f)]
    [InlineData(22050, 700f)]
    public void PitchIsCorrectAtEveryRateAndLoopsAreSeamless(int rate, float cents)
    {
        // At 500 Hz, 0.2 seconds hold exactly 100 periods, so a correct loop continues the wave
        // without a step.
        LoadBank(
            new()
            {
                name = "Tone",
                loops = true,
                pitch = cents,
            },
            CreateTone(0.2, rate: rate)
        );
        Post("Tone", root);
        // The first moments are dropped, so that only the steady tone is measured.
        MixSeconds(0.05);
        float[] samples = MixSeconds(2.0).Left;
        int waveCount = 0;
        // Each passage from below zero to zero or above counts as one wave.
        for (int i = 1; i < samples.Length; i++)
            waveCount += samples[i - 1] < 0f && samples[i] >= 0f ? 1 : 0;
        // An octave has 1200 cents. For 700 cents this gives 500 * 1.498 = 749 waves per second,
        // or about 1498 in the two seconds. The wave's own rate does not occur here, because it
        // must not change the pitch.
        double expected = 500.0 * Math.Pow(2.0, cents / 1200.0) * samples.Length / Rate;
        Assert.InRange(waveCount, expected - 2, expected + 2);
        // The maximum slope of such a wave.
        Assert.InRange(MaxDifference(samples), 0f, (float)(expected / samples.Length * 2.0 * Math.PI * 0.36));
    }

    [Fact]
    public void LimiterPreventsClippingAndReleases()
    {
        // At -30 dB this tone shows whether the limiter still holds the volume down after the loud
        // sounds have ended.
        LoadBank(
            new()
            {
                name = "Quiet",
                volume = -30f,
                loops = true,
            },
            CreateTone(1.0)
        );
        LoadBank(new() { name = "Loud" }, CreateTone(0.4));
        Post("Quiet", root);
        float[] quietBefore = MixSeconds(0.5).Left;
        // A hundred equal tones would sum to many times full scale, so the output stays within 1
        // only if it is limited. The lower bound of 0.9 ensures that it is not lowered more than
        // needed.
        for (int i = 0; i < 100; i++)
            Post("Loud", root);
        Assert.InRange(MaxAmplitude(MixSeconds(0.45).Left), 0.9f, 1f);
        // The limiter releases slowly.
        MixSeconds(1.0);
        float[] quietAfter = MixSeconds(0.5).Left;
        // The same level as before means that the limiter has let go completely. The check of the
        // sample steps that follows also rules out leftover distortion.
        Assert.Equal(MaxAmplitude(quietBefore), MaxAmplitude(quietAfter), 0.001f);
        Assert.InRange(MaxDifference(quietAfter), 0f, MaxDifference(quietBefore) * 1.01f);
    }

    [Fact]
    public void MixerAllocatesNoMemory()
    {
        LoadBank(
            new()
            {
                name = "Tone",
                loops = true,
                pitch = 100f,
            },
            CreateTone(0.3, channels: 2)
        );
        // Many voices with two channels and a changed pitch keep the mixer busy with resampling
        // while it is measured.
        for (int i = 0; i < 80; i++)
            Post("Tone", root);
        var block = new float[Mixer.BlockFrames * 2];
        // These blocks come before the first reading, so memory needed only once at the start is
        // not counted.
        for (int i = 0; i < 50; i++)
            SoundOutput.Mixer.Mix(block);
        // The counter covers this thread only, so the mixer is called directly here. The block is
        // allocated beforehand for the same reason.
        long allocatedBefore = GC.GetAllocatedBytesForCurrentThread();
        for (int i = 0; i < 50; i++)
            SoundOutput.Mixer.Mix(block);
        Assert.Equal(allocatedBefore, GC.GetAllocatedBytesForCurrentThread());
    }
}
