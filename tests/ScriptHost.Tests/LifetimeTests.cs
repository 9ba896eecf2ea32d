using System.Runtime.CompilerServices;
using Interpreter.Binding;
using Sample;
using Tests.Scripts;

namespace ScriptHost.Tests;

/// <summary>Tests when objects that scripts reference are released.</summary>
public class LifetimeTests
{
    [Fact]
    public void AnObjectIsOneProxyAndItsNumberIsFreeWithTheProxy() =>
        HostScript.Do(() =>
        {
            int before = HostScript.CountHeld();
            var ship = new Ship("a");
            nint pointer;
            using (PyObject proxy = PyObject.Take(Proxies.ToPython(ship))!)
            {
                using PyObject again = PyObject.Take(Proxies.ToPython(ship))!;
                pointer = proxy.Ref.Pointer;
                Assert.Equal(pointer, again.Ref.Pointer);
                Assert.Equal(before + 1, Proxies.Pool.Count);
            }
            Assert.Equal(before, Proxies.Pool.Count);
        });

    [Fact]
    public void NumbersAreUsedAgainTheLastFreedFirst()
    {
        var pool = new ObjectPool();
        int[] ids = [.. Enumerable.Range(0, 3000).Select(number => pool.Add(number, 0))];
        Assert.Equal((1, 3000), (ids[0], ids[^1]));
        Assert.Equal(2, pool.Remove(3));
        Assert.Equal(4, pool.Remove(5));
        Assert.Null(pool.Remove(5));
        Assert.Null(pool.Remove(0));
        Assert.Null(pool.Remove(-1));
        Assert.Null(pool.Remove(1 << 20));
        Assert.Equal([5, 3, 3001], [pool.Add("a", 0), pool.Add("b", 0), pool.Add("c", 0)]);
        Assert.Equal("b", pool[3]);
        Assert.Null(pool[0]);
    }

    [Fact]
    public void ObjectsThatScriptsDropLeaveNothingBehind() =>
        HostScript.Do(() =>
        {
            int before = HostScript.CountHeld();
            Python.Execute(
                """
                from Sample import *
                ships = [Ship(str(i)) for i in range(50000)]
                for ship in ships:
                    ship.tug = ship
                    ship.size
                del ships, ship
                """
            );
            VAzavizEnv.PyCall("builtins", "len", Enumerable.Range(0, 50000).Select(i => new Ship("")).ToList());
            Assert.Equal(before, Proxies.Pool.Count);
        });

    /// <summary>
    /// The object references a script function, which references the object's proxy, which references the object.
    /// </summary>
    [Fact]
    public void DestroyedObjectsLetGoOfListenersThatReferBackToThem() =>
        HostScript.Do(() =>
        {
            int before = HostScript.CountHeld();
            Listen();
            Assert.Equal(before + 10000, Proxies.Pool.Count);
            DestroyAll();
            GC.Collect();
            GC.WaitForPendingFinalizers();
            VAzavizEnv.CollectUpdate();
            Assert.Equal(before, Proxies.Pool.Count);
        });

    static readonly List<Lighthouse> houses = [];

    [MethodImpl(MethodImplOptions.NoInlining)]
    static void Listen()
    {
        for (int i = 0; i < 10000; i++)
            houses.Add(new());
        Lighthouse.All = houses;
        Python.Execute(
            """
            from Sample import Lighthouse
            def listen(house):
                house.Lit += lambda: house.name
            for house in Lighthouse.get_All():
                listen(house)
            del house
            """
        );
    }

    [MethodImpl(MethodImplOptions.NoInlining)]
    static void DestroyAll()
    {
        foreach (Lighthouse house in houses)
            Engine.Object.DestroyImmediate(house);
        houses.Clear();
    }

    [Fact]
    public void ADestroyedObjectIsNoneAndItsProxySaysSo() =>
        HostScript.Run(
            """
            house = Lighthouse()
            assert house.Exists() and Harbour.Same(house) is house
            Lighthouse.DestroyImmediate(house)
            assert not house.Exists() and Harbour.Same(house) is None
            """
        );

    [Fact]
    public void EverythingWorksAgainInTheNextInterpreter() =>
        HostScript.Do(() =>
        {
            var ship = new Ship("a");
            using var kept = PyObject.Take(Proxies.ToPython(ship));
            Python.Execute("from Sample import *; s = Ship('b'); s.Asks += lambda a, b: True; Ship.add_Launched(print)");
            Python.Restart();
            Ship.Launch("after the restart");
            HostScript.Publish();
            Python.Execute("from Sample import *; assert Ship('c').name == 'c'");
            using var anew = PyObject.Take(Proxies.ToPython(ship));
            Assert.Equal(1, Proxies.Pool.Count);
        });
}
