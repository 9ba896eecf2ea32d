using System.Runtime.CompilerServices;

/// <summary>
/// Tests, and the programs that they start, talk to this machine alone: a proxy that it has for the rest of the world would not
/// find the way back.
/// </summary>
static class NoProxy
{
    [ModuleInitializer]
    internal static void Set() => Environment.SetEnvironmentVariable("no_proxy", "localhost,127.0.0.1,::1");
}
