using System.Text;
using Engine;
using Engine.Rendering;
using Engine.Sound;
using Engine.Video;
using EngineTests.Rendering;
using Tests;

namespace MediaTests.Video;

public sealed class VideoPlayerTests : DrawingTest
{
    const double FrameLength = 0.02;

    readonly TempDirectory folder = new();
    readonly List<string> events = [];
    readonly VideoPlayer player;

    public VideoPlayerTests()
    {
        SoundOutput.IsManual = true;
        player = new SceneObject("Video").AddComponent<VideoPlayer>();
        player.playOnCreate = false;
        player.prepareCompleted += _ => events.Add("prepared");
        player.endReached += _ => events.Add("end");
    }

    public override void Dispose()
    {
        base.Dispose();
        RunFrame();
        // No decoder process may remain.
        RunFramesUntil(HasNoChildren);
        folder.Dispose();
    }

    /// <param name="soundStart">
    /// The time in seconds at which the audio track starts. Many videos start without audio.
    /// </param>
    [Theory]
    [InlineData("0")]
    [InlineData("0.4")]
    public void VideoAndSoundAreSynchronized(string soundStart)
    {
        player.clip = CreateClip("black", "lt(t,0.6)+gt(t,0.8)", soundStart: soundStart);
        Assert.Equal((64, 48), (player.clip.width, player.clip.height));
        Assert.Equal(1.4, player.clip.length, 0.05);
        player.Prepare();
        RunFramesUntil(() => player.isPrepared);
        RunFrame();
        Assert.InRange(Brightness(), 0f, 0.01f);

        player.Play();
        double videoTime = 0.0,
            soundTime = 0.0;
        for (double time = 0.0; events.Count < 2; time += FrameLength)
        {
            // The decoder may be slower than the test, which does not wait for real time.
            Waiting.Until(() => player.playback?.IsReady != false, static () => { });
            Thread.Sleep(5);
            float maxSample = RunFrame();
            soundTime = soundTime == 0.0 && maxSample > 0.1f ? time : soundTime;
            videoTime = videoTime == 0.0 && Brightness() > 0.5f ? time : videoTime;
        }
        Assert.Equal(["prepared", "end"], events);
        Assert.InRange(soundTime, 0.5, 5.0);
        Assert.InRange(videoTime - soundTime, -0.04, 0.04);
        Assert.False(player.isPlaying);
    }

    [Theory]
    [InlineData("0xC04020", 0.753, 0.251, 0.125)]
    [InlineData("0x2060E0", 0.125, 0.376, 0.878)]
    public void VideoColorsMatchClip(string name, double r, double g, double b)
    {
        player.clip = CreateClip(name, "1");
        player.Prepare();
        RunFramesUntil(() => player.isPrepared);
        RunFrame();
        Color color = PixelOf(player.texture!, 32, 24);
        Assert.Equal(r, color.r, 0.02);
        Assert.Equal(g, color.g, 0.02);
        Assert.Equal(b, color.b, 0.02);
    }

    /// <summary>
    /// Phones store upright videos with a rotation, and old cameras store wide videos with a pixel aspect ratio. The left side is
    /// white.
    /// </summary>
    [Theory]
    [InlineData("-metadata:s:v rotate=90", 32, 64, 16, 4)]
    [InlineData("-aspect 4:1", 128, 32, 10, 16)]
    public void VideoUsesRotationAndPixelAspectRatio(string metadata, int width, int height, int x, int y)
    {
        string sourcePath = folder["lying.mp4"],
            clipPath = folder["film.mp4"];
        Ffmpeg.CreateFile(
            sourcePath,
            "-f",
            "lavfi",
            "-i",
            "color=black:s=64x32:d=1,drawbox=w=16:c=white:t=fill",
            "-pix_fmt",
            "yuv420p"
        );
        Ffmpeg.CreateFile(clipPath, ["-i", sourcePath, "-c", "copy", .. metadata.Split(' ')]);
        player.clip = new(clipPath, File.ReadAllBytes(clipPath));
        Assert.Equal((width, height), (player.clip.width, player.clip.height));
        player.Prepare();
        RunFramesUntil(() => player.isPrepared);
        RunFrame();
        Assert.InRange(PixelOf(player.texture!, x, y).g, 0.9f, 1f);
        Assert.InRange(PixelOf(player.texture!, width / 2, height / 2).g, 0f, 0.1f);
    }

