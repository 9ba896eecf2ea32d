using System.Globalization;
using Ambrix;
using Engine;
using QSDK;
using ScriptHost;

namespace VoskEngine;

/// <summary>Figures of the device. What this system does not tell is an empty text.</summary>
[ScriptApi]
public sealed class PerfHardware : MonoSingleton<PerfHardware>
{
    const string Clock = "/sys/devices/system/cpu/cpu0/cpufreq/";

    /// <summary>What measures processors. The system's first thermometer is often that of the case, or stands still.</summary>
    static readonly string[] processorSensors = ["coretemp", "k10temp", "zenpower", "cpu_thermal"];

    static readonly SlowReading<long> memory = new(() => ProcessMemory.Proportional);

    readonly CancellationTokenSource ending = new();
    Thread? _cpuThread;
    string? thermometer;

    /// <summary>Seconds from one value of <see cref="CpuUsage"/> to the next.</summary>
    public float updateInterval = 1f;

    public int processorCount = Environment.ProcessorCount;

    /// <summary>How busy the whole machine is, in percent. It stays 0 until <see cref="UpdateCPUUsage"/> is called.</summary>
    public float CpuUsage;

    public static PerfHardware GetInstance() => HotFix.Replaces(547, out PerfHardware result) ? result : Instance;

    /// <summary>The client's memory in MB; what it shares with other programs counts in part.</summary>
    public static int GetUsedPssMemory() => HotFix.Replaces(553, out int result) ? result : (int)(memory.Value / 1024 / 1024);

    /// <summary>The same as a text.</summary>
    public string GetMemoryUsageByQsdk() =>
        HotFix.Replaces(555, out string result, this) ? result : GetUsedPssMemory().ToString(CultureInfo.InvariantCulture);

    public string GetCpuUsageByQsdk()
    {
        if (HotFix.Replaces(556, out string result, this))
            return result;
        UpdateCPUUsage();
        return CpuUsage.ToString("F1", CultureInfo.InvariantCulture);
    }

    /// <summary>In degrees Celsius.</summary>
    public string GetCpuTemperature()
    {
        if (HotFix.Replaces(557, out string result, this))
            return result;
        return ReadNumber(thermometer ??= FindThermometer()) is { } thousandths
            ? (thousandths / 1000.0).ToString("F1", CultureInfo.InvariantCulture)
            : "";
    }

    /// <summary>The processor's clock and the highest that it can have.</summary>
    public string GetCpuCurFreq()
    {
        if (HotFix.Replaces(558, out string result, this))
            return result;
        return ReadNumber(Clock + "cpuinfo_max_freq") is { } most and not 0
            ? $"cpu freq: {ReadNumber(Clock + "scaling_cur_freq") ?? 0}/{most}"
            : "";
    }

    /// <summary>Ends the client at once, as a fault in native code does: to see what becomes of the report.</summary>
    public void ForceCrash()
    {
        if (HotFix.Replaces(554, this))
            return;
        XLog.Critical($"A script has asked for a crash.\n{CrashService.Describe()}".TrimEnd());
        LogManager.ReportRest();
        Environment.FailFast("A script has asked for a crash.");
    }

    /// <summary>Has <see cref="CpuUsage"/> kept up to date from now on.</summary>
    public void UpdateCPUUsage()
    {
        if (HotFix.Replaces(552, this) || _cpuThread is not null)
            return;
        _cpuThread = new(Watch) { IsBackground = true, Name = "processor usage" };
        _cpuThread.Start();
    }

    public override void Start() => HotFix.Replaces(548, this);

    public override void Update() => HotFix.Replaces(551, this);

    public override void OnDestroy()
    {
        if (!HotFix.Replaces(550, this))
            ending.Cancel();
    }

    void Watch()
    {
        double last = BusySeconds();
        while (true)
        {
            // Scripts may have set anything, also what is no number.
            float interval = updateInterval > 0.1f ? Math.Min(updateInterval, 3600f) : 0.1f;
            if (ending.Token.WaitHandle.WaitOne(TimeSpan.FromSeconds(interval)))
                return;
            double now = BusySeconds();
            CpuUsage = (float)((now - last) * 100 / interval / processorCount);
            last = now;
        }
    }

    /// <summary>For how long all processors together have worked.</summary>
    static double BusySeconds()
    {
        const string Source = "/proc/stat";
        const double TicksPerSecond = 100;
        const int Idle = 3;
        const int WaitingForDisk = 4;
        if (!File.Exists(Source))
            return 0.0;
        string[] times = File.ReadLines(Source).First().Split(' ', StringSplitOptions.RemoveEmptyEntries)[1..9];
        return times.Where((_, kind) => kind is not (Idle or WaitingForDisk)).Sum(double.Parse) / TicksPerSecond;
    }

    static string FindThermometer()
    {
        const string Sensors = "/sys/class/hwmon";
        string? own = Directory.Exists(Sensors)
            ? Directory
                .GetDirectories(Sensors)
                .FirstOrDefault(sensor => processorSensors.Contains(File.ReadAllText(sensor + "/name").Trim()))
            : null;
        return own is null ? "/sys/class/thermal/thermal_zone0/temp" : own + "/temp1_input";
    }

    static long? ReadNumber(string file)
    {
        try
        {
            return File.Exists(file) && long.TryParse(File.ReadAllText(file), out long number) ? number : null;
        }
        catch (IOException)
        {
            return null;
        }
    }
}
