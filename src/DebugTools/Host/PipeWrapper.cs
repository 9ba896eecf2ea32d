using System.Text;

namespace Ravlo.SDK;

public enum GyroType
{
    DEFAULT = 0,
    ATTITUDE = 1101,
    ROTATIONRATE = 1102,
}

/// <summary>
/// A pipe to an application that hosts the game. This client has no host application, so nothing can be sent and no events are
/// raised.
/// </summary>
public static class PipeWrapper
{
    public const string version = "4.2.0";

    const int LogSize = 16384;

    public static event Action<byte[], int>? OnReceiveDataEvent;
    public static event Action<string, byte[], int>? OnReceiveDataWithKeyEvent;
    public static event Action<GyroType, float[]>? OnSensorEvent;

    public static bool Init()
    {
        NamedPipeClient.SetOnReceiveDataCallback(OnReceiveData);
        NamedPipeClient.SetOnDataWithKeyCallback(OnReceiveDataWithKey);
        NamedPipeClient.SetOnSensorCallback(OnSensor);
        return NamedPipeClient.InitEx();
    }

    public static void Uninit()
    {
        (OnReceiveDataEvent, OnReceiveDataWithKeyEvent, OnSensorEvent) = (null, null, null);
        NamedPipeClient.Release();
    }

    public static bool SendData(byte[] bytes, int size) => NamedPipeClient.SendData(bytes.AsSpan(0, size));

    public static bool SendDataWithKey(string key, byte[] bytes, int size) =>
        NamedPipeClient.SendDataWithKey(key, bytes.AsSpan(0, size));

    public static bool SendDataString(string text)
    {
        byte[] bytes = Encoding.Default.GetBytes(text);
        return SendData(bytes, bytes.Length);
    }

    /// <summary>Returns the log of the pipe. It is always empty, because there is no host application.</summary>
    public static string GetLog()
    {
        byte[] log = new byte[LogSize];
        NamedPipeClient.GetLog(log);
        return Encoding.Default.GetString(log).TrimEnd('\0');
    }

    static void OnReceiveData(ReadOnlySpan<byte> data) => OnReceiveDataEvent?.Invoke(data.ToArray(), data.Length);

    static void OnReceiveDataWithKey(string key, ReadOnlySpan<byte> data) =>
        OnReceiveDataWithKeyEvent?.Invoke(key, data.ToArray(), data.Length);

    static void OnSensor(GyroType type, ReadOnlySpan<float> data) => OnSensorEvent?.Invoke(type, data.ToArray());
}