    [Fact]
    public void LoopRestartsAndPausedClipStops()
    {
        player.clip = CreateClip("white", "1");
        player.Play();
        player.isLooping = true;
        PlayUntil(() => events.Count == 3);
        Assert.Equal(["prepared", "end", "end"], events);
        Assert.True(player.isPlaying);
        player.Pause();
        double time = player.time;
        for (int i = 0; i < 10; i++)
            RunFrame();
        Assert.Equal(time, player.time);
        // The current image is also drawn to a target texture that is assigned later.
        player.targetTexture = new(64, 48, 0);
        RunFrame();
        Assert.InRange(Brightness(), 0.9f, 1f);
        player.time = 1.0;
        player.Play();
        PlayUntil(() => player.time > 1.0);
        player.sceneObject.SetActive(false);
        time = player.time;
        RunFrame();
        Assert.Equal(time, player.time);
        player.sceneObject.SetActive(true);
        PlayUntil(() => player.time != time);
        Assert.DoesNotContain("prepared", events.Skip(3)); // the clip only seeks
        player.Stop();
        Assert.Equal(0.0, player.time);
    }

    /// <summary>
    /// The first frame of a paused clip must become visible even if the graphics driver is not ready immediately. To cause this
    /// delay, the test uses a texture format to which no clip was drawn before.
    /// </summary>
    [Fact]
    public void ClipPausedBeforeFirstDrawIsVisible()
    {
        Device.CompilesInBackground = true;
        try
        {
            // The first frame of a scene waits for the driver.
            CameraRendering.RenderFrame();
            CameraRendering.RenderFrame();
            player.waitForFirstFrame = false;
            player.targetTexture = new(64, 48, 0, GraphicsFormat.R32G32B32A32_SFloat);
            player.clip = CreateClip("white", "1");
            player.Play();
            RunFramesUntil(() => player.isPrepared);
            player.Pause();
            Assert.Equal(0f, Brightness());
            Waiting.Until(() => Brightness() > 0.9f, static () => RunFrame());
        }
        finally
        {
            Device.CompilesInBackground = false;
        }
    }

    /// <summary>
    /// A clip without sound must continue where it was when the application went to the background. Only clips with sound follow
    /// the clock of the sound output, which is suspended in the background.
    /// </summary>
    [Fact]
    public void SilentClipContinuesAfterApplicationPause()
    {
        string path = folder["silent.mp4"];
        Ffmpeg.CreateFile(path, "-f", "lavfi", "-i", "color=white:s=64x48:r=25:d=1.4", "-pix_fmt", "yuv420p");
        player.clip = new(path, File.ReadAllBytes(path));
        player.Play();
        PlayUntil(() => player.time > 0.1);
        double time = player.time;
        Frame.Pause(true);
        Frame.Pause(false);
        Frame.Run(60.0);
        Assert.Equal((time, true), (player.time, player.isPlaying));
        Frame.Run(0.1);
        Assert.Equal(time + 0.1, player.time, 1e-3);
    }

    [Fact]
    public void ClipWithOneFrameHasFullDuration()
    {
        string path = folder["still.mp4"];
        Ffmpeg.CreateFile(path, "-f", "lavfi", "-i", "color=white:s=64x48:r=0.5:d=2", "-pix_fmt", "yuv420p");
        player.clip = new(path, File.ReadAllBytes(path));
        player.Play();
        double maxTime = 0.0;
        PlayUntil(() =>
        {
            maxTime = Math.Max(maxTime, player.time);
            // The decoder must keep up even if the computer is busy.
            Waiting.Until(() => player.playback?.IsReady != false, static () => { });
            return events.Contains("end");
        });
        Assert.Equal(2.0, maxTime, 0.1);
    }

    [Fact]
    public void MutedClipStaysSilentWhenItRepeats()
    {
        player.clip = CreateClip("white", "0");
        (player.isLooping, player.volume) = (true, 0f);
        player.Play();
        float maxSample = 0f;
        RunFramesUntil(() =>
        {
            Waiting.Until(() => player.nextPlayback?.IsReady != false, static () => { });
            maxSample = Math.Max(maxSample, RunFrame());
            return events.Count == 3;
        });
        Assert.Equal(0f, maxSample);
    }

    /// <summary>
    /// A looping clip that was destroyed must end. Another clip, which may get the same memory address, must not start instead.
    /// </summary>
    [Fact]
    public void ClipDestroyedDuringPlaybackDoesNotRepeat()
    {
        byte[] otherContent = File.ReadAllBytes(WriteClip("white", "1", "32x16"));
        player.clip = CreateClip("black", "1");
        player.isLooping = true;
        player.Play();
        PlayUntil(() => player.time > 0.1);
        Engine.Object.DestroyImmediate(player.clip);
        var nextClip = new VideoClip("Next.mp4", otherContent);
        PlayUntil(() => events.Count == 2);
        Assert.False(player.isPlaying);
        Assert.InRange(Brightness(), 0f, 0.1f);
    }

