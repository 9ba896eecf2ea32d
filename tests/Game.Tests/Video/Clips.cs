using System.Diagnostics;
using Engine;
using Engine.Video;

namespace GameTests.Video;

static class Clips
{
    /// <summary>A green one of less than half a second.</summary>
    public static VideoClip Make(int width, int height)
    {
        string path = Path.Combine(Path.GetTempPath(), $"clip-{Guid.NewGuid()}.mp4");
        string source = $"color=green:s={width}x{height}:r=25:d=0.4";
        using var process = Process.Start(
            "ffmpeg",
            ["-nostdin", "-v", "error", "-y", "-f", "lavfi", "-i", source, "-pix_fmt", "yuv420p", path]
        );
        process.WaitForExit();
        byte[] content = File.ReadAllBytes(path);
        File.Delete(path);
        return (VideoClip)AssetFormats.Load(path, content, typeof(VideoClip))!;
    }
}
