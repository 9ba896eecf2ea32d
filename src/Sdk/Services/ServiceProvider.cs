namespace QSDK;

/// <summary>Marks the class of a service. It has a constructor without arguments and is named like its type: QSDK.ShareService.</summary>
public interface IService;

public interface IServiceProvider
{
    IService? GetService(ServiceType service, string moduleName);
}

/// <summary>
/// Gives out the services, each made when it is first asked for. The static class of a service, such as <see cref="App"/>, asks here.
/// </summary>
public sealed class ServiceProvider : IServiceProvider
{
    public static ServiceProvider Instance { get; } = new();

    readonly IServiceProvider _serviceProvider = new MobileServiceProvider();

    /// <summary>Null when this client lacks the service.</summary>
    /// <param name="moduleName">For a service that comes in several forms.</param>
    public IService? GetService(ServiceType service, string moduleName) => _serviceProvider.GetService(service, moduleName);
}

sealed class MobileServiceProvider : IServiceProvider
{
    readonly Lock _thisLock = new();
    readonly Dictionary<string, IService> _serviceProviderMap = [];

    public IService? GetService(ServiceType service, string moduleName) => GetService(service.ToString(), moduleName);

    internal IService? GetService(string serviceName, string moduleName)
    {
        string key = serviceName + moduleName;
        lock (_thisLock)
        {
            if (_serviceProviderMap.TryGetValue(key, out IService? known))
                return known;
            if (GetType().Assembly.GetType($"QSDK.{key}Service") is not { } type)
                return null;
            var made = (IService)Activator.CreateInstance(type)!;
            _serviceProviderMap.Add(key, made);
            if (key != nameof(ServiceType.Privacy))
                InnerTools.SdkMonitorEvent("qsdk_pallad_service_init", new() { ["service_name"] = key });
            return made;
        }
    }
}
