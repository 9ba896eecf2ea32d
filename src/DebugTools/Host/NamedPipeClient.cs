namespace Ravlo.SDK;

/// <summary>
/// The functions of the pipe to a host application. Each returns whether it succeeded. This client does not run inside a host
/// application, so there is no pipe and all functions return false.
/// </summary>
static class NamedPipeClient
{
    public delegate void DataCallback(ReadOnlySpan<byte> data);
    public delegate void DataWithKeyCallback(string key, ReadOnlySpan<byte> data);
    public delegate void SensorCallback(GyroType type, ReadOnlySpan<float> data);

    public static bool InitEx() => false;

    public static bool Release() => false;

    public static bool SendData(ReadOnlySpan<byte> data) => false;

    public static bool SendDataWithKey(string key, ReadOnlySpan<byte> data) => false;

    public static bool SetOnReceiveDataCallback(DataCallback callback) => false;

    public static bool SetOnDataWithKeyCallback(DataWithKeyCallback callback) => false;

    public static bool SetOnSensorCallback(SensorCallback callback) => false;

    /// <summary>Returns false and leaves the buffer unchanged, because there is no host application.</summary>
    public static bool GetLog(Span<byte> buffer) => false;
}
