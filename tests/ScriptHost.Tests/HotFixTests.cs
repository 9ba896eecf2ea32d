/*
 * Checks that a script function stored in a hot fix slot runs instead of a C# method body.
 * Describe and DescribeAll stand for replaceable methods: each asks HotFix.Replaces first and runs
 * its own body when the answer is false. The single test goes through the life of a slot in order,
 * from empty to replaced, removed, failing and cleared.
 */
using Tests.Scripts;

namespace ScriptHost.Tests;

public class HotFixTests
{
    const int VoidSlot = 901;
    const int ResultSlot = 902;

    [Fact]
    public void FunctionInSlotReplacesMethodBody() =>
        HostScript.RunOnInterpreterThread(() =>
        {
            Assert.Equal("original 1", Describe(1));
            Python.Execute(
                $"""
                from PyInjection import PyInjectionStation as station
                def replacement(*arguments):
                    calls.append(arguments)
                    return 'replaced'
                calls = []
                station.CacheInjectFunction({ResultSlot}, replacement)
                station.CacheInjectFunction({VoidSlot}, replacement)
                station.CacheInjectFunction(903, replacement)
                assert station.GetInjectionFunction({VoidSlot}) is replacement
                __import__('sys').calls = calls
                """
            );
            Assert.Equal("replaced", Describe(2));
            // On another thread, Replaces answers false and the body runs. The recorded calls
            // below confirm it, as they contain (2,) once.
            Assert.Equal("original 2", RunOnOtherThread(() => Describe(2)));
            DescribeAll(3, ["x"]);
            Python.Execute(
                $"""
                from PyInjection import PyInjectionStation as station
                assert __import__('sys').calls == [(2,), (3, ['x'])]
                station.CacheInjectFunction({ResultSlot}, None)
                """
            );
            // Storing None has emptied the slot, so the body runs again.
            Assert.Equal("original 4", Describe(4));
            Python.Execute(
                $"""
                from PyInjection import PyInjectionStation as station
                station.CacheInjectFunction({ResultSlot}, lambda number: 1 / 0)
                """
            );
            // A function that raises still counts as a replacement: the body does not run and the
            // result is null.
            Assert.Null(Describe(5));
            HotFix.Clear();
            Assert.Equal("original 6", Describe(6));
        });

    /// <summary>
    /// Join waits for the thread to end, so result is set before it is returned.
    /// </summary>
    static string RunOnOtherThread(Func<string> function)
    {
        string result = "";
        var thread = new Thread(() => result = function());
        thread.Start();
        thread.Join();
        return result;
    }

    static string Describe(int number)
    {
        if (HotFix.Replaces(ResultSlot, out string result, number))
            return result;
        return $"original {number}";
    }

    static void DescribeAll(int number, List<string> texts)
    {
        // The arguments after the slot are what the script function receives, here (3, ['x']).
        if (HotFix.Replaces(VoidSlot, number, texts))
            return;
        Assert.Fail("The method body ran although a script replaces it.");
    }
}
