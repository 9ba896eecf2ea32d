using UNBridgeLib;

namespace QMSDK;

/// <summary>A manager of which there is one, made when it is first asked for.</summary>
public abstract class ServiceSingleton<T>
    where T : ServiceSingleton<T>
{
    static readonly Lazy<T> _instance = new(() =>
    {
        LogUtils.D("Create QSDK Service Singleton:" + typeof(T).Name);
        return (T)Activator.CreateInstance(typeof(T), nonPublic: true)!;
    });

    public static T instance => _instance.Value;
}
