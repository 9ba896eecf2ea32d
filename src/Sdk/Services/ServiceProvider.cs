namespace QSDK;

/// <summary>
/// The base interface of all services. A service class needs a constructor without parameters. Its name consists of its
/// <see cref="ServiceType"/>, its variant if there is one, and "Service", for example QSDK.ShareService or
/// QSDK.AccountQuorvaneService.
/// </summary>
public interface IService;

public interface IServiceProvider
{
    IService? GetService(ServiceType service, string moduleName);
}

/// <summary>
/// Creates the services on first use and returns them. The static class of each service, such as <see cref="App"/>, uses this
/// class.
/// </summary>
public sealed class ServiceProvider : IServiceProvider
{
    public static ServiceProvider Instance { get; } = new();

    readonly IServiceProvider serviceProvider = new MobileServiceProvider();

    /// <summary>Returns a service, or null if this client does not contain it.</summary>
    /// <param name="moduleName">The variant of the service, or an empty string.</param>
    public IService? GetService(ServiceType service, string moduleName) => serviceProvider.GetService(service, moduleName);
}

sealed class MobileServiceProvider : IServiceProvider
{
    readonly Lock gate = new();
    readonly Dictionary<string, IService> services = [];

    public IService? GetService(ServiceType service, string moduleName) => GetService(service.ToString(), moduleName);

    internal IService? GetService(string serviceName, string moduleName)
    {
        string key = serviceName + moduleName;
        lock (gate)
        {
            if (services.TryGetValue(key, out IService? existing))
                return existing;
            if (GetType().Assembly.GetType($"QSDK.{key}Service") is not { } type)
                return null;
            var newService = (IService)Activator.CreateInstance(type)!;
            services.Add(key, newService);
            if (key != nameof(ServiceType.Privacy))
                InnerTools.SdkMonitorEvent("qsdk_pallad_service_init", new() { ["service_name"] = key });
            return newService;
        }
    }
}
