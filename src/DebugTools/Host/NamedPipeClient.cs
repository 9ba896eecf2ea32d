namespace Ravlo.SDK;

/// <summary>
/// The entries of the pipe. Each answers whether it has done its work. No application runs this client inside of itself, so there is no pipe,
/// and none of them ever has.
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

    public static bool SetOnRecieveDataCallback(DataCallback callback) => false;

    public static bool SetOnDataWithKeyCallback(DataWithKeyCallback callback) => false;

    public static bool SetOnSensorCallback(SensorCallback callback) => false;

    /// <summary>Fills the buffer with text.</summary>
    public static bool GetLog(Span<byte> buffer) => false;
}
