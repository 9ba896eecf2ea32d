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

    readonly TempFolder folder = new();
    readonly List<string> told = [];
    readonly VideoPlayer player;

    public VideoPlayerTests()
    {
        SoundOutput.IsManual = true;
        player = new SceneObject("Video").AddComponent<VideoPlayer>();
        player.playOnCreate = false;
        player.prepareCompleted += _ => told.Add("prepared");
        player.endReached += _ => told.Add("end");
    }

    public override void Dispose()
    {
        base.Dispose();
        Advance();
        // No decoder process may remain.
        FramesUntil(HasNoChildren);
        folder.Dispose();
    }

    /// <param name="soundFrom">
    /// The time in seconds at which the audio track starts. Many videos start without audio.
    /// </param>
    [Theory]
    [InlineData("0")]
    [InlineData("0.4")]
    public void PictureAndSoundBelongTogether(string soundFrom)
    {
        player.clip = MakeClip("black", "lt(t,0.6)+gt(t,0.8)", soundFrom: soundFrom);
        Assert.Equal((64, 48), (player.clip.width, player.clip.height));
        Assert.Equal(1.4, player.clip.length, 0.05);
        player.Prepare();
        FramesUntil(() => player.isPrepared);
        Advance();
        Assert.InRange(Brightness(), 0f, 0.01f);

        player.Play();
        double seen = 0.0,
            heard = 0.0;
        for (double now = 0.0; told.Count < 2; now += FrameLength)
        {
            // The decoder may be slower than the test, which does not wait for real time.
            Waiting.Until(() => player.playback?.IsReady != false, static () => { });
            Thread.Sleep(5);
            float loudest = Advance();
            heard = heard == 0.0 && loudest > 0.1f ? now : heard;
            seen = seen == 0.0 && Brightness() > 0.5f ? now : seen;
        }
        Assert.Equal(["prepared", "end"], told);
        Assert.InRange(heard, 0.5, 5.0);
        Assert.InRange(seen - heard, -0.04, 0.04);
        Assert.False(player.isPlaying);
    }

    [Theory]
    [InlineData("0xC04020", 0.753, 0.251, 0.125)]
    [InlineData("0x2060E0", 0.125, 0.376, 0.878)]
    public void ColoursAreThoseOfTheClip(string name, double r, double g, double b)
    {
        player.clip = MakeClip(name, "1");
        player.Prepare();
        FramesUntil(() => player.isPrepared);
        Advance();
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
    public void PicturesAreShownInTheirProportions(string note, int width, int height, int x, int y)
    {
        string lying = folder["lying.mp4"],
            film = folder["film.mp4"];
        Ffmpeg.Make(lying, "-f", "lavfi", "-i", "color=black:s=64x32:d=1,drawbox=w=16:c=white:t=fill", "-pix_fmt", "yuv420p");
        Ffmpeg.Make(film, ["-i", lying, "-c", "copy", .. note.Split(' ')]);
        player.clip = new(film, File.ReadAllBytes(film));
        Assert.Equal((width, height), (player.clip.width, player.clip.height));
        player.Prepare();
        FramesUntil(() => player.isPrepared);
        Advance();
        Assert.InRange(PixelOf(player.texture!, x, y).g, 0.9f, 1f);
        Assert.InRange(PixelOf(player.texture!, width / 2, height / 2).g, 0f, 0.1f);
    }

    [Fact]
    public void ALoopBeginsAnewAndAPausedClipStandsStill()
    {
        player.clip = MakeClip("white", "1");
        player.Play();
        player.isLooping = true;
        PlayUntil(() => told.Count == 3);
        Assert.Equal(["prepared", "end", "end"], told);
        Assert.True(player.isPlaying);
        player.Pause();
        double time = player.time;
        for (int i = 0; i < 10; i++)
            Advance();
        Assert.Equal(time, player.time);
        // The current image is also drawn to a target texture that is assigned later.
        player.targetTexture = new(64, 48, 0);
        Advance();
        Assert.InRange(Brightness(), 0.9f, 1f);
        player.time = 1.0;
        player.Play();
        PlayUntil(() => player.time > 1.0);
        player.sceneObject.SetActive(false);
        time = player.time;
        Advance();
        Assert.Equal(time, player.time);
        player.sceneObject.SetActive(true);
        PlayUntil(() => player.time != time);
        Assert.DoesNotContain("prepared", told.Skip(3)); // the clip only seeks
        player.Stop();
        Assert.Equal(0.0, player.time);
    }

    /// <summary>The graphics driver draws to a texture of this format for the first time, and is not ready immediately.</summary>
    [Fact]
    public void AClipThatIsPausedBeforeItCanBeDrawnIsSeen()
    {
        Device.DrawsNewThingsLater = true;
        try
        {
            // The first frame of a scene waits for the driver.
            CameraRendering.RenderFrame();
            CameraRendering.RenderFrame();
            player.waitForFirstFrame = false;
            player.targetTexture = new(64, 48, 0, GraphicsFormat.R32G32B32A32_SFloat);
            player.clip = MakeClip("white", "1");
            player.Play();
            FramesUntil(() => player.isPrepared);
            player.Pause();
            Assert.Equal(0f, Brightness());
            Waiting.Until(() => Brightness() > 0.9f, static () => Advance());
        }
        finally
        {
            Device.DrawsNewThingsLater = false;
        }
    }

    /// <summary>A clip with sound follows the clock of the sound, which is suspended in the background.</summary>
    [Fact]
    public void AClipWithoutSoundGoesOnWhereThePlayerHasLeftTheProgram()
    {
        string path = folder["silent.mp4"];
        Ffmpeg.Make(path, "-f", "lavfi", "-i", "color=white:s=64x48:r=25:d=1.4", "-pix_fmt", "yuv420p");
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
    public void AFilmOfOnePictureLastsAsLongAsThat()
    {
        string path = folder["still.mp4"];
        Ffmpeg.Make(path, "-f", "lavfi", "-i", "color=white:s=64x48:r=0.5:d=2", "-pix_fmt", "yuv420p");
        player.clip = new(path, File.ReadAllBytes(path));
        player.Play();
        double last = 0.0;
        PlayUntil(() =>
        {
            last = Math.Max(last, player.time);
            // The decoder must keep up even if the computer is busy.
            Waiting.Until(() => player.playback?.IsReady != false, static () => { });
            return told.Contains("end");
        });
        Assert.Equal(2.0, last, 0.1);
    }

    [Fact]
    public void AMutedClipIsNotHeardWhenItBeginsAnew()
    {
        player.clip = MakeClip("white", "0");
        (player.isLooping, player.volume) = (true, 0f);
        player.Play();
        float loudest = 0f;
        FramesUntil(() =>
        {
            Waiting.Until(() => player.next?.IsReady != false, static () => { });
            loudest = Math.Max(loudest, Advance());
            return told.Count == 3;
        });
        Assert.Equal(0f, loudest);
    }

    /// <summary>Another clip, which may get the same memory address, does not start instead.</summary>
    [Fact]
    public void AClipThatIsUnloadedWhileItPlaysDoesNotBeginAnew()
    {
        byte[] other = File.ReadAllBytes(WriteClip("white", "1", "32x16"));
        player.clip = MakeClip("black", "1");
        player.isLooping = true;
        player.Play();
        PlayUntil(() => player.time > 0.1);
        Engine.Object.DestroyImmediate(player.clip);
        var next = new VideoClip("Next.mp4", other);
        PlayUntil(() => told.Count == 2);
        Assert.False(player.isPlaying);
        Assert.InRange(Brightness(), 0f, 0.1f);
    }

    [Fact]
    public void WhoeverHearsThatAClipIsReadyCanHaveItBeginElsewhere()
    {
        player.prepareCompleted += player => player.time = 1.0;
        // There is no clip yet.
        player.Prepare();
        Advance();
        player.clip = MakeClip("white", "1");
        player.Prepare();
        FramesUntil(() => told.Count == 2);
        player.Play();
        PlayUntil(() => told.Count > 2);
        Assert.Equal(["prepared", "prepared", "end"], told);
    }

    [Fact]
    public void AnotherClipTakesThePlaceOfTheOneThatPlays()
    {
        player.clip = MakeClip("black", "1");
        player.Play();
        PlayUntil(() => player.time > 0.1);
        player.clip = MakeClip("white", "1", "32x16");
        Assert.Equal(0.0, player.time);
        PlayUntil(() => told.Count == 3);
        Assert.Equal(["prepared", "prepared", "end"], told);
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
    public void AClipThatCannotBeReadIsPreparedAndEnds(string text)
    {
        string other = WriteClip("white", "1");
        player.clip = new("Bad.mp4", Encoding.UTF8.GetBytes(string.Format(text, other)));
        player.Play();
        PlayUntil(() => told.Count == 2);
        Assert.Equal(["prepared", "end"], told);
        Assert.Contains("Bad.mp4", TakeProblem());
        for (int i = 0; i < 5; i++)
            Advance();
        Assert.Equal(2, told.Count);
    }

    void PlayUntil(Func<bool> happened) =>
        FramesUntil(() =>
        {
            Advance();
            return happened();
        });

    /// <summary>Runs a frame of the game, mixes as much sound, and returns the largest sample.</summary>
    static float Advance()
    {
        float loudest = 0f;
        var block = new float[Mixer.BlockFrames * 2];
        for (; mixed < FrameLength * Mixer.Rate; mixed += Mixer.BlockFrames)
        {
            SoundOutput.Mixer.Mix(block);
            loudest = Math.Max(loudest, block.Max());
        }
        mixed -= (int)(FrameLength * Mixer.Rate);
        Frame.Run(FrameLength);
        return loudest;
    }

    static int mixed;

    float Brightness() => PixelOf(player.texture!, 32, 24).g;

    /// <summary>Creates a clip that shows the given color. While the condition is 0, it is white and a tone plays.</summary>
    VideoClip MakeClip(string color, string condition, string size = "64x48", string soundFrom = "0")
    {
        string path = WriteClip(color, condition, size, soundFrom);
        return new(path, File.ReadAllBytes(path));
    }

    string WriteClip(string color, string condition, string size = "64x48", string soundFrom = "0")
    {
        string path = folder["clip.mp4"];
        string[] pictures =
        [
            "-f",
            "lavfi",
            "-i",
            $"color={color}:s={size}:r=25:d=1.4,drawbox=c=white:t=fill:enable='not({condition})'",
        ];
        string[] sound = ["-f", "lavfi", "-i", $"aevalsrc='not({condition})*sin(2*PI*1000*t)*0.5':d=1.4:s=48000"];
        string[] form = ["-c:v", "libx264", "-pix_fmt", "yuv420p", "-c:a", "aac", "-af", $"atrim={soundFrom}"];
        Ffmpeg.Make(path, [.. pictures, .. sound, .. form]);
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
