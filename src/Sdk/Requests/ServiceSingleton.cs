using UNBridgeLib;

namespace QMSDK;

/// <summary>The base class for managers with a single instance, which is created on first use.</summary>
public abstract class ServiceSingleton<T>
    where T : ServiceSingleton<T>
{
    static readonly Lock creationLock = new();

    public static T instance
    {
        get
        {
            if (field is not null)
                return field;
            lock (creationLock)
            {
                LogUtils.D("Create QSDK Service Singleton:" + typeof(T).Name);
                return field ??= (T)Activator.CreateInstance(typeof(T), nonPublic: true)!;
            }
        }
    }
}
