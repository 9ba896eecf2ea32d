/*
 * Times the upload and drawing of video frames without a decoder, by passing the same random bytes
 * as the picture 120 times. Only SetFrame and Draw are timed; presenting and the pause between
 * frames are left out.
 */
using System.Diagnostics;
using Engine;
using Engine.Platform;
using Engine.Rendering;
using Engine.Video;

namespace Benchmarks.Media;

/// <summary>Measures the main thread time for each frame of a 1280 x 720 video.</summary>
sealed class VideoBenchmark : Benchmark
{
    public override void Run()
    {
        MainThread.Claim();
        using var window = new Window("video", 64, 64, offscreen: true);
        Screen.Attach(window);
        Device.Start(window);
        var info = new ClipInfo(1280, 720, 1.0, 30.0, false, "bt709");
        var videoTexture = new FrameRenderer(info);
        var target = new RenderTexture(info.Width, info.Height, 0);
        // One and a half bytes per pixel, as in 8-bit 4:2:0 video, which makes 1,382,400 bytes.
        var decoded = new byte[info.Width * info.Height * 3 / 2];
        System.Random.Shared.NextBytes(decoded);
        var times = new List<double>();
        for (int i = 0; i < 120; i++)
        {
            long start = Stopwatch.GetTimestamp();
            videoTexture.SetFrame(decoded);
            videoTexture.Draw(target);
            times.Add(Stopwatch.GetElapsedTime(start).TotalMilliseconds);
            Device.Present();
            // The time between two frames of the video.
            Thread.Sleep(20);
        }
        times.Sort();
        // The median keeps slow first frames from distorting the result.
        Report("main thread time of a video frame, 1280 x 720", times[times.Count / 2], "ms", 1);
    }
}
