using System.Runtime.InteropServices;

namespace Benchmarks.Rendering;

/// <summary>The scene that the engine and raylib draw: a grid of cubes with ten materials that move up and down.</summary>
static partial class MovingCubes
{
    public const int Materials = 10;
    const int ThreadCpuTime = 3;
    const int Frames = 120;

    /// <summary>The time in microseconds until the runtime has optimized the code.</summary>
    const double WarmUp = 3e6;

    public static (float x, float z, float angle) GetPosition(int cube) =>
        ((cube % 100 - 49.5f) * 1.5f, (cube / 100 % 50 - 25) * 1.5f, cube * 0.37f);

    public static float GetHeight(int cube, int frame) => ((frame + cube) & 63) * 0.02f;

    public static (byte r, byte g, byte b) GetColor(int material) =>
        ((byte)(80 + material * 17), (byte)(230 - material * 15), (byte)(60 + material * 53 % 190));

    /// <summary>Returns the median CPU time of a frame on this thread in microseconds, measured after a warm-up.</summary>
    public static double Measure(Action<int> frame, Action present)
    {
        var times = new double[Frames];
        double warmUpEnd = GetThreadTime() + WarmUp;
        int measured = 0;
        for (int i = 0; measured < Frames; i++)
        {
            double start = GetThreadTime();
            frame(i);
            if (start > warmUpEnd)
                times[measured++] = GetThreadTime() - start;
            present();
        }
        Array.Sort(times);
        return times[Frames / 2];
    }

    static double GetThreadTime()
    {
        clock_gettime(ThreadCpuTime, out TimeSpec now);
        return now.Seconds * 1e6 + now.Nanoseconds / 1e3;
    }

    struct TimeSpec
    {
        public long Seconds;
        public long Nanoseconds;
    }

    [LibraryImport("libc")]
    private static partial int clock_gettime(int clock, out TimeSpec now);
}
