using UNBridgeLib;

namespace QMSDK;

/// <summary>A manager of which there is one, made when it is first asked for.</summary>
public abstract class ServiceSingleton<T>
    where T : ServiceSingleton<T>
{
    static readonly Lock making = new();
    static T? _instance;

    public static T instance
    {
        get
        {
            if (_instance is not null)
                return _instance;
            lock (making)
            {
                LogUtils.D("Create QSDK Service Singleton:" + typeof(T).Name);
                return _instance ??= (T)Activator.CreateInstance(typeof(T), nonPublic: true)!;
            }
        }
    }
}