    [Fact]
    public void PrepareCallbackMaySetStartTime()
    {
        player.prepareCompleted += player => player.time = 1.0;
        // There is no clip yet.
        player.Prepare();
        RunFrame();
        player.clip = CreateClip("white", "1");
        player.Prepare();
        RunFramesUntil(() => events.Count == 2);
        player.Play();
        PlayUntil(() => events.Count > 2);
        Assert.Equal(["prepared", "prepared", "end"], events);
    }

    [Fact]
    public void NewClipReplacesPlayingOne()
    {
        player.clip = CreateClip("black", "1");
        player.Play();
        PlayUntil(() => player.time > 0.1);
        player.clip = CreateClip("white", "1", "32x16");
        Assert.Equal(0.0, player.time);
        PlayUntil(() => events.Count == 3);
        Assert.Equal(["prepared", "prepared", "end"], events);
        Assert.Equal((32, 16), (player.texture!.width, player.texture.height));
        Assert.InRange(PixelOf(player.texture, 16, 8).g, 0.9f, 1f);
    }

    /// <summary>
    /// A screen that is covered until a clip is ready must not stay covered forever. A clip must not refer to other files.
    /// </summary>
    [Theory]
    [InlineData("no film at all")]
    [InlineData("ffconcat version 1.0\nfile '{0}'")]
    [InlineData("#EXTM3U\n#EXT-X-TARGETDURATION:2\n#EXTINF:2,\n{0}\n#EXT-X-ENDLIST")]
    public void UnreadableClipReportsPreparedAndEnd(string text)
    {
        string otherPath = WriteClip("white", "1");
        player.clip = new("Bad.mp4", Encoding.UTF8.GetBytes(string.Format(text, otherPath)));
        player.Play();
        PlayUntil(() => events.Count == 2);
        Assert.Equal(["prepared", "end"], events);
        Assert.Contains("Bad.mp4", TakeProblem());
        for (int i = 0; i < 5; i++)
            RunFrame();
        Assert.Equal(2, events.Count);
    }

    void PlayUntil(Func<bool> condition) =>
        RunFramesUntil(() =>
        {
            RunFrame();
            return condition();
        });

    /// <summary>Runs a frame of the game, mixes as much sound, and returns the largest sample.</summary>
    static float RunFrame()
    {
        float maxSample = 0f;
        var block = new float[Mixer.BlockFrames * 2];
        for (; mixedSamples < FrameLength * Mixer.Rate; mixedSamples += Mixer.BlockFrames)
        {
            SoundOutput.Mixer.Mix(block);
            maxSample = Math.Max(maxSample, block.Max());
        }
        mixedSamples -= (int)(FrameLength * Mixer.Rate);
        Frame.Run(FrameLength);
        return maxSample;
    }

    static int mixedSamples;

    float Brightness() => PixelOf(player.texture!, 32, 24).g;

    /// <summary>
    /// Creates a clip with the given color. While the FFmpeg expression <paramref name="condition"/> is 0, the clip is white
    /// and a tone plays.
    /// </summary>
    VideoClip CreateClip(string color, string condition, string size = "64x48", string soundStart = "0")
    {
        string path = WriteClip(color, condition, size, soundStart);
        return new(path, File.ReadAllBytes(path));
    }

    string WriteClip(string color, string condition, string size = "64x48", string soundStart = "0")
    {
        string path = folder["clip.mp4"];
        string[] videoArguments =
        [
            "-f",
            "lavfi",
            "-i",
            $"color={color}:s={size}:r=25:d=1.4,drawbox=c=white:t=fill:enable='not({condition})'",
        ];
        string[] soundArguments = ["-f", "lavfi", "-i", $"aevalsrc='not({condition})*sin(2*PI*1000*t)*0.5':d=1.4:s=48000"];
        string[] codecArguments = ["-c:v", "libx264", "-pix_fmt", "yuv420p", "-c:a", "aac", "-af", $"atrim={soundStart}"];
        Ffmpeg.CreateFile(path, [.. videoArguments, .. soundArguments, .. codecArguments]);
        return path;
    }

    static bool HasNoChildren()
    {
        try
        {
            return Directory
                .GetDirectories($"/proc/{Environment.ProcessId}/task")
                .All(thread => File.ReadAllText(thread + "/children") == "");
        }
        catch (IOException)
        {
            // A thread has ended in the meantime.
            return false;
        }
    }
}
