/*
 * Computes the sound and the frames of a clock from the same tick times and lets ffmpeg join them.
 * Write first stores the sound in a temporary file, then streams raw frames through a pipe. A
 * frame depends on its time alone, and sound and picture agree because both derive their ticks
 * from SwingDuration.
 */
using SampleScene.Sounds;
using SkiaSharp;

namespace SampleScene;

/// <summary>
/// Creates a short looping video: a clock whose pendulum ticks at the center of its swing, and two lights that flash with every
/// second tick. It shows whether sound and video are synchronous.
/// </summary>
static class ClockVideo
{
    const int Width = 640;
    const int Height = 360;
    const int FrameRate = 25;
    /// <summary>
    /// Eight seconds hold 16 ticks, which is one turn of the red hand and eight full pendulum
    /// periods, so the end joins the start. Another duration needs another divisor for the hand in
    /// Draw.
    /// </summary>
    const int Duration = 8;

    /// <summary>The time in seconds between two ticks. The first tick is after half of this time.</summary>
    const double SwingDuration = 0.5;

    static readonly SKPoint center = new(Width / 2f, 120f);

    public static void Write(string path)
    {
        string soundFile = path + ".wav";
        CreateSound().Write(soundFile, isStereo: true);
        // Raw frames have no header, so these options must match the bitmap in Draw: 640 by 360
        // pixels of 4 bytes make 921,600 bytes per frame.
        string[] videoInput =
        [
            "-f",
            "rawvideo",
            "-pix_fmt",
            "rgba",
            "-s",
            $"{Width}x{Height}",
            "-r",
            $"{FrameRate}",
            "-i",
            "pipe:0",
        ];
        string[] encoding = ["-c:v", "libx264", "-crf", "20", "-pix_fmt", "yuv420p", "-c:a", "aac", "-b:a", "128k"];
        Ffmpeg.Run(Draw, [.. videoInput, "-i", soundFile, .. encoding, path]);
        // Run reports a missing ffmpeg by its result and not by an exception, so the sound file is
        // removed in that case too.
        File.Delete(soundFile);
    }

    static Recording CreateSound()
    {
        var random = new Random(3);
        var sound = new Recording(Duration);
        int tick = 0;
        // The ticks fall at 0.25, 0.75 and so on up to 7.75 seconds. Those with an even index are
        // higher and get a bell.
        for (double t = SwingDuration / 2.0; t < Duration; t += SwingDuration, tick++)
        {
            double pitch = tick % 2 == 0 ? 1900.0 : 1400.0;
            sound.Add(t, Instruments.CreateNoise(0.08, random, _ => pitch, s => Math.Exp(-s * 90.0), 0.15), 0.5);
            if (tick % 2 == 0)
                sound.Add(t, Instruments.CreateBell(880.0, 0.9), 0.12);
        }
        return sound;
    }

    static void Draw(Stream output)
    {
        using var bitmap = new SKBitmap(new SKImageInfo(Width, Height, SKColorType.Rgba8888, SKAlphaType.Opaque));
        using var canvas = new SKCanvas(bitmap);
        for (int frame = 0; frame < FrameRate * Duration; frame++)
        {
            Draw(canvas, frame / (double)FrameRate);
            output.Write(bitmap.GetPixelSpan());
        }
    }

    static void Draw(SKCanvas canvas, double time)
    {
        canvas.Clear(new SKColor(46, 30, 24));
        using var paint = new SKPaint { IsAntialias = true };
        Fill(new SKColor(122, 72, 38));
        canvas.DrawRoundRect(Width / 2f - 110f, 12f, 220f, 336f, 26f, 26f, paint);
        Fill(new SKColor(34, 22, 18));
        canvas.DrawRoundRect(Width / 2f - 62f, 206f, 124f, 130f, 14f, 14f, paint);

        // A full period is two swings. The pendulum is at the center at each tick.
        float angle = (float)(Math.Cos(time * Math.PI / SwingDuration) * 0.42);
        // An angle of 0 hangs straight down, 165 pixels below the center, at y = 285.
        var weight = new SKPoint(center.X + 165f * MathF.Sin(angle), center.Y + 165f * MathF.Cos(angle));
        Line(new SKColor(200, 170, 90), 5f, center, weight);
        Fill(new SKColor(236, 196, 92));
        canvas.DrawCircle(weight, 21f, paint);

        Fill(new SKColor(244, 236, 214));
        canvas.DrawCircle(center, 88f, paint);
        for (int hour = 0; hour < 12; hour++)
            Line(
                new SKColor(60, 44, 36),
                hour % 3 == 0 ? 7f : 3f,
                GetFacePoint(hour / 12.0, 68f),
                GetFacePoint(hour / 12.0, 80f)
            );
        // Counts the ticks so far, reaching 1 at 0.25 seconds. The sound counts its first tick as
        // 0, so the ticks with a bell are odd here.
        double ticks = Math.Floor((time + SwingDuration / 2.0) / SwingDuration);
        Line(new SKColor(40, 30, 26), 8f, center, GetFacePoint(0.86, 44f));
        Line(new SKColor(40, 30, 26), 5f, center, GetFacePoint(0.17, 62f));
        Line(new SKColor(190, 44, 30), 3f, center, GetFacePoint(ticks / 16.0, 70f));

        // The lights stay on for 0.16 seconds after an odd tick: the first flash lasts from 0.25
        // to 0.41 seconds and covers the four frames from 0.28 to 0.40.
        bool isLit = ticks % 2 == 1 && time - (ticks - 0.5) * SwingDuration < 0.16;
        Fill(isLit ? new SKColor(255, 244, 190) : new SKColor(92, 60, 40));
        canvas.DrawCircle(88f, 90f, 44f, paint);
        canvas.DrawCircle(Width - 88f, 90f, 44f, paint);

        // Fill and Line change the one shared paint, so a filled shape needs its own Fill after a
        // Line.
        void Fill(SKColor color) => (paint.Color, paint.Style) = (color, SKPaintStyle.Fill);

        void Line(SKColor color, float width, SKPoint start, SKPoint end)
        {
            (paint.Color, paint.StrokeWidth, paint.StrokeCap) = (color, width, SKStrokeCap.Round);
            canvas.DrawLine(start, end, paint);
        }
    }

    /// <param name="fraction">The position on the clock face, from 0 to 1: 0 is at the top, 0.25 on the right.</param>
    static SKPoint GetFacePoint(double fraction, float radius) =>
        new(
            center.X + radius * (float)Math.Sin(fraction * 2.0 * Math.PI),
            center.Y - radius * (float)Math.Cos(fraction * 2.0 * Math.PI)
        );
}
