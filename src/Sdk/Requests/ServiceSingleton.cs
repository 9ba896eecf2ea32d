using UNBridgeLib;

namespace QMSDK;

/// <summary>A manager of which there is one, made when it is first asked for.</summary>
public abstract class ServiceSingleton<T>
    where T : ServiceSingleton<T>
{
    static readonly Lock making = new();

    public static T instance
    {
        get
        {
            if (field is not null)
                return field;
            lock (making)
            {
                LogUtils.D("Create QSDK Service Singleton:" + typeof(T).Name);
                return field ??= (T)Activator.CreateInstance(typeof(T), nonPublic: true)!;
            }
        }
    }
}
