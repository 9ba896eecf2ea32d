using System.Globalization;
using Ambrix;
using Engine;
using QSDK;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Provides performance data of the device. Values that the system does not provide are returned as empty strings.
/// </summary>
[ScriptApi]
public sealed class PerfHardware : MonoSingleton<PerfHardware>
{
    const string FrequencyDirectory = "/sys/devices/system/cpu/cpu0/cpufreq/";

    /// <summary>
    /// The names of sensors that measure the CPU temperature. Other sensors may measure the case, or always return the same
    /// value.
    /// </summary>
    static readonly string[] cpuSensorNames = ["coretemp", "k10temp", "zenpower", "cpu_thermal"];

    static readonly CachedValue<long> memoryUsage = new(() => ProcessMemory.Proportional);

    readonly CancellationTokenSource cancellation = new();
    Thread? cpuUsageThread;
    string? temperatureFile;

    /// <summary>
    /// The interval in seconds at which <see cref="CpuUsage"/> is updated. It is limited to the range from 0.1 to 3600.
    /// </summary>
    public float updateInterval = 1f;

    public int processorCount = Environment.ProcessorCount;

    /// <summary>
    /// The CPU usage of the whole computer in percent. It is 0 until the first interval after the call of
    /// <see cref="UpdateCPUUsage"/> has passed.
    /// </summary>
    public float CpuUsage;

    public static PerfHardware GetInstance() => HotFix.Replaces(547, out PerfHardware result) ? result : Instance;

    /// <summary>
    /// Returns the client's memory usage in MB. Memory that is shared with other processes is counted proportionally.
    /// </summary>
    public static int GetUsedPssMemory() =>
        HotFix.Replaces(553, out int result) ? result : (int)(memoryUsage.Value / 1024 / 1024);

    /// <summary>Returns the client's memory usage in MB as text.</summary>
    public string GetMemoryUsageByQsdk() =>
        HotFix.Replaces(555, out string result, this) ? result : GetUsedPssMemory().ToString(CultureInfo.InvariantCulture);

    public string GetCpuUsageByQsdk()
    {
        if (HotFix.Replaces(556, out string result, this))
            return result;
        UpdateCPUUsage();
        return CpuUsage.ToString("F1", CultureInfo.InvariantCulture);
    }

    /// <summary>Returns the CPU temperature in degrees Celsius, or an empty string if it is unknown.</summary>
    public string GetCpuTemperature()
    {
        if (HotFix.Replaces(557, out string result, this))
            return result;
        return ReadNumber(temperatureFile ??= FindTemperatureFile()) is { } millidegrees
            ? (millidegrees / 1000.0).ToString("F1", CultureInfo.InvariantCulture)
            : "";
    }

    /// <summary>
    /// Returns the current and the maximum clock frequency of the first CPU core in kHz, as "cpu freq: CURRENT/MAXIMUM".
    /// Returns an empty string if the maximum is unknown.
    /// </summary>
    public string GetCpuCurFreq()
    {
        if (HotFix.Replaces(558, out string result, this))
            return result;
        return ReadNumber(FrequencyDirectory + "cpuinfo_max_freq") is { } maxFrequency and not 0
            ? $"cpu freq: {ReadNumber(FrequencyDirectory + "scaling_cur_freq") ?? 0}/{maxFrequency}"
            : "";
    }

    /// <summary>Ends the client immediately, like an error in native code. Used to test crash reports.</summary>
    public void ForceCrash()
    {
        if (HotFix.Replaces(554, this))
            return;
        XLog.Critical($"A script requested a crash.\n{CrashService.Describe()}".TrimEnd());
        LogManager.ReportPendingErrors();
        Environment.FailFast("A script requested a crash.");
    }

    /// <summary>Starts to update <see cref="CpuUsage"/> regularly.</summary>
    public void UpdateCPUUsage()
    {
        if (HotFix.Replaces(552, this) || cpuUsageThread is not null)
            return;
        cpuUsageThread = new(WatchCpuUsage) { IsBackground = true, Name = "processor usage" };
        cpuUsageThread.Start();
    }

    public override void Start() => HotFix.Replaces(548, this);

    public override void Update() => HotFix.Replaces(551, this);

    public override void OnDestroy()
    {
        if (!HotFix.Replaces(550, this))
            cancellation.Cancel();
    }

    void WatchCpuUsage()
    {
        double previousSeconds = GetBusySeconds();
        while (true)
        {
            // Scripts can set any value, including NaN.
            float interval = updateInterval > 0.1f ? Math.Min(updateInterval, 3600f) : 0.1f;
            if (cancellation.Token.WaitHandle.WaitOne(TimeSpan.FromSeconds(interval)))
                return;
            double busySeconds = GetBusySeconds();
            CpuUsage = (float)((busySeconds - previousSeconds) * 100 / interval / processorCount);
            previousSeconds = busySeconds;
        }
    }

    /// <summary>Returns the total busy time of all CPU cores in seconds.</summary>
    static double GetBusySeconds()
    {
        const string Source = "/proc/stat";
        const double TicksPerSecond = 100;
        const int Idle = 3;
        const int WaitingForDisk = 4;
        if (!File.Exists(Source))
            return 0.0;
        string[] times = File.ReadLines(Source).First().Split(' ', StringSplitOptions.RemoveEmptyEntries)[1..9];
        return times.Where((_, column) => column is not (Idle or WaitingForDisk)).Sum(double.Parse) / TicksPerSecond;
    }

    static string FindTemperatureFile()
    {
        const string Sensors = "/sys/class/hwmon";
        string? cpuSensor = Directory.Exists(Sensors)
            ? Directory
                .GetDirectories(Sensors)
                .FirstOrDefault(sensor => cpuSensorNames.Contains(File.ReadAllText(sensor + "/name").Trim()))
            : null;
        return cpuSensor is null ? "/sys/class/thermal/thermal_zone0/temp" : cpuSensor + "/temp1_input";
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
