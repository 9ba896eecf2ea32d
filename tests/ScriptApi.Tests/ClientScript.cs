using Engine;
using Tests.Scripts;

namespace ScriptApi.Tests;

/// <summary>Runs scripts that can use the complete script API, as in the client.</summary>
static class ClientScript
{
    /// <summary>Runs a script whose assertions must hold.</summary>
    public static void Run(string script) =>
        Python.Run(() =>
        {
            MainThread.Claim();
            VAzavizBinder.Bind();
            Python.Execute(script);
        });
}
