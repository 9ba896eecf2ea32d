using Engine;
using Tests.Scripts;

namespace ScriptApi.Tests;

/// <summary>Scripts that have the whole API, as in the client.</summary>
static class ClientScript
{
    /// <summary>Runs the text; its asserts are the test.</summary>
    public static void Run(string text) =>
        Python.Run(() =>
        {
            MainThread.Claim();
            VAzavizBinder.Bind();
            Python.Execute(text);
        });
}
