/*
 * Checks the LeftOut text of the ScriptBindingsAttribute on VAzavizBinder's assembly against
 * left-out.txt under src/ScriptApi, and fails on a difference until the accepted file is replaced
 * by the one written here.
 */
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
        // The file must exist before the test fails, because the cp command in the message copies
        // it.
        File.WriteAllText(found, present);
        string[] before = known.Split('\n'),
            now = present.Split('\n');
        // Except compares lines as sets, so a list that differs only in its order fails with both
        // parts of the message empty.
        Assert.Fail(
            $"""
            The members that scripts cannot use have changed.
            New in the list:
              {string.Join("\n  ", now.Except(before))}
            Removed from the list:
              {string.Join("\n  ", before.Except(now))}
            To let scripts use a member, give it convertible types (see ScriptApiAttribute). To exclude it permanently, mark it
            with NoVAzaviz. If the new list is correct, accept it:
              cp {found} {accepted}
            """
        );
    }

    static string ThisFile([CallerFilePath] string path = "") => path;
}
