using System.Reflection;
using System.Runtime.CompilerServices;
using ScriptHost;

namespace ScriptApi.Tests;

public class LeftOutTests
{
    [Fact]
    public void WhatScriptsCannotUseIsKnown()
    {
        string present = typeof(VAzavizBinder).Assembly.GetCustomAttribute<ScriptBindingsAttribute>()!.LeftOut + "\n";
        string accepted = Path.Combine(Path.GetDirectoryName(ThisFile())!, "..", "..", "src", "ScriptApi", "left-out.txt");
        accepted = Path.GetFullPath(accepted);
        string known = File.Exists(accepted) ? File.ReadAllText(accepted) : "";
        if (present == known)
            return;
        string found = Path.Combine(AppContext.BaseDirectory, "left-out.txt");
        File.WriteAllText(found, present);
        string[] before = known.Split('\n'),
            now = present.Split('\n');
        Assert.Fail(
            $"""
            The members that scripts cannot use have changed.
            New in the list:
              {string.Join("\n  ", now.Except(before))}
            Gone from it:
              {string.Join("\n  ", before.Except(now))}
            To let scripts use a member, give it types that can cross (see ScriptApiAttribute). To keep it from them for good, mark it
            with NoVAzaviz. If the list is right as it is, accept it:
              cp {found} {accepted}
            """
        );
    }

    static string ThisFile([CallerFilePath] string path = "") => path;
}
